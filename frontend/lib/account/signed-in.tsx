import { type ReactNode, useEffect, useState } from 'react';
import type { User } from '../api/index.ts';
import { Spinner } from '../ui/spinner.tsx';
import { findUser } from './admission.ts';
import { type LoginMode, LoginPanel } from './login-panel.tsx';
import { useSession } from './session.ts';

type SetUser = (user: User | undefined) => void;

interface SignedInProps {
  children: (user: User, setUser: SetUser) => ReactNode;
  /** Whom the page is for. Anybody else, and whoever comes without a session, is sent to the home page. */
  admits?: (user: User) => boolean;
  initialMode?: LoginMode;
  /** Somebody has signed in on this page. */
  onLogin?: () => void;
}

/**
 * Shows its content only to a signed-in user, and the login panel to everybody else. When a session ends, the panel
 * covers the content, and whoever signs in again finds it as it was.
 */
export function SignedIn({ children, admits, initialMode, onLogin }: SignedInProps) {
  const [user, setUser] = useState<User>();
  const [session, setSession] = useSession(user);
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
  const isWelcome = !admits || (user !== undefined && admits(user));
  useEffect(() => {
    if (asked && !isWelcome) location.replace('/');
  }, [asked, isWelcome]);
  if (!asked || !isWelcome) return <Spinner />;
  const enter = (me: User) => {
    setUser(me);
    setSession('own');
    onLogin?.();
  };
  return (
    <>
      {user && (
        <div key={user.user_id} className="contents" inert={session !== 'own'}>
          {children(user, setUser)}
        </div>
      )}
      {(!user || session !== 'own') && (
        <div className={user ? 'fixed inset-0 z-50 overflow-auto bg-page' : 'contents'}>
          {session === 'other' ? (
            <Spinner />
          ) : (
            <LoginPanel onLogin={enter} hasEnded={user !== undefined} {...(initialMode && { initialMode })} />
          )}
        </div>
      )}
    </>
  );
}
