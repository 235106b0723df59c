import { ALL_FORMATS, type AudioSample, AudioSampleSink, BlobSource, Input } from 'mediabunny';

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

/** Container times may be whole milliseconds. Chunks that stand closer than this follow each other without a gap. */
const GAP_SECONDS = 0.01;

/** Null when the file holds no sound. Fails when it can't be read, or not decoded on this machine. */
export async function openSound(file: Blob): Promise<SoundSource | null> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
  try {
    const track = await input.getPrimaryAudioTrack();
    if (!track) {
      input.dispose();
      return null;
    }
    if (!(await track.canDecode())) throw new Error('Audio codec not supported for decoding');
    const sampleRate = await track.getSampleRate();
    const sink = new AudioSampleSink(track);
    return {
      sampleRate,
      read: ({ from, to }) => readChunks(sink.samples(from, to), sampleRate),
      close: () => input.dispose(),
    };
  } catch (error) {
    input.dispose();
    throw error;
  }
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

async function* readChunks(
  samples: AsyncIterable<AudioSample>,
  sampleRate: number,
): AsyncGenerator<SoundChunk> {
  let next = Number.NaN;
  for await (const sample of samples) {
    const stated = Math.round(sample.timestamp * sampleRate);
    const firstFrame = Math.abs(stated - next) <= GAP_SECONDS * sampleRate ? next : stated;
    const channels = Array.from({ length: sample.numberOfChannels }, (_, planeIndex) => {
      const plane = new Float32Array(sample.numberOfFrames);
      sample.copyTo(plane, { planeIndex, format: 'f32-planar' });
      return plane;
    });
    sample.close();
    next = firstFrame + (channels[0]?.length ?? 0);
    yield { firstFrame, channels, ...toStereo(channels) };
  }
}

/** Two sides from any number of channels, as the platform's own audio graph mixes them for two loudspeakers. */
export function toStereo(channels: readonly Float32Array[]): { left: Float32Array; right: Float32Array } {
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
