/** Fills a tall canvas with a wide film, and keeps in it what matters. */
import { clamp } from '../../lib/numbers.ts';
import { upsertPathKeyframe } from '../../model/animation/keyframes.ts';
import { resolveAnimationTarget } from '../../model/animation/targets.ts';
import type { VideoElement } from '../../model/elements/types.ts';
import type { CanvasSize } from '../../model/project/types.ts';
import { mediaTimeFromSeconds } from '../../model/time/media-time.ts';
import {
  bestCropCenter,
  CENTER,
  type FaceSample,
  type FocusPath,
  planHoldSegments,
  smoothFocusPath,
} from './focus.ts';

export type FocusMode = 'auto' | 'face' | 'center';
export type ReframeKind = 'faces' | 'subject' | 'center' | 'none';

/** What was seen in a short, at its own seconds. */
export interface FocusTrack {
  /** The size of the picture; none when no frame could be read. */
  readonly source?: CanvasSize;
  readonly samples: readonly FaceSample[];
  readonly faceCoverage: number;
  /** How much each strip of the picture draws the eye, from left to right; one entry for each sample. */
  readonly saliencyColumns: readonly { time: number; columns: readonly number[] }[];
}

interface ReframePlan {
  readonly scale: number;
  readonly keyframes: readonly { time: number; positionX: number; positionY: number }[];
}

interface Sizes {
  readonly source: CanvasSize;
  readonly canvas: CanvasSize;
}

/** Fewer faces than this are passers-by. */
const ENOUGH_FACES = 0.1;

/** The picture's width once it is as high as the canvas. */
const filledWidth = ({ source, canvas }: Sizes) => (source.width * canvas.height) / source.height;

export const visibleWidthFraction = (sizes: Sizes): number =>
  Math.min(1, sizes.canvas.width / filledWidth(sizes));

/** A clip at scale 1 just fits the canvas; positions count in its pixels from its middle. */
export function planVerticalReframe({ path, ...sizes }: Sizes & { path: FocusPath }): ReframePlan {
  const width = filledWidth(sizes);
  // Whole pixels, and rather less: no edge of the picture may show.
  const reach = Math.floor(Math.max(0, width - sizes.canvas.width) / 2);
  return {
    scale: 1 / visibleWidthFraction(sizes),
    keyframes: path.points.map(({ time, x }) => ({
      time,
      positionX: clamp({ value: Math.round((CENTER.x - x) * width), min: -reach, max: reach }) || 0,
      positionY: 0,
    })),
  };
}

export function reframeShort(input: {
  element: VideoElement;
  track: FocusTrack;
  canvas: CanvasSize;
  focus: FocusMode;
}): { element: VideoElement; reframe: ReframeKind } {
  const { element, track, canvas, focus } = input;
  const { source, samples, faceCoverage: coverage, saliencyColumns } = track;
  if (!source) return { element, reframe: 'none' };
  const cropFraction = visibleWidthFraction({ source, canvas });
  const usesFaces = focus === 'face' ? coverage > 0 : focus === 'auto' && coverage >= ENOUGH_FACES;
  const faces = usesFaces ? smoothFocusPath({ samples, stationaryStd: 0 }).points : [];
  const wanted = (focus === 'center' ? [] : samples).map(({ time, found }, index) => {
    const columns = saliencyColumns[index]?.columns ?? [];
    return (found && faces[index]) || { time, ...CENTER, x: bestCropCenter({ columns, cropFraction }) };
  });
  const points = planHoldSegments({ samples: wanted });
  const path = { mode: points.length > 1 ? 'tracking' : 'stationary', points, coverage } as const;
  const followed = wanted.length > 0 ? 'subject' : 'center';
  return {
    element: withPlan(element, planVerticalReframe({ source, canvas, path })),
    reframe: usesFaces ? 'faces' : followed,
  };
}

/** The framing jumps from one hold to the next, as a cut would. */
function withPlan(element: VideoElement, { scale, keyframes }: ReframePlan): VideoElement {
  const params = { ...element.params, 'transform.scaleX': scale, 'transform.scaleY': scale };
  let { animations } = element;
  for (const axis of ['positionX', 'positionY'] as const) {
    const propertyPath = `transform.${axis}`;
    Object.assign(params, { [propertyPath]: keyframes[0]?.[axis] ?? 0 });
    const target = keyframes.length > 1 && resolveAnimationTarget({ element, path: propertyPath });
    if (!target) continue;
    for (const { time: seconds, [axis]: value } of keyframes) {
      const key = { time: mediaTimeFromSeconds({ seconds }), value, interpolation: 'hold' } as const;
      animations = upsertPathKeyframe({ ...target, ...key, animations, propertyPath });
    }
  }
  return { ...element, params, ...(animations && { animations }) };
}
