/** Held by a window as long as it has the project open. */
export interface ProjectClaim {
  /** Settles once no other window has the project; never if the claim is given up before. */
  readonly granted: Promise<void>;
  release(): void;
}

/**
 * One window at a time edits a project: two would overwrite each other's work. The browser also ends the claim of a
 * window that is gone.
 */
export function claimProject(id: string): ProjectClaim {
  const granted = Promise.withResolvers<void>();
  const released = Promise.withResolvers<void>();
  const waiting = new AbortController();
  const hold = () => {
    granted.resolve();
    return released.promise;
  };
  navigator.locks.request(`project:${id}`, { signal: waiting.signal }, hold).catch(() => {}); // given up
  return {
    granted: granted.promise,
    release: () => {
      waiting.abort();
      released.resolve();
    },
  };
}
