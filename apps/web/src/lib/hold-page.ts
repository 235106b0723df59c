/** Does work that would be lost with this page. The Studio looks for this lock and asks before it takes a tool away. */
export const holdPage = <Result>(work: () => Promise<Result>) =>
  navigator.locks.request('tavo-unfinished', { mode: 'shared' }, work);
