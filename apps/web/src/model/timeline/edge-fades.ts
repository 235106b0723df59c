/** Entrances and exits at the ends of clips that touch no other clip. */

import { getChannelsFromData } from '../animation/channels.ts';
import { isEntranceKey, isExitKey } from '../animation/key-names.ts';
import { type KeyChange, mapAnimationKeys, mapKeys, pruneAnimations } from '../animation/keyframes.ts';
import { getPresetKeys } from '../animation/preset-keys.ts';
import { clampAnimationsToDuration, splitAnimationsAtTime } from '../animation/split.ts';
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

/**
 * The keyframes of a clip whose start moves by `delta`. They keep to the picture, as when the start is cut off; only
 * an entrance moves along, and an exit that no longer fits becomes shorter.
 */
function trimAnimationsStart(input: {
  animations: ElementAnimations;
  delta: MediaTime;
}): ElementAnimations | undefined {
  const { delta } = input;
  const fitted = mapAnimationKeys(input.animations, (key, index, keys) =>
    isExitKey(key, index, keys) && key.time < delta ? { ...key, time: delta } : key,
  );
  const cut = splitAnimationsAtTime({ animations: fitted, splitTime: Math.max(0, delta) }).rightAnimations;
  const trimmed = Object.entries(fitted ?? {}).map(([path, data]) => {
    const hasEntrance = getChannelsFromData({ data }).some(({ keys }) => keys.some(isEntranceKey));
    if (delta > 0 && !hasEntrance) return [path, cut?.[path]] as const;
    const moved = mapKeys(data, (key, index, keys) => {
      if (isEntranceKey(key, index, keys)) return key;
      return key.time < delta ? [] : { ...key, time: key.time - delta };
    });
    return [path, moved] as const;
  });
  return pruneAnimations(trimmed);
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

/** The keyframes of a clip that now lasts from one to the other, also beyond its old ends. */
export function trimAnimations(
  { animations, duration }: Pick<TrackElement, 'animations' | 'duration'>,
  { from, to }: { from: MediaTime; to: MediaTime },
): ElementAnimations | undefined {
  const [oldDuration, newDuration] = [duration - from, to - from];
  const started = animations && trimAnimationsStart({ animations, delta: from });
  const anchored = started && reanchorTailFade({ animations: started, oldDuration, newDuration });
  return clampAnimationsToDuration({ animations: anchored, duration: newDuration });
}
