import { useLayoutEffect, useState } from 'react';
import { statusOf, type User } from '../api/index.ts';
import { SIGNED_OUT } from '../host/editor.ts';
import { sayDialog } from '../ui/dialogs.ts';
import { askOwner, hasNewOwner, OWNER_KEY } from './owner.ts';

/** Whose session it is now, as all tabs share one: the user's, nobody's, or perhaps somebody else's. */
type Session = 'own' | 'none' | 'other';

/** While the user works on, we look no more often. */
const LOOK_MS = 5000;

/** Looks after it for a user's page: another account would see what is shown here, and pay for what is done. */
export function useSession(user: User | undefined) {
  const [session, setSession] = useState<Session>('own');
  // Before anything is shown that could be pressed.
  useLayoutEffect(() => {
    // A frame belongs to a page that looks after it.
    if (!user || window.parent !== window) return;
    let lookedAt = 0;
    /** While it is told already, and once somebody has signed in here. */
    let isSettled = false;
    const look = async () => {
      lookedAt = Date.now();
      if (hasNewOwner()) setSession((known) => (known === 'own' ? 'other' : known));
      const isUser = ({ user_id }: User) => user_id === user.user_id;
      const me = await askOwner(isUser).catch((error) => (statusOf(error) === 401 ? 'nobody' : undefined));
      if (isSettled) return;
      if (!me) return void (hasNewOwner() && setTimeout(look, LOOK_MS));
      if (me === 'nobody') return setSession('none');
      if (isUser(me)) return setSession('own');
      setSession('other');
      isSettled = true;
      await sayDialog(
        `다른 창에서 ${me.nickname || me.user_id} 계정으로 로그인했어요. 이 창도 새로 불러옵니다.`,
      );
      isSettled = false;
      // The user may have come back meanwhile.
      if (await askOwner(isUser).then(isUser, () => false)) setSession('own');
      else location.reload();
    };
    // Nobody's while somebody signs in. Without locks, the answer could still be the one before.
    const onStorage = ({ key, newValue }: StorageEvent) =>
      key === OWNER_KEY && (newValue || navigator.locks) && look();
    const onMessage = ({ data }: MessageEvent) =>
      (data?.type === SIGNED_OUT || (data?.type === 'qd:focus' && Date.now() - lookedAt > LOOK_MS)) && look();
    const onVisible = () => document.visibilityState === 'visible' && look();
    const watch = new AbortController();
    const { signal } = watch;
    addEventListener('storage', onStorage, { signal });
    addEventListener('focus', look, { signal });
    // A tool in its frame keeps the focus when the user comes back to it.
    addEventListener('message', onMessage, { signal });
    document.addEventListener('visibilitychange', onVisible, { signal });
    return () => {
      isSettled = true;
      watch.abort();
    };
  }, [user]);
  return [session, setSession] as const;
}
