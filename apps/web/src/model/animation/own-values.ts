/**
 * A value that presets and fades alone animate is still the clip's own: their keys lead to it, and go along when it
 * changes. A key set by hand ends that: from then on the keys are all there is.
 */
import { isNearlyEqual } from '../../lib/numbers.ts';
import { VOLUME_DB_MIN } from '../elements/defaults.ts';
import type { TrackElement } from '../elements/types.ts';
import { getChannelsFromData } from './channels.ts';
import { isEntranceKey, isExitKey, isNamedKey } from './key-names.ts';
import { mapAnimations, mapKeys } from './keyframes.ts';
import { resolveAnimationTarget } from './targets.ts';
import type { ChannelData, ElementAnimations, KeyframeHandle, PropertyPath } from './types.ts';

type Animations = ElementAnimations | undefined;

/** What a number of the clip is without keys. */
export const getOwnValue = (element: TrackElement, path: PropertyPath): number =>
  Number(resolveAnimationTarget({ element, path })?.getBaseValue() ?? 0);

/** Whether presets and fades have written all keys of a value. */
export function hasOnlyNamedKeys(data: ChannelData | undefined): boolean {
  const keys: readonly { readonly id: string }[] = getChannelsFromData({ data })[0]?.keys ?? [];
  return (
    keys.length > 0 &&
    keys.every((key, ...at) => isNamedKey(key) || isEntranceKey(key, ...at) || isExitKey(key, ...at))
  );
}

/**
 * The keys that take the place of the clip's own values: they are what is shown and edited. In older projects some
 * presets are among them, which lead elsewhere than to the own value.
 */
export const getGoverningKeys = (element: TrackElement): Animations =>
  mapAnimations(element.animations, (data, path) => {
    if (!hasOnlyNamedKeys(data)) return data;
    const rightValue = getOwnValue(element, path);
    const leadsToOwn = getChannelsFromData({ data }).some(({ keys }) =>
      keys.some(({ value }) => isNearlyEqual({ leftValue: Number(value), rightValue })),
    );
    return leadsToOwn ? undefined : data;
  });

/** Where these are nothing: they change by a factor from there, and all other values by a distance. */
const NOTHING: Readonly<Record<PropertyPath, number>> = {
  opacity: 0,
  'transform.scaleX': 0,
  'transform.scaleY': 0,
  volume: VOLUME_DB_MIN,
};

/** Stands for nothing, from which no factor leads back; a power of two, so that all digits return. */
const NEXT_TO_NOTHING = 2 ** -20;

/** What a value becomes when it goes along with one that changes. */
export function goAlong(path: PropertyPath, value: number, from: number, to: number): number {
  const nothing = NOTHING[path];
  if (nothing === undefined) return value + to - from;
  const sizeOf = (own: number) => own - nothing || NEXT_TO_NOTHING;
  return nothing + ((value - nothing) / sizeOf(from)) * sizeOf(to);
}

/** The keys of a clip that an edit gave other values of its own. Keys that the same edit has changed stay. */
export const followOwnValues = (before: TrackElement, after: TrackElement): Animations =>
  mapAnimations(after.animations, (data, path) => {
    if (data !== before.animations?.[path] || !hasOnlyNamedKeys(data)) return data;
    const [from, to] = [getOwnValue(before, path), getOwnValue(after, path)];
    if (from === to) return data;
    const follow = (value: number) => goAlong(path, value, from, to);
    return mapKeys(data, (key) => {
      if (!('segmentToNext' in key)) return key;
      const bend = (handle: KeyframeHandle | undefined) =>
        handle && { ...handle, dv: follow(key.value + handle.dv) - follow(key.value) };
      const { value, leftHandle, rightHandle } = key;
      return { ...key, value: follow(value), leftHandle: bend(leftHandle), rightHandle: bend(rightHandle) };
    });
  });
