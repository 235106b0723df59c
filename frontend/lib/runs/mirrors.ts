/** Copies of runs in the browser's storage: through them every page of this origin sees a run change at once. */
import { OWNER_KEY, owner } from '../account/owner.ts';
import type { WorkflowNode, WorkflowRun } from '../api/index.ts';
import { readStoredRecord, writeStored } from '../base/storage.ts';
import { RUN_ID_PATTERN } from './ids.ts';

export interface RunMirror extends Pick<WorkflowRun, 'wf' | 'outputs' | 'done' | 'chats'> {
  inputs: Record<string, string>;
  graph: { nodes: WorkflowNode[] };
  state: string;
  /** Last change and creation, in milliseconds. */
  at: number;
  t0: number;
  /** "canvas" when the Canvas drives the run node by node; absent when the tools walk it step by step. */
  mode?: string;
  folder?: number;
  /** Nodes whose value the service has cut. */
  truncated?: string[];
}

const PREFIX = 'qd_run_';
const MOST_MIRRORS = 20;

export const mirrorKey = (runId: string) => PREFIX + runId;

const millisecondsOf = (time: string | undefined) => Date.parse(time ?? '') || Date.now();

export const mirrorOf = (run: WorkflowRun): RunMirror => ({
  wf: run.wf,
  outputs: run.outputs ?? {},
  inputs: {},
  done: run.done ?? 0,
  graph: { nodes: Array.isArray(run.graph?.nodes) ? run.graph.nodes : [] },
  chats: run.chats ?? {},
  state: run.state || 'active',
  at: millisecondsOf(run.updated_at),
  t0: millisecondsOf(run.created_at),
  ...(run.mode && { mode: run.mode }),
  ...(run.folder != null && { folder: run.folder }),
  ...(run.truncated?.length && { truncated: run.truncated }),
});

const stored = (key: string): Partial<RunMirror & { owner: string }> => readStoredRecord(key);

export function readRunMirror(runId: string): RunMirror | null {
  const mirror = RUN_ID_PATTERN.test(runId) ? stored(mirrorKey(runId)) : {};
  const isWhole = mirror.outputs && mirror.chats && Array.isArray(mirror.graph?.nodes);
  return isWhole && mirror.owner === owner() ? (mirror as RunMirror) : null;
}

/** The mirror that another page has just written, if it was one. */
export const mirrorIn = ({ key }: StorageEvent) =>
  key?.startsWith(PREFIX) ? readRunMirror(key.slice(PREFIX.length)) : null;

const othersOldestFirst = (ownKey: string) =>
  Object.keys(localStorage)
    .filter((key) => key.startsWith(PREFIX) && key !== OWNER_KEY && key !== ownKey)
    .map((key) => ({ key, at: Number(stored(key).at) || 0 }))
    .sort((a, b) => a.at - b.at)
    .map(({ key }) => key);

/** In full storage, the oldest mirrors make room. Gives those that are left; none where there is no storage at all. */
export function storeFirst(key: string, text: string): string[] {
  try {
    const mirrors = othersOldestFirst(key);
    while (!writeStored(key, text) && mirrors.length > 0) localStorage.removeItem(mirrors.shift() as string);
    return mirrors;
  } catch {
    return [];
  }
}

/** When nothing helps, the run goes on without one. */
export function storeMirror(runId: string, mirror: RunMirror): void {
  if (!RUN_ID_PATTERN.test(runId)) return;
  const others = storeFirst(mirrorKey(runId), JSON.stringify({ ...mirror, owner: owner() }));
  for (const old of others.slice(0, 1 - MOST_MIRRORS)) localStorage.removeItem(old);
}
