import { resolveLut } from '../../../storage/lut-library.ts';
import { getStage } from '../steps.ts';
import type { BandJob } from './band-job.ts';
import type { BandRequest } from './band-worker.ts';

/** A worker's memory never shrinks, so one that is not needed ends. */
const IDLE_MS = 5 * 60_000;

/** A worker as the page sees it. It starts when it is needed, and answers in the order in which it was asked. */
export class BandThread {
  #worker: Worker | null = null;
  readonly #waiting: { resolve(buffer: ArrayBuffer): void; reject(error: Error): void }[] = [];
  readonly #sentLuts = new Set<string>();
  #idleTimer = 0;

  /** Takes the job's buffer, and gives it back filled. */
  run(job: BandJob): Promise<ArrayBuffer> {
    window.clearTimeout(this.#idleTimer);
    const refs = job.steps.flatMap(({ stage, data }) => getStage(stage).lutRefs?.(data) ?? []);
    const newLuts = refs
      .filter((ref) => !this.#sentLuts.has(ref))
      .map((ref) => [ref, resolveLut(ref)] as const);
    this.#worker ??= this.#start();
    this.#worker.postMessage({ job, newLuts } satisfies BandRequest, [job.buffer]);
    for (const ref of refs) this.#sentLuts.add(ref);
    return new Promise((resolve, reject) => this.#waiting.push({ resolve, reject }));
  }

  #start(): Worker {
    const worker = new Worker(new URL('./band-worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
      this.#waiting.shift()?.resolve(data);
      if (this.#waiting.length === 0) this.#idleTimer = window.setTimeout(() => this.#stop(), IDLE_MS);
    };
    worker.onerror = (event) => {
      event.preventDefault();
      this.#stop();
      const error = new Error('색과 효과를 계산하지 못했어요', { cause: event.message });
      for (const { reject } of this.#waiting.splice(0)) reject(error);
    };
    return worker;
  }

  #stop(): void {
    this.#worker?.terminate();
    this.#worker = null;
    this.#sentLuts.clear();
  }
}
