/** Finds cuts with the shot-boundary network TransNetV2, where its file has been put among the editor's. */
import { withBasePath } from '../../lib/base-path.ts';
import type { ReadFrame } from '../clip-frames.ts';
import { EPSILON } from '../clip-time.ts';
import { createShrinker } from '../shrinker.ts';
import { FRAME, type ShotAnswer, type ShotRequest, WINDOW_FRAMES } from './shot-model.ts';
import { MIN_SCENE_SECONDS } from './shot-ranges.ts';

const MODEL_TIMEOUT_MS = 15_000;
const THRESHOLD = 0.5;
/**
 * The model judges well only with frames on both sides:
 *
 *     window   [ context | step: judged | context ]
 */
const CONTEXT = 25;
const STEP = 50;
const FRAME_BYTES = FRAME.width * FRAME.height * 3;

/** The seconds at which new shots begin; null when the model can't be used. */
export async function detectTransNetCuts(input: {
  durationSeconds: number;
  readFrame: ReadFrame;
  sampleFps?: number;
}): Promise<number[] | null> {
  const { durationSeconds, readFrame, sampleFps = 30 } = input;
  if (durationSeconds === 0) return [];
  const count = Math.max(1, Math.ceil(durationSeconds * sampleFps - EPSILON));
  if (!(durationSeconds > 0 && sampleFps > 0 && Number.isSafeInteger(count))) return null;
  let worker: Worker | undefined;
  try {
    const signal = AbortSignal.timeout(MODEL_TIMEOUT_MS);
    const response = await fetch(withBasePath('/models/transnetv2.onnx'), { signal });
    const model = response.ok ? new Uint8Array(await response.arrayBuffer()) : undefined;
    if (!model?.length) return null;
    worker = new Worker(new URL('./shot-worker.ts', import.meta.url), { type: 'module' });
    await ask(worker, { model });
    const probabilities: number[] = [];
    for await (const frames of readWindows(count, (index) => readFrame({ time: index / sampleFps }))) {
      probabilities.push(...(await ask(worker, { frames })).subarray(CONTEXT, CONTEXT + STEP));
    }
    return pickCuts({ probabilities: probabilities.slice(0, count), sampleFps, durationSeconds });
  } catch (error) {
    console.warn('The shot model could not be used:', error);
    return null;
  } finally {
    worker?.terminate();
  }
}

const ask = (worker: Worker, request: ShotRequest) =>
  new Promise<Float32Array>((resolve, reject) => {
    worker.onerror = reject;
    worker.onmessage = ({ data }: MessageEvent<ShotAnswer>) =>
      'error' in data ? reject(new Error(data.error)) : resolve(data.probabilities);
    worker.postMessage(request);
  });

/** One window, moved on step by step: each frame is read once. The first and the last repeat beyond the ends. */
async function* readWindows(count: number, read: (index: number) => ReturnType<ReadFrame>) {
  const shrink = createShrinker(FRAME);
  const window = new Uint8Array(WINDOW_FRAMES * FRAME_BYTES);
  let pixels: ArrayLike<number> = [];
  for (let start = 0; start < count; start += STEP) {
    window.copyWithin(0, STEP * FRAME_BYTES);
    for (let place = start === 0 ? 0 : WINDOW_FRAMES - STEP; place < WINDOW_FRAMES; place++) {
      const index = start - CONTEXT + place;
      if (place === 0 || (index > 0 && index < count)) {
        const frame = await read(Math.max(0, index));
        if (!frame) throw new Error(`Frame ${index} could not be read`);
        pixels = (await shrink(frame.picture)).data.filter((_, byte) => byte % 4 !== 3);
      }
      window.set(pixels, place * FRAME_BYTES);
    }
    yield window;
  }
}

/** Frames above the threshold in a row are one transition; the new shot begins after its likeliest frame. */
export function pickCuts(input: {
  probabilities: readonly number[];
  sampleFps: number;
  durationSeconds: number;
}): number[] {
  const { probabilities, sampleFps, durationSeconds } = input;
  const cuts: number[] = [];
  let peak: { frame: number; probability: number } | null = null;
  for (const [frame, probability] of [...probabilities, 0].entries()) {
    if (probability > (peak?.probability ?? THRESHOLD)) peak = { frame, probability };
    if (probability > THRESHOLD || !peak) continue;
    const time = (peak.frame + 1) / sampleFps;
    const room = Math.min(time - (cuts.at(-1) ?? 0), durationSeconds - time);
    if (room >= MIN_SCENE_SECONDS - EPSILON) cuts.push(time);
    peak = null;
  }
  return cuts;
}
