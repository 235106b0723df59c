import { UNFINISHED_LOCK } from './host-contract.ts';

/** Does work that would be lost with this page. */
export const holdPage = <Result>(work: () => Promise<Result>) =>
  navigator.locks.request(UNFINISHED_LOCK, { mode: 'shared' }, work);
