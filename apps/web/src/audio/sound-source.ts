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

/** Null when the file holds no sound. Fails when it can't be read, or not decoded on this machine. */
export async function openSound(file: Blob): Promise<SoundSource | null> {
  const source = nextNumber();
  const sampleRate = await ask('open', { source, file });
  if (sampleRate === null) return null;
  return {
    sampleRate,
    read: (span) => readChunks(source, span),
    close: () => void ask('close', { source }),
  };
}

/** Sound that is decoded already. */
export function soundOfBuffer(buffer: AudioBuffer): SoundSource {
  const channels = Array.from({ length: buffer.numberOfChannels }, (_, index) =>
    buffer.getChannelData(index),
  );
  return {
    sampleRate: buffer.sampleRate,
    async *read() {
      yield { firstFrame: 0, channels, ...toStereo(channels) };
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
    void ask('stop', { reader });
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
