import { isInSight } from '../lib/dom.ts';

/** Held by a window as long as it has the project open. */
export interface ProjectClaim {
  /** Settles once no other window has the project; never if the claim is given up before. */
  readonly granted: Promise<void>;
  release(): void;
}

/** A window that closes the project needs a moment to store it and let go. */
const PATIENCE_MS = 1500;
/** The window that has the project may be put out of sight at any time. */
const ASK_AGAIN_MS = 1000;

const lockOf = (id: string) => `project:${id}`;
/** What this window has, until these claims are released: who comes back while a project is stored has it anew. */
const claimedHere = new Map<string, Promise<unknown>>();
const wishes = new BroadcastChannel('project-wishes');

/** Asks for a project that another window has open out of sight. */
function wish(id: string): void {
  if (isInSight()) wishes.postMessage(id);
}

/** Calls again and again while another window waits for the project. Gives what ends that. */
export function hearWishes(id: string, onWish: () => void): () => void {
  const hear = ({ data }: MessageEvent) => data === id && onWish();
  wishes.addEventListener('message', hear);
  return () => wishes.removeEventListener('message', hear);
}

/**
 * One window at a time edits a project: two would overwrite each other's work. The browser also ends the claim of a
 * window that is gone.
 */
export function claimProject(id: string): ProjectClaim {
  const granted = Promise.withResolvers<void>();
  const released = Promise.withResolvers<void>();
  const before = claimedHere.get(id);
  if (before) {
    claimedHere.set(id, Promise.all([before, released.promise]));
    return { granted: Promise.resolve(), release: released.resolve };
  }
  const waiting = new AbortController();
  wish(id);
  const repeating = setInterval(wish, ASK_AGAIN_MS, id);
  const hold = async () => {
    clearInterval(repeating);
    claimedHere.set(id, released.promise);
    granted.resolve();
    for (let claims: unknown; claims !== claimedHere.get(id); await claims) claims = claimedHere.get(id);
    claimedHere.delete(id);
  };
  navigator.locks.request(lockOf(id), { signal: waiting.signal }, hold).catch(() => {}); // given up
  return {
    granted: granted.promise,
    release: () => {
      clearInterval(repeating);
      waiting.abort();
      released.resolve();
    },
  };
}

/** Changes a stored project, unless another window has it open: its next save would undo the change. */
export async function changeUnclaimed(id: string, change: () => Promise<void>): Promise<void> {
  if (claimedHere.has(id)) return change();
  wish(id);
  const signal = AbortSignal.timeout(PATIENCE_MS);
  await navigator.locks.request(lockOf(id), { signal }, change).catch((error: unknown) => {
    if (error !== signal.reason) throw error;
    throw new Error('다른 창에 열려 있는 프로젝트예요. 그 창에서 먼저 닫아 주세요.');
  });
}
