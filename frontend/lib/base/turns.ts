/** Of all pages of this browser, one at a time does a task of this name, or several do if all of them share it. */
export const inTurn = <Result>(
  name: string,
  task: () => Promise<Result>,
  mode: LockMode = 'exclusive',
): Promise<Result> =>
  // Without an encrypted line, a browser offers no locks.
  navigator.locks ? navigator.locks.request(name, { mode }, task) : task();

/** For what can't be one task: gives what ends the turn. */
export const takeTurn = (name: string) =>
  new Promise<() => void>((begin) => {
    void inTurn(name, () => new Promise<void>(begin));
  });
