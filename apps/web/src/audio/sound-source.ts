import { decodeWhole } from './decode-whole.ts';
import type { SoundAnswer, SoundRequests } from './sound-worker.ts';

/** A piece of decoded sound. A mono source has one array for both sides. */
export interface SoundChunk {
  /** Counted from the source's time 0; decoders may start a little before it. */
  readonly firstFrame: number;
  /** As they are in the source, before they were mixed for two sides. */
  readonly channels: readonly Float32Array[];
  readonly left: Float32Array;
  readonly right: Float32Array;
}

export interface SoundSource {
  readonly sampleRate: number;
  /** The chunks that touch a span of the source, in order; times in seconds. */
  read(span: { from: number; to: number }): AsyncIterable<SoundChunk>;
  close(): void;
}

/** Of sound that is decoded already: the page works on one chunk without a break. */
const CHUNK_SECONDS = 0.25;

class WorkerFailure extends Error {}

/**
 * Null when the file holds no sound. Fails when it can't be read, or not decoded on this machine. The source's times
 * count from the asset's `firstTimestamp`.
 */
export async function openSound(file: Blob, firstTimestamp?: number): Promise<SoundSource | null> {
  const source = nextNumber();
  try {
    const sampleRate = await ask('open', { source, file, firstTimestamp });
    if (sampleRate === null) return null;
    return { sampleRate, read: (span) => readChunks(source, span), close: () => tell('close', { source }) };
  } catch (error) {
    const buffer = error instanceof WorkerFailure ? null : await decodeWhole(file);
    if (!buffer) throw error;
    return soundOfBuffer(buffer);
  }
}

/** Sound that is decoded already. */
export function soundOfBuffer(buffer: AudioBuffer): SoundSource {
  const channels = Array.from({ length: buffer.numberOfChannels }, (_, index) =>
    buffer.getChannelData(index),
  );
  const { sampleRate, length } = buffer;
  const size = Math.ceil(CHUNK_SECONDS * sampleRate);
  return {
    sampleRate,
    async *read({ from, to }) {
      const end = Math.min(length, to * sampleRate);
      for (let frame = Math.max(0, Math.floor(from * sampleRate)); frame < end; frame += size) {
        const parts = channels.map((channel) => channel.subarray(frame, frame + size));
        yield { firstFrame: frame, channels: parts, ...toStereo(parts) };
      }
    },
    close() {},
  };
}

async function* readChunks(source: number, span: { from: number; to: number }): AsyncGenerator<SoundChunk> {
  const reader = nextNumber();
  await ask('read', { source, reader, ...span });
  try {
    for (let piece = await ask('next', { reader }); piece; piece = await ask('next', { reader })) {
      yield { ...piece, ...toStereo(piece.channels) };
    }
  } finally {
    tell('stop', { reader });
  }
}

let worker: Worker | null = null;
let lastNumber = 0;
const nextNumber = () => ++lastNumber;
const waiting = new Map<number, PromiseWithResolvers<unknown>>();

function startWorker(): Worker {
  const started = new Worker(new URL('./sound-worker.ts', import.meta.url), { type: 'module' });
  started.onmessage = ({ data }: MessageEvent<SoundAnswer>) => {
    const request = waiting.get(data.id);
    waiting.delete(data.id);
    if ('error' in data) request?.reject(new Error(data.error));
    else request?.resolve(data.answer);
  };
  // It could not be loaded, or has crashed. The next request starts another.
  started.onerror = () => {
    started.terminate();
    worker = null;
    for (const request of waiting.values()) request.reject(new WorkerFailure('The sound worker failed'));
    waiting.clear();
  };
  return started;
}

function ask<Name extends keyof SoundRequests>(
  name: Name,
  input: SoundRequests[Name]['input'],
): Promise<SoundRequests[Name]['answer']> {
  worker ??= startWorker();
  const id = nextNumber();
  const request = Promise.withResolvers<SoundRequests[Name]['answer']>();
  waiting.set(id, request as PromiseWithResolvers<unknown>);
  worker.postMessage({ id, name, input });
  return request.promise;
}

/** For tidying up, which a worker that has failed needs no more. */
const tell: (...request: Parameters<typeof ask<'stop' | 'close'>>) => void = (name, input) => {
  if (worker) ask(name, input).catch(() => {});
};

/** Two sides from any number of channels, as the platform's own audio graph mixes them for two loudspeakers. */
function toStereo(channels: readonly Float32Array[]): { left: Float32Array; right: Float32Array } {
  const [left = new Float32Array(), right = left, centre, fourth, leftBehind, rightBehind] = channels;
  if (channels.length === 4 && centre && fourth) {
    return { left: sum(0.5, left, centre), right: sum(0.5, right, fourth) };
  }
  if (centre && leftBehind && rightBehind) {
    return {
      left: sum(1, left, sum(Math.SQRT1_2, centre, leftBehind)),
      right: sum(1, right, sum(Math.SQRT1_2, centre, rightBehind)),
    };
  }
  return { left, right };
}

const sum = (gain: number, a: Float32Array, b: Float32Array) =>
  a.map((sample, index) => gain * (sample + (b[index] ?? 0)));
