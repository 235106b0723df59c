/**
 * Whose turn it is in the browser profile. Every window of the application shares the profile, so an order
 * within one page is not enough: Web Locks keep it across windows, and end with the window that held them.
 */
type Task<Result> = () => Promise<Result>;

const tails = new Map<string, Promise<unknown>>();

/** Runs the tasks of one name one after another; with `shared`, together with other shared ones. */
export function inTurn<Result>(
  name: string,
  task: Task<Result>,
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
