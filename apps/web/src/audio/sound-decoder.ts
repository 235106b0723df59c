import {
  ALL_FORMATS,
  type AudioSample,
  AudioSampleSink,
  BlobSource,
  Input,
  PCM_AUDIO_CODECS,
} from 'mediabunny';
import { decodePackets } from './packet-decoder.ts';

/** Decoded sound without a gap. The next piece may begin later than this one ends, or earlier. */
export interface SoundPiece {
  /** Counted from the source's time 0; decoders may start a little before it. */
  readonly firstFrame: number;
  readonly channels: readonly Float32Array<ArrayBuffer>[];
}

export interface SoundDecoder {
  readonly sampleRate: number;
  read(span: { from: number; to: number }): AsyncGenerator<SoundPiece, void>;
  close(): void;
}

/** Containers round their times, and recorders waver. Samples less than this out of place follow each other. */
const GAP_SECONDS = 0.015;
/** Long enough that few messages are sent. The first piece is as short as it comes: someone waits to hear it. */
const PIECE_SECONDS = 0.25;

/** Null when the file holds no sound. Fails when it can't be read, or not decoded on this machine. */
export async function openDecoder(file: Blob, firstTimestamp = 0): Promise<SoundDecoder | null> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
  try {
    const track = await input.getPrimaryAudioTrack();
    if (!track) {
      input.dispose();
      return null;
    }
    if (!(await track.canDecode())) throw new Error('Audio codec not supported for decoding');
    const codec = await track.getCodec();
    const isPlain = PCM_AUDIO_CODECS.some((plain) => plain === codec);
    const decode = (from: number, to: number) =>
      isPlain ? new AudioSampleSink(track).samples(from, to) : decodePackets(track, { from, to });
    const sampleRate = await findSampleRate(decode(0, Number.POSITIVE_INFINITY));
    return {
      sampleRate,
      read: ({ from, to }) =>
        readPieces(decode(firstTimestamp + from, firstTimestamp + to), sampleRate, firstTimestamp),
      close: () => input.dispose(),
    };
  } catch (error) {
    input.dispose();
    throw error;
  }
}

/** The decoder's: some kinds of AAC come out at twice the rate that their file names. */
async function findSampleRate(samples: AsyncIterable<AudioSample>): Promise<number> {
  for await (const sample of samples) {
    sample.close();
    return sample.sampleRate;
  }
  throw new Error('The sound track is empty');
}

async function* readPieces(
  samples: AsyncIterable<AudioSample>,
  sampleRate: number,
  firstTimestamp: number,
): AsyncGenerator<SoundPiece, void> {
  let gathered: SoundPiece[] = [];
  let isFirst = true;
  let next = Number.NaN;
  for await (const sample of samples) {
    const { timestamp, numberOfFrames } = sample;
    const channels = channelsOf(sample);
    sample.close(); // before anything is given: the reader may stop there
    const stated = Math.round((timestamp - firstTimestamp) * sampleRate);
    const follows = Math.abs(stated - next) <= GAP_SECONDS * sampleRate;
    const firstFrame = follows ? next : stated;
    next = firstFrame + numberOfFrames;
    const start = gathered[0]?.firstFrame ?? firstFrame;
    if (gathered.length > 0 && (!follows || isFirst || next - start > PIECE_SECONDS * sampleRate)) {
      yield join(gathered);
      gathered = [];
      isFirst = false;
    }
    gathered.push({ firstFrame, channels });
  }
  if (gathered.length > 0) yield join(gathered);
}

function channelsOf(sample: AudioSample): Float32Array<ArrayBuffer>[] {
  return Array.from({ length: sample.numberOfChannels }, (_, planeIndex) => {
    const plane = new Float32Array(sample.numberOfFrames);
    sample.copyTo(plane, { planeIndex, format: 'f32-planar' });
    return plane;
  });
}

function join(pieces: readonly SoundPiece[]): SoundPiece {
  const [first] = pieces;
  if (!first || pieces.length === 1) return first as SoundPiece;
  const length = pieces.reduce((sum, { channels }) => sum + (channels[0]?.length ?? 0), 0);
  const channels = first.channels.map((_, channel) => {
    const joined = new Float32Array(length);
    for (const piece of pieces) {
      const samples = piece.channels[channel];
      if (samples) joined.set(samples, piece.firstFrame - first.firstFrame);
    }
    return joined;
  });
  return { firstFrame: first.firstFrame, channels };
}
