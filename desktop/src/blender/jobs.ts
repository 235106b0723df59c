/*
 * Keeps the jobs in memory and runs them one at a time, in the order they were started. A job is
 * created with its folders, receives its files, and is queued by startJob once its settings are
 * accepted; pump then hands it to runJob and waits for its end. Canceling, discarding and shutting
 * down work through the job's state, its process and the shared `active` and `isShutDown`, which
 * pump checks before each job.
 */
import { randomBytes } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf, Refusal } from '../server/reply.ts';
import { CANCELED, type ModelJob, pushLog } from './job.ts';
import { bad, validateSpec } from './job-spec.ts';
import { type Machine, roots, unsupportedReason } from './machine.ts';
import { killTree } from './runner.ts';

/** A killed Blender may hold its files a little longer. */
const LETTING_GO_MS = 3000;

/** The jobs of this run of the application, and the queue in which they take turns. */
export function createJobs(machine: Machine, runJob: (job: ModelJob) => Promise<void>) {
  const jobs = new Map<string, ModelJob>();
  const queue: ModelJob[] = [];
  let active: ModelJob | undefined;
  let isShutDown = false;

  function createJob(): ModelJob {
    const reason = unsupportedReason(machine);
    if (reason) throw new Refusal(409, reason);
    const id = randomBytes(8).toString('hex');
    const dir = join(roots(machine).jobs, id);
    // `recursive` also makes the folders above, on the first job.
    for (const folder of ['in', 'out']) mkdirSync(join(dir, folder), { recursive: true });
    const job: ModelJob = {
      id,
      dir,
      created: Date.now(),
      state: 'new',
      files: [],
      spec: null,
      step: '',
      pct: 0,
      log: [],
      result: null,
      error: '',
      proc: null,
      saved: '',
    };
    jobs.set(id, job);
    return job;
  }

  function getJob(id: string): ModelJob {
    const job = jobs.get(id);
    if (job) return job;
    throw new Refusal(404, '작업을 찾을 수 없습니다 — 앱을 다시 켰다면 처음부터 다시 실행해 주세요');
  }

  function startJob(job: ModelJob, posted: unknown): void {
    if (job.state !== 'new') throw bad('이미 시작한 작업입니다');
    const names = job.files.map(({ name }) => name);
    // Throws before the state changes, so after a refusal the job is still new and can be posted
    // again with other settings.
    job.spec = validateSpec(posted, names);
    job.state = 'queued';
    const files = job.files.map(({ name, size }) => `${name}(${(size / 1024 ** 2).toFixed(2)}MB)`);
    pushLog(job, 'info', `올린 파일 ${files.length}개: ${files.join(', ')}`);
    pushLog(job, 'info', `설정: ${JSON.stringify(job.spec)}`);
    queue.push(job);
    // Not awaited, so the caller gets its answer while Blender works. If a job is active, this
    // call ends at once and the running loop reaches the new job later.
    void pump();
  }

  async function pump(): Promise<void> {
    while (!active && !isShutDown) {
      const job = queue.shift();
      if (!job) return;
      // A job canceled while waiting stays in the queue until it is dropped here.
      if (job.state !== 'queued') continue;
      active = job;
      // A failure is noted on its job and goes no further, so the loop lives on for the next one.
      await runJob(job).catch((error) => {
        job.state = 'error';
        job.error = messageOf(error);
        pushLog(job, 'error', job.error);
      });
      job.proc = null;
      active = undefined;
    }
  }

  // Does nothing to a job that has ended. The new state is set before the kill, because the runner
  // reads it when the process closes and would otherwise report an error.
  function cancelJob(job: ModelJob): void {
    const { state } = job;
    if (state !== 'new' && state !== 'queued' && state !== 'running') return;
    job.state = 'canceled';
    // The runner notes it once the process has ended.
    if (state === 'running') killTree(machine, job.proc);
    else pushLog(job, 'warn', CANCELED);
  }

  async function discardJob(job: ModelJob): Promise<void> {
    cancelJob(job);
    jobs.delete(job.id);
    const remove = () => rm(job.dir, { recursive: true, force: true }).catch(() => {});
    // The timer is unreferenced, so a pending removal does not keep the application open.
    if (job.proc) setTimeout(remove, LETTING_GO_MS).unref();
    else await remove();
  }

  function shutdown(): void {
    // Set before the kill: when the killed job ends, pump finds the flag and starts no other.
    isShutDown = true;
    killTree(machine, active?.proc ?? null);
  }

  return {
    createJob,
    getJob,
    startJob,
    cancelJob,
    discardJob,
    shutdown,
    isShutDown: () => isShutDown,
    load: () => ({ active: active?.id ?? null, queued: queue.length }),
  };
}
