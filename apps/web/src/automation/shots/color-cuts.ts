/** Finds cuts by how much the colours of small pictures differ from one to the next. */
import { EPSILON, TOUCH_SECONDS } from '../clip-time.ts';
import { MIN_SCENE_SECONDS } from './shot-ranges.ts';

/** One number from 0 to 1 for each pixel. */
export interface FrameSignature {
  readonly time: number;
  readonly hue: Float32Array;
  readonly saturation: Float32Array;
  readonly value: Float32Array;
}

export function rgbToHsv({ r, g, b }: Record<'r' | 'g' | 'b', number>): Record<'h' | 's' | 'v', number> {
  const max = Math.max(r, g, b);
  const spread = max - Math.min(r, g, b);
  if (spread === 0) return { h: 0, s: 0, v: max / 255 };
  let sector = (r - g) / spread + 4;
  if (max === r) sector = (g - b) / spread;
  else if (max === g) sector = (b - r) / spread + 2;
  return { h: sector / 6 + (sector < 0 ? 1 : 0), s: spread / max, v: max / 255 };
}

export function toSignature(time: number, rgba: ArrayLike<number>): FrameSignature {
  const pixels = rgba.length / 4;
  const channel = () => new Float32Array(pixels);
  const signature = { time, hue: channel(), saturation: channel(), value: channel() };
  for (let pixel = 0; pixel < pixels; pixel++) {
    const at = (offset: number) => rgba[pixel * 4 + offset] as number;
    const { h, s, v } = rgbToHsv({ r: at(0), g: at(1), b: at(2) });
    signature.hue[pixel] = h;
    signature.saturation[pixel] = s;
    signature.value[pixel] = v;
  }
  return signature;
}

/** From 0 to 1. Hue counts only as far as both pixels have colour: that of grey is noise. */
function distanceOf(a: FrameSignature, b: FrameSignature): number {
  const pixels = Math.min(a.hue.length, b.hue.length);
  let sum = 0;
  for (let pixel = 0; pixel < pixels; pixel++) {
    const turn = Math.abs((a.hue[pixel] as number) - (b.hue[pixel] as number));
    const saturationA = a.saturation[pixel] as number;
    const saturationB = b.saturation[pixel] as number;
    sum += 2 * Math.min(turn, 1 - turn) * Math.min(saturationA, saturationB);
    sum += Math.abs(saturationA - saturationB);
    sum += Math.abs((a.value[pixel] as number) - (b.value[pixel] as number));
  }
  return pixels === 0 ? 0 : sum / (3 * pixels);
}

/** A large change is always a cut; a moderate one only where it stands out, which it doesn't in a pan. */
export function findSceneCuts(input: {
  frames: readonly FrameSignature[];
  threshold?: number;
  adaptiveRatio?: number;
  window?: number;
  hardCutThreshold?: number;
  minSceneSeconds?: number;
}): number[] {
  const { frames, threshold = 0.1, adaptiveRatio = 3, window = 2, hardCutThreshold = 0.3 } = input;
  const { minSceneSeconds = MIN_SCENE_SECONDS } = input;
  const changes = frames.slice(1).map((frame, index) => ({
    time: frame.time,
    distance: distanceOf(frames[index] as FrameSignature, frame),
  }));
  const meanAround = (index: number) => {
    const around = [
      ...changes.slice(Math.max(0, index - window), index),
      ...changes.slice(index + 1, index + 1 + window),
    ];
    return around.reduce((sum, { distance }) => sum + distance / around.length, 0);
  };
  const cuts: number[] = [];
  for (const [index, { time, distance }] of changes.entries()) {
    if (distance < threshold) continue;
    if (distance < hardCutThreshold && distance < adaptiveRatio * meanAround(index)) continue;
    if (time - (cuts.at(-1) ?? frames[0]?.time ?? 0) >= minSceneSeconds - EPSILON) cuts.push(time);
  }
  return cuts;
}

export interface TimedFrame {
  readonly signature: FrameSignature;
  /** The next frame begins here. */
  readonly end: number;
}

const SAMPLE_SECONDS = 0.2;
/** Some frames claim to have no length, and are shown until the next. */
const SHORTEST_FRAME_SECONDS = 0.008;

interface Sample extends FrameSignature {
  /** The frame that differs most from the one before it, of those since the last sample, begins here. */
  readonly changeTime: number;
}

/** Looks at every frame: a decoder takes much longer to go back for those around a cut. */
export async function readSamples(input: {
  durationSeconds: number;
  readFrame: (time: number) => Promise<TimedFrame | null>;
}): Promise<Sample[]> {
  const { durationSeconds, readFrame } = input;
  const samples: Sample[] = [];
  let last: FrameSignature | null = null;
  let change = { time: 0, distance: 0 };
  let index = 0;
  for (let time = 0; time < durationSeconds; ) {
    const frame = await readFrame(time);
    if (!frame) {
      time += SAMPLE_SECONDS;
      continue;
    }
    const { signature } = frame;
    const end = frame.end > time ? frame.end : time + SHORTEST_FRAME_SECONDS;
    const distance = last ? distanceOf(last, signature) : 0;
    if (distance > change.distance) change = { time: signature.time, distance };
    for (; index * SAMPLE_SECONDS < Math.min(end - TOUCH_SECONDS, durationSeconds); index++) {
      samples.push({ ...signature, time: index * SAMPLE_SECONDS, changeTime: change.time });
      change = { time: end, distance: 0 };
    }
    last = signature;
    time = end + TOUCH_SECONDS;
  }
  return samples;
}
