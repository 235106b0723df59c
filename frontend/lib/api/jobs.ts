import { uniqueText } from '../base/text.ts';
import type { GenerationJob, GenerationResult } from './records.ts';
import { call, ServiceError, wait } from './request.ts';

const LIMIT_MS = 20 * 60 * 1000;
/** More than a request takes that nobody answers, with its second try. What seems to take longer was the machine's sleep. */
const LONGEST_ROUND_MS = 90_000;

export function newIdempotencyKey(): string {
  // Absent where the page is not served securely.
  if ('randomUUID' in crypto) return `ik_${crypto.randomUUID().replaceAll('-', '')}`;
  return `ik_${uniqueText()}`;
}

export interface StartJob {
  model_id: string;
  params: Record<string, unknown>;
  session_id?: string;
  workflow_id?: string;
  idempotency_key?: string;
  save?: boolean;
}

const startGenerationJob = ({
  model_id,
  params,
  session_id = '',
  workflow_id = '',
  idempotency_key = newIdempotencyKey(),
  save = true,
}: StartJob) =>
  call<GenerationJob>('POST', '/generate/jobs', {
    model_id,
    params,
    session_id,
    workflow_id,
    idempotency_key,
    ...(!save && { save }),
  });

const getGenerationJob = (jobId: string) =>
  call<GenerationJob>('GET', `/generate/jobs/${encodeURIComponent(jobId)}`);

/** The job came to its end without a result, and costs nothing. */
export class FailedJob extends ServiceError {}

/** Nobody waits for the job any longer, though it may still have a result. */
export class EndlessJob extends ServiceError {}

const isWorking = (job: GenerationJob) => job.state === 'queued' || job.state === 'running';

interface RunOptions {
  onProgress?: (state: string, seconds: number) => void;
  save?: boolean;
}

/** Follows a job to its end; lost connections on the way do not end it. Others may have `waited` for it before. */
async function finishGenerationJob(
  started: GenerationJob,
  onProgress?: RunOptions['onProgress'],
  waited = 0,
): Promise<GenerationResult> {
  let time = waited;
  let job = started;
  while (isWorking(job)) {
    if (time > LIMIT_MS)
      throw new EndlessJob(
        '시간이 너무 오래 걸립니다. 작업은 계속 진행되며 라이브러리에서 확인할 수 있어요.',
      );
    const begin = Date.now();
    await wait(time < 10_000 ? 1000 : 3000);
    try {
      job = await getGenerationJob(started.job_id);
    } catch (error) {
      // Whoever was signed out can come back, and then finds the page as it was.
      if (error instanceof ServiceError && [403, 404].includes(error.status ?? 0))
        // Without a status: the job was paid for, and nobody may offer to start it again.
        throw new ServiceError('작업 상태를 볼 수 없습니다 — 다시 로그인한 뒤 라이브러리에서 확인해주세요.');
    }
    time += Math.min(Date.now() - begin, LONGEST_ROUND_MS);
    onProgress?.(job.state, Math.round(time / 1000));
  }
  if (job.state !== 'done') throw new FailedJob(job.error || '생성에 실패했습니다.');
  return {
    model_id: job.model_id ?? '',
    credits: job.credits ?? 0,
    outputs: job.outputs ?? [],
    ...(job.generation_id !== undefined && { generation_id: job.generation_id }),
    ...(job.predict_time !== undefined && { predict_time: job.predict_time }),
  };
}

async function runGeneration(
  model_id: string,
  params: Record<string, unknown>,
  session_id = '',
  workflow_id = '',
  { onProgress, save = true }: RunOptions = {},
): Promise<GenerationResult> {
  const started = await startGenerationJob({ model_id, params, session_id, workflow_id, save });
  return { ...(await finishGenerationJob(started, onProgress)), model_id: started.model_id ?? model_id };
}

export const jobsApi = { startGenerationJob, getGenerationJob, finishGenerationJob, runGeneration };
