import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react';
import { studioApi, type User } from '../api/index.ts';
import { sayDialog } from '../ui/dialogs.ts';
import { Spinner } from '../ui/spinner.tsx';
import { findUser } from './admission.ts';
import { type LoginMode, LoginPanel } from './login-panel.tsx';
import { OWNER_KEY, owner, setOwner } from './owner.ts';

type SetUser = (user: User | undefined) => void;

/** While the user works on, we look no more often. */
const LOOK_MS = 5000;

/** All tabs share one session: once another account has signed in elsewhere, it would pay for what is done here. */
function useSameAccount(userId: string | undefined): void {
  // Before anything is shown that could be pressed.
  useLayoutEffect(() => {
    // A frame belongs to a page that looks after it.
    if (!userId || window.parent !== window) return;
    let lookedAt = 0;
    /** While it is told already, and once somebody else has signed in here. */
    let isSettled = false;
    const look = async () => {
      lookedAt = Date.now();
      const before = owner();
      const me = await studioApi.me().catch(() => undefined);
      if (isSettled || !me) return;
      if (me.user_id === userId) {
        // A page that was still opening may have put down who was signed in before.
        if (owner() === before) setOwner(userId);
        return;
      }
      isSettled = true;
      await sayDialog(
        `다른 창에서 ${me.nickname || me.user_id} 계정으로 로그인했어요. 이 창도 새로 불러옵니다.`,
      );
      isSettled = false;
      location.reload();
    };
    const onStorage = ({ key }: StorageEvent) => key === OWNER_KEY && look();
    const onMessage = ({ data }: MessageEvent) =>
      data?.type === 'qd:focus' && Date.now() - lookedAt > LOOK_MS && look();
    const onVisible = () => document.visibilityState === 'visible' && look();
    addEventListener('storage', onStorage);
    addEventListener('focus', look);
    // A tool in its frame keeps the focus when the user comes back to it.
    addEventListener('message', onMessage);
    document.addEventListener('visibilitychange', onVisible);
    return () => {
      isSettled = true;
      removeEventListener('storage', onStorage);
      removeEventListener('focus', look);
      removeEventListener('message', onMessage);
      document.removeEventListener('visibilitychange', onVisible);
    };
  }, [userId]);
}

interface SignedInProps {
  children: (user: User, setUser: SetUser) => ReactNode;
  initialMode?: LoginMode;
}

/** Shows its content only to a signed-in user, and the login panel to everybody else. */
export function SignedIn({ children, initialMode }: SignedInProps) {
  const [user, setUser] = useState<User>();
  const [asked, setAsked] = useState(false);
  useEffect(() => {
    let gone = false;
    findUser().then((me) => {
      if (gone) return;
      setUser(me);
      setAsked(true);
    });
    return () => {
      gone = true;
    };
  }, []);
  useSameAccount(user?.user_id);
  if (user) return children(user, setUser);
  return asked ? <LoginPanel onLogin={setUser} {...(initialMode && { initialMode })} /> : <Spinner />;
}
