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

/** The frame with which the new shot begins: of those between two samples, the one that differs most from the last. */
export async function findFirstFrame(input: {
  /** The last sample of the old shot, and the first of the new one. */
  from: number;
  cut: number;
  readFrame: (time: number) => Promise<TimedFrame | null>;
}): Promise<number> {
  const { from, cut, readFrame } = input;
  let best = { time: cut, distance: 0 };
  for (let last = await readFrame(from); last && last.end <= cut + TOUCH_SECONDS; ) {
    const next = await readFrame(last.end + TOUCH_SECONDS);
    if (!next || next.signature.time <= last.signature.time) break;
    const distance = distanceOf(last.signature, next.signature);
    if (distance > best.distance) best = { time: next.signature.time, distance };
    last = next;
  }
  return best.time;
}
