/** What the lines of a Blender run mean for its job. Those of the job script are "TAVO:" and one JSON object. */
import { type ModelJob, pushLog } from './job.ts';

const PREFIX = 'TAVO:';

type OpsMessage = Record<string, unknown>;

/**
 * A Map finds nothing for a `t` such as "constructor", where a plain object would give an
 * inherited function.
 */
const READERS = new Map<unknown, (job: ModelJob, message: OpsMessage) => void>(
  Object.entries({
    progress(job, { step, pct, msg }) {
      job.step = String(step ?? '');
      // Text that is no number counts as 0, and 140 becomes 100.
      job.pct = Math.min(100, Math.max(0, Number(pct) || 0));
      if (msg) pushLog(job, 'info', String(msg));
    },
    log(job, { level, msg }) {
      pushLog(job, level === 'warn' || level === 'error' ? level : 'info', String(msg ?? ''));
    },
    // The paths are taken as they come; the runner later keeps those that exist below `out/`. A
    // second result replaces the first.
    result(job, { files, stats, warnings }) {
      const paths = Array.isArray(files) ? files.map(String) : [];
      job.result = { files: paths, stats: stats ?? {}, warnings: warnings ?? [] };
    },
    // Leaves the state alone: the job ends when its process does, and the runner then keeps this
    // message.
    error(job, { msg }) {
      job.error = String(msg || '작업 실패');
      pushLog(job, 'error', job.error);
    },
  }),
);

const soundsLikeError = (line: string) =>
  /error|traceback|exception/i.test(line) && !/^\s*warning\b|\| WARNING /i.test(line);

export function readLine(job: ModelJob, line: string): void {
  if (!line.startsWith(PREFIX)) {
    if (soundsLikeError(line)) pushLog(job, 'raw', line.trim());
    return;
  }
  // Also catches `TAVO:null`, which parses but has no `t` to read.
  try {
    const message: OpsMessage = JSON.parse(line.slice(PREFIX.length));
    READERS.get(message.t)?.(job, message);
  } catch {
    // It stays in blender.log.
  }
}
