import { isExitKey } from '../animation/key-names.ts';
import { type KeyChange, mapAnimationKeys } from '../animation/keyframes.ts';
import { getPresetKeys } from '../animation/preset-keys.ts';
import type { ElementAnimations } from '../animation/types.ts';
import { byStartThenId } from '../elements/order.ts';
import type { TrackElement } from '../elements/types.ts';
import { getElementEnd } from '../project/tracks.ts';
import type { MediaTime } from '../time/types.ts';

export type EdgeSide = 'head' | 'tail';

export const EDGE_PRESET_KIND = { head: 'in', tail: 'out' } as const;
export const EDGE_FADE_PRESET_ID = { head: 'fade-in', tail: 'fade-out' } as const;

export interface FreeEdge {
  readonly element: TrackElement;
  readonly side: EdgeSide;
  readonly time: MediaTime;
}

/** The heads and tails of a track's clips that no other clip touches. */
export function listFreeEdges({ elements }: { elements: readonly TrackElement[] }): FreeEdge[] {
  const starts = new Set(elements.map(({ startTime }) => startTime));
  const ends = new Set(elements.map(getElementEnd));
  return elements.toSorted(byStartThenId).flatMap((element): FreeEdge[] => {
    const end = getElementEnd(element);
    return [
      ...(ends.has(element.startTime) ? [] : [{ element, side: 'head' as const, time: element.startTime }]),
      ...(starts.has(end) ? [] : [{ element, side: 'tail' as const, time: end }]),
    ];
  });
}

/** How long the clip's entrance or exit lasts; null without one. */
export function edgeFadeSpan(input: {
  element: Pick<TrackElement, 'animations' | 'duration'>;
  side: EdgeSide;
}): MediaTime | null {
  const { element, side } = input;
  const keys = getPresetKeys({ animations: element.animations, kind: EDGE_PRESET_KIND[side] });
  const times = keys.map(({ time }) => time);
  if (times.length === 0) return null;
  return side === 'head' ? Math.max(...times) : element.duration - Math.min(...times);
}

/** Keeps exits of picture and sound at the end of a clip whose length changes; the same record without one. */
export function reanchorTailFade(input: {
  animations: ElementAnimations;
  oldDuration: MediaTime;
  newDuration: MediaTime;
}): ElementAnimations {
  const { animations, oldDuration, newDuration } = input;
  const shift = newDuration - oldDuration;
  if (shift === 0) return animations;
  const move: KeyChange = (key, index, keys) =>
    isExitKey(key, index, keys) ? { ...key, time: Math.max(0, key.time + shift) } : key;
  return mapAnimationKeys(animations, move) ?? animations;
}
