import type {
  ModelSource,
  TranscriptionResult,
  WorkerAnswer,
  WorkerMessage,
  WorkerRequest,
  WorkerResponse,
} from './messages.ts';
import {
  DEFAULT_TRANSCRIPTION_MODEL,
  getTranscriptionModel,
  hasWebGPU,
  TRANSCRIPTION_MODELS,
  type TranscriptionModel,
} from './models.ts';

export interface TranscriptionProgress {
  readonly status: 'loading-model' | 'transcribing';
  /** Percent. */
  readonly progress: number;
  readonly message: string;
  /** The one that is being loaded: after a failure on the graphics card, not the one that was asked for. */
  readonly model?: TranscriptionModel;
}

interface Request {
  /** Mono, at the models' sample rate. */
  readonly audioData: Float32Array;
  readonly language?: string;
  readonly modelId?: string;
  readonly onProgress?: (progress: TranscriptionProgress) => void;
}

const SURROUNDINGS = {
  hub: (import.meta.env.TAVO_PUBLIC_MODEL_HUB as string | undefined) || 'https://huggingface.co/',
  hasWebGPU,
  startWorker: () => new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' }),
};

/**
 * Recognises speech in one worker, one request after the other.
 *
 *     no worker ──request──▶ loading ──▶ ready ──request for another model──▶ loading
 *         ▲                     │          │
 *         └───── any failure ───┴──────────┘     a runtime that failed once fails for ever
 */
export class TranscriptionService {
  readonly #surroundings: typeof SURROUNDINGS;
  #worker: Worker | null = null;
  /** The model that the worker was asked for, once it is ready. */
  #currentModelId: string | null = null;
  #queue: Promise<unknown> = Promise.resolve();
  /** Of all requests made since the last cancel. */
  #stop = new AbortController();
  #lastId = 0;
  #failAwaited?: (error: Error) => void;

  constructor(surroundings: Partial<typeof SURROUNDINGS> = {}) {
    this.#surroundings = { ...SURROUNDINGS, ...surroundings };
  }

  transcribe(request: Request): Promise<TranscriptionResult> {
    const { signal } = this.#stop;
    return new Promise((resolve, reject) => {
      const onCancel = () => reject(signal.reason);
      signal.addEventListener('abort', onCancel);
      this.#queue = this.#queue
        .then(() => this.#run(request, signal))
        .then(resolve, reject)
        .finally(() => signal.removeEventListener('abort', onCancel));
    });
  }

  /** Fails all open requests at once. A model that is loading goes on for the next one. */
  cancel(): void {
    this.#stop.abort(new Error('Transcription cancelled'));
    this.#stop = new AbortController();
    this.#worker?.postMessage({ type: 'cancel', id: this.#lastId } satisfies WorkerMessage);
  }

  terminate(): void {
    this.#worker?.terminate();
    this.#worker = null;
    this.#currentModelId = null;
    this.#failAwaited?.(new Error('Worker not initialized'));
  }

  async #run(request: Request, signal: AbortSignal): Promise<TranscriptionResult> {
    const { audioData: audio, language = 'auto', modelId = DEFAULT_TRANSCRIPTION_MODEL } = request;
    const report: Request['onProgress'] = (progress) => signal.aborted || request.onProgress?.(progress);
    signal.throwIfAborted();
    await this.#ensureWorker(modelId, report);
    signal.throwIfAborted();
    const answer = await this.#ask({ type: 'transcribe', audio, language }, (progress) =>
      report({ status: 'transcribing', progress, message: 'Transcribing audio...' }),
    );
    if (answer.type !== 'transcribe-complete') throw signal.reason;
    const { text, segments, words } = answer;
    return { text, segments, language: answer.language, words };
  }

  async #ensureWorker(modelId: string, report: NonNullable<Request['onProgress']>): Promise<void> {
    if (this.#currentModelId === modelId) return;
    const wanted = TRANSCRIPTION_MODELS.find(({ id }) => id === modelId);
    if (!wanted) throw new Error(`Unknown model: ${modelId}`);
    const { hub, startWorker, hasWebGPU } = this.#surroundings;
    const load = async (model: TranscriptionModel, device: ModelSource['device']) => {
      this.terminate();
      this.#worker = startWorker();
      this.#worker.onerror = ({ message }) => {
        this.#failAwaited?.(new Error(message || 'Worker not initialized'));
        this.terminate();
      };
      const source = { hub, modelId: model.huggingFaceId, device, dtype: model.dtype ?? 'q4' } as const;
      await this.#ask({ type: 'init', ...source }, (progress) =>
        report({ status: 'loading-model', progress, message: `Loading ${model.name} model...`, model }),
      );
    };
    if (await hasWebGPU()) {
      const lighter = getTranscriptionModel({ id: DEFAULT_TRANSCRIPTION_MODEL });
      await load(wanted, 'webgpu').catch(() => load(lighter, 'wasm'));
    } else await load(wanted, 'wasm');
    this.#currentModelId = modelId;
  }

  /** The last answer to a request. */
  #ask(request: WorkerRequest, onProgress: (percent: number) => void): Promise<WorkerAnswer> {
    const id = ++this.#lastId;
    return new Promise((resolve, reject) => {
      if (!this.#worker) throw new Error('Worker not initialized');
      this.#failAwaited = reject;
      this.#worker.onmessage = ({ data }: MessageEvent<WorkerResponse>) => {
        if (data.id !== id) return;
        if ('progress' in data) return onProgress(data.progress);
        if (!('error' in data)) return resolve(data);
        reject(new Error(data.error));
        this.terminate();
      };
      this.#worker.postMessage({ ...request, id } satisfies WorkerMessage);
    });
  }
}

export const transcriptionService = new TranscriptionService();
