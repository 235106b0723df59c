/** Runs on the service. Every reply becomes the run's mirror; a failed read is null, a failed change false. */
import { statusOf, studioApi, type WorkflowNode, type WorkflowRun } from '../api/index.ts';
import { RUN_ID_PATTERN } from './ids.ts';
import { mirrorKey, mirrorOf, type RunMirror, readRunMirror, storeMirror } from './mirrors.ts';

export interface RunSummary {
  id: string;
  at: number;
  /** How many library items the run has made. */
  count: number;
}

type NewRun = Partial<Pick<RunMirror, 'wf' | 'mode' | 'folder' | 'graph' | 'outputs'>>;

export async function applyRunReply(runId: string, reply: Promise<WorkflowRun>): Promise<RunMirror> {
  const mirror = mirrorOf(await reply);
  storeMirror(runId, mirror);
  return mirror;
}

export const changeRun = (runId: string, reply: Promise<WorkflowRun>) =>
  applyRunReply(runId, reply).catch(() => false as const);

export async function createRun(runId: string, run: NewRun): Promise<RunMirror | false> {
  const { wf, mode = '', folder = null, graph = { nodes: [] }, outputs = {} } = run;
  if (!RUN_ID_PATTERN.test(runId) || !wf) return false;
  return changeRun(runId, studioApi.createWorkflowRun(wf, { run_id: runId, mode, folder, graph, outputs }));
}

/**
 * Without a connection the mirror answers; a run that the service has lost is made again from it. Null when this user has
 * no such run. Throws when nobody can tell.
 */
export async function readRun(runId: string): Promise<RunMirror | null> {
  if (!RUN_ID_PATTERN.test(runId)) return null;
  try {
    return await applyRunReply(runId, studioApi.getWorkflowRun(runId));
  } catch (error) {
    const status = statusOf(error);
    if (status === 401 || status === 403) return null;
    const mirror = readRunMirror(runId);
    if (status === 404) return mirror && ((await createRun(runId, mirror)) || null);
    if (!mirror) throw error;
    return mirror;
  }
}

export const fetchRun = (runId: string) => readRun(runId).catch(() => null);

export const setRunGraph = async (runId: string, nodes: WorkflowNode[]) =>
  runId !== '' && changeRun(runId, studioApi.replaceRunGraph(runId, nodes));

/** False also when the service has cut the value. */
export async function setRunOutput(runId: string, nodeId: string, value: string): Promise<RunMirror | false> {
  const run = await changeRun(runId, studioApi.updateRunOutputs(runId, { [nodeId]: value }, null));
  return run && !run.truncated?.includes(nodeId) && run;
}

export const dropRunOutputs = async (runId: string, nodeIds: string[]) =>
  !runId || nodeIds.length === 0 || changeRun(runId, studioApi.updateRunOutputs(runId, null, nodeIds));

/** False when that step was committed already; every other failure is thrown. */
export const commitStep = (runId: string, step: number, nodeId: string, value: string) =>
  applyRunReply(runId, studioApi.commitRunStep(runId, step, nodeId, value)).catch((error) => {
    if (statusOf(error) === 409) return false as const;
    throw error;
  });

/** The runs that have made something, newest first. */
export async function listRuns(workflowId: string): Promise<RunSummary[] | null> {
  if (!workflowId) return [];
  try {
    const { runs } = await studioApi.listWorkflowRuns(workflowId);
    return runs
      .filter(({ count }) => count > 0)
      .map(({ id, created_at, count }) => ({ id, at: Date.parse(created_at) || 0, count }));
  } catch {
    return null;
  }
}

export const runFolder = async (runId: string) => (readRunMirror(runId) ?? (await fetchRun(runId)))?.folder;

/**
 * Reads a run at once, whenever the window gains the focus, and whenever another page has written it. Gives what ends
 * that. `onRead` is called as each read begins, so that the caller can tell a read that was overtaken.
 */
export function followRun(runId: string, onRead: (reading: Promise<RunMirror | null>) => void): () => void {
  const onFocus = () => onRead(fetchRun(runId));
  const onStorage = ({ key }: StorageEvent) => {
    if (key === mirrorKey(runId)) onRead(Promise.resolve(readRunMirror(runId)));
  };
  onFocus();
  addEventListener('focus', onFocus);
  addEventListener('storage', onStorage);
  return () => {
    removeEventListener('focus', onFocus);
    removeEventListener('storage', onStorage);
  };
}
