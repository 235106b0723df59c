import { rename } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

const RETRIES = 20;
const RETRY_MS = 500;

/** On Windows, a virus scanner holds fresh files for some seconds, and with them their folder. */
export async function renamePatiently(from, to, retries = RETRIES) {
  try {
    await rename(from, to);
  } catch (error) {
    if (!['EACCES', 'EBUSY', 'EPERM'].includes(error.code) || retries === 0) throw error;
    await wait(RETRY_MS);
    await renamePatiently(from, to, retries - 1);
  }
}
