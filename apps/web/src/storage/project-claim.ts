/** Held by a window as long as it has the project open. */
export interface ProjectClaim {
  /** Settles once no other window has the project; never if the claim is given up before. */
  readonly granted: Promise<void>;
  release(): void;
}

/** A window that has just closed the project needs a moment to let go. */
const PATIENCE_MS = 500;

const lockOf = (id: string) => `project:${id}`;
const claimedHere = new Set<string>();

/**
 * One window at a time edits a project: two would overwrite each other's work. The browser also ends the claim of a
 * window that is gone.
 */
export function claimProject(id: string): ProjectClaim {
  const granted = Promise.withResolvers<void>();
  const released = Promise.withResolvers<void>();
  const waiting = new AbortController();
  const hold = async () => {
    claimedHere.add(id);
    granted.resolve();
    await released.promise;
    claimedHere.delete(id);
  };
  navigator.locks.request(lockOf(id), { signal: waiting.signal }, hold).catch(() => {}); // given up
  return {
    granted: granted.promise,
    release: () => {
      waiting.abort();
      released.resolve();
    },
  };
}

/** Changes a stored project, unless another window has it open: its next save would undo the change. */
export async function changeUnclaimed(id: string, change: () => Promise<void>): Promise<void> {
  if (claimedHere.has(id)) return change();
  const signal = AbortSignal.timeout(PATIENCE_MS);
  await navigator.locks.request(lockOf(id), { signal }, change).catch((error: unknown) => {
    if (error !== signal.reason) throw error;
    throw new Error('다른 창에 열려 있는 프로젝트예요. 그 창에서 먼저 닫아 주세요.');
  });
}
