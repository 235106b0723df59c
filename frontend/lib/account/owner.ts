/**
 * Who is signed in, for all pages of this browser: they share one session, and what is kept here of runs and orders. A
 * page that was opened for someone else may change nothing any more.
 */
import type { User } from '../api/index.ts';
import { isUnanswered, watchAccount } from '../api/request.ts';
import { readStored, writeStored } from '../base/storage.ts';

export const OWNER_KEY = 'qd_run_owner';

/** For whom this page was opened; nobody where the browser stores nothing. */
let own = '';

export const owner = () => readStored(OWNER_KEY);

export const isOthers = () => own !== '' && owner() !== own;
watchAccount(isOthers);

/** To be called as soon as the signed-in user is known, and at sign-out: what is anyone else's then counts as absent. */
export function setOwner(userId: string): void {
  // Whoever has signed in elsewhere since stays so.
  if (userId || !isOthers()) writeStored(OWNER_KEY, userId);
  own = userId && owner();
}

/** The session changes before any page can know: from here until it is known whose it is, none may change anything. */
export async function changeOwner(signIn: () => Promise<User>): Promise<User> {
  const before = owner();
  own = '';
  writeStored(OWNER_KEY, '');
  try {
    const user = await signIn();
    setOwner(user.user_id);
    return user;
  } catch (error) {
    if (!isUnanswered(error) && !owner()) writeStored(OWNER_KEY, before);
    throw error;
  }
}
