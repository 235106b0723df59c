import { UNFINISHED_LOCK } from './host-contract.ts';

const ask = (event: Event) => event.preventDefault();
let running = 0;

export const isPageHeld = () => running > 0;

/** Does work that would be lost with this page: the Studio sees the lock, and the browser asks whoever closes the page. */
export async function holdPage<Result>(work: () => Promise<Result>): Promise<Result> {
  if (running++ === 0) addEventListener('beforeunload', ask);
  try {
    return await navigator.locks.request(UNFINISHED_LOCK, { mode: 'shared' }, work);
  } finally {
    if (--running === 0) removeEventListener('beforeunload', ask);
  }
}
