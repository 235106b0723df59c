/**
 * The names of a run and of what it makes:
 *
 *   run id   r_k3x9      run tag   wr_k3x9      session of its node n2   wr_k3x9_n2
 */
import { uniqueText } from '../base/text.ts';

export const RUN_ID_PATTERN = /^[\w-]{1,40}$/;

const SESSION_ID_LIMIT = 64;

export const newRunId = () => `r_${uniqueText()}`;

export const runTag = (runId: string) => `w${runId}`;
export const runOfTag = (tag: string) => tag.slice(1);

export const nodeSessionId = (runId: string, nodeId: string) =>
  `${runTag(runId).slice(0, SESSION_ID_LIMIT - 1 - nodeId.length)}_${nodeId}`;

/** `run` is the run's tag, not its id. */
export function parseNodeSessionId(text: string): { run: string; node: string } | null {
  const [, run, node] = /^(wr_[a-z0-9]+)_([a-z][a-z0-9_]*)$/.exec(text) ?? [];
  return run && node ? { run, node } : null;
}
