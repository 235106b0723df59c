import type { ChildProcess } from 'node:child_process';
import type { JobSpec } from './job-spec.ts';

/** Pages ask for a job again and again, so its log stays small; all of Blender's output is in the job's folder. */
const LOG_MAX = 400;
const LONGEST_ENTRY = 600;

export const CANCELED = '사용자가 취소했습니다';

type LogLevel = 'info' | 'warn' | 'error' | 'raw';

/**
 *   new → queued → running → done
 *    │      ├─────────┼────→ error
 *    └──────┴─────────┴────→ canceled
 */
export interface ModelJob {
  readonly id: string;
  /** Holds `in/`, `out/`, `work/`, `job.json` and `blender.log`. */
  readonly dir: string;
  readonly created: number;
  state: 'new' | 'queued' | 'running' | 'done' | 'error' | 'canceled';
  files: { name: string; size: number }[];
  spec: JobSpec | null;
  step: string;
  pct: number;
  log: { t: string; level: LogLevel; msg: string }[];
  /** Its files are paths below `out/`. */
  result: { files: string[]; stats: unknown; warnings: unknown } | null;
  error: string;
  proc: ChildProcess | null;
  /** Where the user last saved the main file. */
  saved: string;
}

export const ageOf = ({ created }: ModelJob): string => ((Date.now() - created) / 1000).toFixed(1);

export function pushLog(job: ModelJob, level: LogLevel, msg: string): void {
  job.log.push({ t: ageOf(job), level, msg: msg.slice(0, LONGEST_ENTRY) });
  if (job.log.length > LOG_MAX) job.log.shift();
}

export function publicJob({ id, state, step, pct, log, result, error, files, saved, spec }: ModelJob) {
  return { id, state, step, pct, log, result, error, files: files.map(({ name }) => name), saved, spec };
}
