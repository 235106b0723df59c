/**
 * Who is signed in, for all pages of this browser: they share one session, and what is kept here of runs and orders. A
 * page that was opened for someone else may change nothing any more.
 */
import { isUnanswered, studioApi, type User } from '../api/index.ts';
import { watchAccount } from '../api/request.ts';
import { readStored, writeStored } from '../base/storage.ts';
import { inTurn } from '../base/turns.ts';
import { SIGNED_OUT } from '../host/editor.ts';

export const OWNER_KEY = 'qd_run_owner';

/** The id of whoever is signed in. */
export const owner = () => readStored(OWNER_KEY);

/** For whom this page was opened; nobody where the browser stores nothing. */
let pageOwner = '';

/** Whether the session has ended, or become another user's, since this page was opened. */
export const hasNewOwner = () => pageOwner !== '' && owner() !== pageOwner;
watchAccount({
  hasNewOwner,
  onSignedOut: () => window.parent.postMessage({ type: SIGNED_OUT }, location.origin),
});

/** A browser's way back shows a page as it was left, but not one that a message would have reached meanwhile. */
const signOuts = new BroadcastChannel('qd_sign_out');

/** To be called as soon as the signed-in user is known, and at sign-out: what is anyone else's then counts as absent. */
export function setOwner(userId: string): void {
  // Whoever has signed in elsewhere since stays so.
  if (userId || !hasNewOwner()) writeStored(OWNER_KEY, userId);
  if (!userId) signOuts.postMessage('');
  // The page around this one may be opening a tool just as somebody else signs in.
  const host = window.frameElement?.ownerDocument.documentElement;
  pageOwner = userId && (host?.dataset.owner || owner());
  document.documentElement.dataset.owner = pageOwner;
}

const SESSION_LOCK = 'qd_session';

/** Who is signed in. Nobody signs in meanwhile, in any window: a late answer would name the one before. */
export function askOwner(isExpected = (_: User) => true): Promise<User> {
  const ask = async () => {
    const me = await studioApi.me();
    if (isExpected(me)) setOwner(me.user_id);
    return me;
  };
  return inTurn(SESSION_LOCK, ask, 'shared');
}

/** The session changes before any page can know: from here until it is known whose it is, none may change anything. */
export const changeOwner = (signIn: () => Promise<User>): Promise<User> =>
  inTurn(SESSION_LOCK, async () => {
    const [before, mine] = [owner(), pageOwner];
    pageOwner = '';
    writeStored(OWNER_KEY, '');
    try {
      const user = await signIn();
      setOwner(user.user_id);
      return user;
    } catch (error) {
      if (!isUnanswered(error)) {
        writeStored(OWNER_KEY, before);
        pageOwner = mine;
      }
      throw error;
    }
  });
