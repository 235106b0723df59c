const tails = new Map<string, Promise<unknown>>();

/**
 * Runs the tasks of one name one after another; with `shared`, together with other shared ones. Web Locks keep
 * the order across windows, and end with the window that held them.
 */
export function inTurn<Result>(
  name: string,
  task: () => Promise<Result>,
  { shared = false }: { shared?: boolean } = {},
): Promise<Result> {
  const { locks } = globalThis.navigator ?? {};
  if (locks) return locks.request(name, { mode: shared ? 'shared' : 'exclusive' }, task) as Promise<Result>;
  // Where there are no locks there is no second window either.
  const turn = (tails.get(name) ?? Promise.resolve()).then(task);
  tails.set(
    name,
    turn.catch(() => {}),
  );
  return turn;
}
