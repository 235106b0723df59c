import type { VideoElement } from '../../model/elements/types.ts';
import type { CanvasSize } from '../../model/project/types.ts';
import { withClipFrames } from '../clip-frames.ts';
import type { ClipSource } from '../clip-job.ts';
import { mirrored, secondsOf } from '../clip-time.ts';
import { createShrinker } from '../shrinker.ts';
import { createFaceFinder, type Face } from './face-detector.ts';
import { CENTER, type FaceSample } from './focus.ts';
import type { FocusTrack } from './reframe.ts';

const SAMPLES_PER_SECOND = 5;
const SKETCH = { width: 64, height: 36 };
/** Movement draws the eye more than detail does. */
const MOTION_WEIGHT = 2;

/** Looks through a short for faces and, for where there are none, for detail and movement. */
export async function trackFocus(input: {
  element: VideoElement;
  source: ClipSource;
  /** From 0 to 1. It may throw to end the search. */
  onProgress: (progress: number) => void;
}): Promise<FocusTrack> {
  const { element, onProgress } = input;
  const count = Math.ceil(secondsOf(element) * SAMPLES_PER_SECOND);
  const findFaces = await createFaceFinder();
  const shrink = createShrinker(SKETCH);
  const seen: (FaceSample & { columns: number[] })[] = [];
  let size: CanvasSize | undefined;
  await withClipFrames({ ...input, tool: 'shorts' }, async (readFrame) => {
    let face: Face | undefined;
    let earlier: Uint8ClampedArray | undefined;
    for (let index = 0; index < count; index++) {
      onProgress(index / count);
      // A frame that is at hand comes at once, and would leave the page no moment to draw.
      await new Promise((resolve) => setTimeout(resolve));
      const time = index / SAMPLES_PER_SECOND;
      const frame = await readFrame({ time });
      if (!frame) continue;
      size = { width: frame.width, height: frame.height };
      const found = pickFace((await findFaces?.(frame)) ?? [], face);
      face = found ?? face;
      const { data: sketch } = await shrink(frame.picture);
      const columns = weighColumns(sketch, earlier ?? sketch);
      earlier = sketch;
      seen.push({ time: mirrored(element, time), ...CENTER, ...found, found: Boolean(found), columns });
    }
  });
  if (element.reversed) seen.reverse();
  const faceCoverage = seen.filter(({ found }) => found).length / Math.max(1, seen.length);
  return { source: size, samples: seen, faceCoverage, saliencyColumns: seen };
}

/** The largest; among faces of about one size, the one that was followed so far. */
function pickFace(faces: readonly Face[], followed: Face | undefined): Face | undefined {
  const weight = ({ x, size }: Face) => (followed && Math.abs(x - followed.x) < size ? 1.5 * size : size);
  return faces.toSorted((a, b) => weight(b) - weight(a))[0];
}

/** For each column, how much its pixels differ from their neighbours and from the sample before; by their green. */
function weighColumns(now: Uint8ClampedArray, earlier: Uint8ClampedArray): number[] {
  const { width, height } = SKETCH;
  const at = (pixels: Uint8ClampedArray, x: number, y: number) => pixels[4 * (y * width + x) + 1] as number;
  return Array.from({ length: width }, (_, x) => {
    let weight = 0;
    for (let y = 1; y < height; y++) {
      const pixel = at(now, x, y);
      weight += Math.abs(pixel - at(now, Math.max(0, x - 1), y)) + Math.abs(pixel - at(now, x, y - 1));
      weight += MOTION_WEIGHT * Math.abs(pixel - at(earlier, x, y));
    }
    return weight;
  });
}
