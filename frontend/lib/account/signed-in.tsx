import { type ReactNode, useEffect, useState } from 'react';
import { studioApi, type User } from '../api/index.ts';
import { Spinner } from '../ui/spinner.tsx';
import { type LoginMode, LoginPanel } from './login-panel.tsx';

type SetUser = (user: User | undefined) => void;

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
    studioApi
      .me()
      .then((me) => !gone && setUser(me))
      .catch(() => {})
      .finally(() => !gone && setAsked(true));
    return () => {
      gone = true;
    };
  }, []);
  if (user) return children(user, setUser);
  return asked ? <LoginPanel onLogin={setUser} {...(initialMode && { initialMode })} /> : <Spinner />;
}
