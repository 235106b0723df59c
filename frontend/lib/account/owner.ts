/** Whose the runs and orders are that this browser keeps: all its pages share them, and their one session. */
import { readStored, writeStored } from '../base/storage.ts';

export const OWNER_KEY = 'qd_run_owner';

/** To be called as soon as the signed-in user is known, and at sign-out: what is anyone else's then counts as absent. */
export function setOwner(userId: string): void {
  writeStored(OWNER_KEY, userId);
}

export const owner = () => readStored(OWNER_KEY);
