import {
  ALL_FORMATS,
  BlobSource,
  EncodedPacketSink,
  Input,
  type InputVideoTrack,
  VideoSampleSink,
} from 'mediabunny';
import { renderThumbnailDataUrl } from '../render/thumbnail.ts';
import { getFilmTrack } from '../storage/film-track.ts';
import { readFileTimes } from './file-times.ts';

export interface VideoFileInfo {
  /** Seconds. */
  readonly duration: number;
  readonly firstTimestamp?: number;
  /** As it is shown: upright, in square pixels. */
  readonly width: number;
  readonly height: number;
  /** Average over the first frames. */
  readonly fps: number;
  /** False for a recording that has frames only when something moved: its average says little about its pace. */
  readonly hasSteadyRate: boolean;
  readonly hasAudio: boolean;
  readonly codec: string | null;
  readonly canDecode: boolean;
  readonly thumbnailUrl: string | null;
}

export class NoVideoTrackError extends Error {}

/** Enough for a good average, without reading a whole film. */
const FRAMES_FOR_RATE = 100;
const THUMBNAIL_SECONDS = 1;

export async function readVideoFile({ file }: { file: Blob }): Promise<VideoFileInfo> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
  try {
    const track = await getFilmTrack(input);
    if (!track) throw new NoVideoTrackError('No video track found in the file');
    const sound = await input.getPrimaryAudioTrack();
    const times = await readFileTimes(sound ? [track, sound] : [track]);
    const canDecode = await track.canDecode();
    return {
      ...times,
      width: await track.getDisplayWidth(),
      height: await track.getDisplayHeight(),
      ...(await readRate(track)),
      hasAudio: sound !== null,
      codec: await track.getCodec(),
      canDecode,
      thumbnailUrl: canDecode ? await drawThumbnail(track, times) : null,
    };
  } finally {
    input.dispose();
  }
}

/** Where frames were lost, the gaps say nothing about the film's pace. */
async function readRate(track: InputVideoTrack): Promise<Pick<VideoFileInfo, 'fps' | 'hasSteadyRate'>> {
  const times: number[] = [];
  for await (const { timestamp } of new EncodedPacketSink(track).packets(undefined, undefined, {
    metadataOnly: true,
  })) {
    if (times.push(timestamp) === FRAMES_FOR_RATE) break;
  }
  times.sort((a, b) => a - b);
  const gaps = times.slice(1).map((time, index) => time - (times[index] as number));
  const middle = gaps.sort((a, b) => a - b)[gaps.length >> 1] ?? Number.NaN;
  const rateOf = (some: readonly number[]) => some.length / some.reduce((sum, gap) => sum + gap, 0);
  return {
    fps: rateOf(gaps.filter((gap) => gap < 1.5 * middle)),
    hasSteadyRate: Math.abs(middle * rateOf(gaps) - 1) < 0.15,
  };
}

async function drawThumbnail(track: InputVideoTrack, { firstTimestamp = 0 }): Promise<string | null> {
  const time = Math.max(firstTimestamp + THUMBNAIL_SECONDS, await track.getFirstTimestamp());
  // One damaged frame is no reason to refuse the film.
  const sample = await new VideoSampleSink(track).getSample(time).catch(() => null);
  if (!sample) return null;
  try {
    return renderThumbnailDataUrl({
      width: sample.displayWidth,
      height: sample.displayHeight,
      draw: ({ context, width, height }) => sample.draw(context, 0, 0, width, height),
    });
  } finally {
    sample.close();
  }
}
