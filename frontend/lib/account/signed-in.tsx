import {
  type Dispatch,
  type ReactNode,
  type SetStateAction,
  useEffect,
  useLayoutEffect,
  useState,
} from 'react';
import { statusOf, type User } from '../api/index.ts';
import { SIGNED_OUT } from '../host/editor.ts';
import { sayDialog } from '../ui/dialogs.ts';
import { Spinner } from '../ui/spinner.tsx';
import { findUser } from './admission.ts';
import { type LoginMode, LoginPanel } from './login-panel.tsx';
import { askOwner, isOthers, OWNER_KEY } from './owner.ts';

type SetUser = (user: User | undefined) => void;

/** Whose session it is now, as all tabs share one: the user's, nobody's, or perhaps somebody else's. */
type Session = 'own' | 'none' | 'other';

/** While the user works on, we look no more often. */
const LOOK_MS = 5000;

/** Once another account has signed in elsewhere, it would see what is shown here, and pay for what is done. */
function useSameAccount(user: User | undefined, tell: Dispatch<SetStateAction<Session>>): void {
  // Before anything is shown that could be pressed.
  useLayoutEffect(() => {
    // A frame belongs to a page that looks after it.
    if (!user || window.parent !== window) return;
    let lookedAt = 0;
    /** While it is told already, and once somebody has signed in here. */
    let isSettled = false;
    const look = async () => {
      lookedAt = Date.now();
      if (isOthers()) tell((known) => (known === 'own' ? 'other' : known));
      const isUser = ({ user_id }: User) => user_id === user.user_id;
      const me = await askOwner(isUser).catch((error) => (statusOf(error) === 401 ? 'nobody' : undefined));
      if (isSettled) return;
      if (!me) return void (isOthers() && setTimeout(look, LOOK_MS));
      if (me === 'nobody') return tell('none');
      if (isUser(me)) return tell('own');
      tell('other');
      isSettled = true;
      await sayDialog(
        `다른 창에서 ${me.nickname || me.user_id} 계정으로 로그인했어요. 이 창도 새로 불러옵니다.`,
      );
      isSettled = false;
      // The user may have come back meanwhile.
      if (await askOwner(isUser).then(isUser, () => false)) tell('own');
      else location.reload();
    };
    // Nobody's while somebody signs in. Without locks, the answer could still be the one before.
    const onStorage = ({ key, newValue }: StorageEvent) =>
      key === OWNER_KEY && (newValue || navigator.locks) && look();
    const onMessage = ({ data }: MessageEvent) =>
      (data?.type === SIGNED_OUT || (data?.type === 'qd:focus' && Date.now() - lookedAt > LOOK_MS)) && look();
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
  }, [user, tell]);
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
  const [session, setSession] = useState<Session>('own');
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
  useSameAccount(user, setSession);
  if (!asked) return <Spinner />;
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
