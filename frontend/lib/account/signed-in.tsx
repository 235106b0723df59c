import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react';
import { statusOf, studioApi, type User } from '../api/index.ts';
import { sayDialog } from '../ui/dialogs.ts';
import { Spinner } from '../ui/spinner.tsx';
import { findUser } from './admission.ts';
import { type LoginMode, LoginPanel } from './login-panel.tsx';
import { OWNER_KEY, owner, setOwner } from './owner.ts';

type SetUser = (user: User | undefined) => void;

/** While the user works on, we look no more often. */
const LOOK_MS = 5000;

/**
 * All tabs share one session: once another account has signed in elsewhere, it would pay for what is done here. Tells
 * also when there is no session any more.
 */
function useSameAccount(user: User | undefined, setEnded: (hasEnded: boolean) => void): void {
  // Before anything is shown that could be pressed.
  useLayoutEffect(() => {
    // A frame belongs to a page that looks after it.
    if (!user || window.parent !== window) return;
    let lookedAt = 0;
    /** While it is told already, and once somebody has signed in here. */
    let isSettled = false;
    const look = async () => {
      lookedAt = Date.now();
      const before = owner();
      const me = await studioApi.me().catch((error) => (statusOf(error) === 401 ? 'nobody' : undefined));
      if (isSettled || !me) return;
      setEnded(me === 'nobody');
      if (me === 'nobody') return;
      if (me.user_id === user.user_id) {
        // A page that was still opening may have put down who was signed in before.
        if (owner() === before) setOwner(me.user_id);
        return;
      }
      isSettled = true;
      await sayDialog(
        `다른 창에서 ${me.nickname || me.user_id} 계정으로 로그인했어요. 이 창도 새로 불러옵니다.`,
      );
      isSettled = false;
      location.reload();
    };
    // Nobody's while somebody signs in: the session may still be the old one, which this page would put down again.
    const onStorage = ({ key, newValue }: StorageEvent) => key === OWNER_KEY && newValue !== '' && look();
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
  }, [user, setEnded]);
}

interface SignedInProps {
  children: (user: User, setUser: SetUser) => ReactNode;
  initialMode?: LoginMode;
  /** Somebody has signed in on this page. */
  onLogin?: () => void;
}

/**
 * Shows its content only to a signed-in user, and the login panel to everybody else. When a session ends, the panel
 * covers the content, and whoever signs in again finds it as it was.
 */
export function SignedIn({ children, initialMode, onLogin }: SignedInProps) {
  const [user, setUser] = useState<User>();
  const [hasEnded, setEnded] = useState(false);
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
  useSameAccount(user, setEnded);
  if (!asked) return <Spinner />;
  const enter = (me: User) => {
    setUser(me);
    setEnded(false);
    onLogin?.();
  };
  return (
    <>
      {user && (
        <div key={user.user_id} className="contents" inert={hasEnded}>
          {children(user, setUser)}
        </div>
      )}
      {(!user || hasEnded) && (
        <div className={user ? 'fixed inset-0 z-50 overflow-auto bg-page' : 'contents'}>
          <LoginPanel onLogin={enter} hasEnded={user !== undefined} {...(initialMode && { initialMode })} />
        </div>
      )}
    </>
  );
}
