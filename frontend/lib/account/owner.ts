/**
 * Who is signed in, for all pages of this browser: they share one session, and what is kept here of runs and orders. A
 * page that was opened for someone else may change nothing any more.
 */
import { isUnanswered, studioApi, type User } from '../api/index.ts';
import { watchAccount } from '../api/request.ts';
import { readStored, writeStored } from '../base/storage.ts';
import { SIGNED_OUT } from '../host/editor.ts';

export const OWNER_KEY = 'qd_run_owner';

/** For whom this page was opened; nobody where the browser stores nothing. */
let own = '';

export const owner = () => readStored(OWNER_KEY);

export const isOthers = () => own !== '' && owner() !== own;
watchAccount({
  isOthers,
  onSignedOut: () => window.parent.postMessage({ type: SIGNED_OUT }, location.origin),
});

/** For whom the page around this one was opened. It may be opening a tool just as somebody else signs in. */
const hostOwner = () => window.frameElement?.ownerDocument.documentElement.dataset.owner;

/** To be called as soon as the signed-in user is known, and at sign-out: what is anyone else's then counts as absent. */
export function setOwner(userId: string): void {
  // Whoever has signed in elsewhere since stays so.
  if (userId || !isOthers()) writeStored(OWNER_KEY, userId);
  own = userId && (hostOwner() || owner());
  document.documentElement.dataset.owner = own;
}

/** Without an encrypted line, a browser offers no locks. */
const inTurn = <Result>(mode: LockMode, task: () => Promise<Result>): Promise<Result> =>
  navigator.locks ? navigator.locks.request('qd_session', { mode }, task) : task();

/** Who is signed in. Nobody signs in meanwhile, in any window: a late answer would name the one before. */
export const askOwner = (isExpected = (_: User) => true): Promise<User> =>
  inTurn('shared', async () => {
    const me = await studioApi.me();
    if (isExpected(me)) setOwner(me.user_id);
    return me;
  });

/** The session changes before any page can know: from here until it is known whose it is, none may change anything. */
export const changeOwner = (signIn: () => Promise<User>): Promise<User> =>
  inTurn('exclusive', async () => {
    const [before, mine] = [owner(), own];
    own = '';
    writeStored(OWNER_KEY, '');
    try {
      const user = await signIn();
      setOwner(user.user_id);
      return user;
    } catch (error) {
      if (!isUnanswered(error)) {
        writeStored(OWNER_KEY, before);
        own = mine;
      }
      throw error;
    }
  });
