/**
 * Keys that a preset or a fade writes. They are found again by their ids, so they never take over the id of a key
 * that was there before: that one would stay behind with their value, and the clip invisible or silent.
 */
import { isNearlyEqual } from '../../lib/numbers.ts';
import type { TrackElement } from '../elements/types.ts';
import type { MediaTime } from '../time/types.ts';
import { getChannelsFromData } from './channels.ts';
import { isEntranceKey, isExitKey, isNamedKey, isSilence } from './key-names.ts';
import {
  type KeyChange,
  mapKeys,
  pruneAnimations,
  removeElementKeyframe,
  upsertPathKeyframe,
} from './keyframes.ts';
import { getKeyframeAtTime } from './queries.ts';
import { resolveAnimationTarget } from './targets.ts';
import type { ChannelData, ElementAnimations, PropertyPath } from './types.ts';

type Animations = ElementAnimations | undefined;

export interface NamedKey {
  readonly keyframeId: `tavo-${string}`;
  readonly propertyPath: PropertyPath;
  readonly time: MediaTime;
  readonly value: number;
}

/**
 * Writes linear keys; those of a value that the clip can't animate are left out. A key whose tick is taken goes one
 * tick later, except at the clip's first and last tick, where it replaces the old one.
 */
export function writeNamedKeys(input: { element: TrackElement; keys: readonly NamedKey[] }): Animations {
  const { element, keys } = input;
  return keys.reduce((animations, key) => {
    const { propertyPath } = key;
    const target = resolveAnimationTarget({ element, path: propertyPath });
    if (!target) return animations;
    const oldKeyAt = (time: MediaTime) =>
      getKeyframeAtTime({ animations: element.animations, propertyPath, time });
    let { time } = key;
    while (time > 0 && time < element.duration && oldKeyAt(time)) time++;
    const replaced = oldKeyAt(time);
    return upsertPathKeyframe({
      ...key,
      ...target,
      time,
      interpolation: 'linear',
      animations: replaced
        ? removeElementKeyframe({ animations, propertyPath, keyframeId: replaced.id })
        : animations,
    });
  }, element.animations);
}

/** What is left of a fade whose other key was replaced: alone, it would hold its value over the whole clip. */
function isRemnant(data: ChannelData | undefined): boolean {
  const keys = getChannelsFromData({ data })[0]?.keys ?? [];
  return keys.length === 1 && keys.every(isNamedKey);
}

/** The same record when it has no such key. */
export function removeNamedKeys(input: {
  animations: Animations;
  isNamed: (id: string) => boolean;
}): Animations {
  const { animations, isNamed } = input;
  const entries = Object.entries(animations ?? {}).map(([path, data]) => {
    const left = mapKeys(data, (key) => (isNamed(key.id) ? [] : key));
    return [path, left !== data && isRemnant(left) ? undefined : left] as const;
  });
  return entries.every(([path, data]) => data === animations?.[path]) ? animations : pruneAnimations(entries);
}

/** Whether presets and fades alone animate a value: their keys go along when the clip's own value changes. */
export function followsOwnValue(data: ChannelData | undefined): boolean {
  const keys: readonly { readonly id: string }[] = getChannelsFromData({ data })[0]?.keys ?? [];
  return (
    keys.length > 0 &&
    keys.every((key, ...at) => isNamedKey(key) || isEntranceKey(key, ...at) || isExitKey(key, ...at))
  );
}

/** What a number of the clip is without keys. */
export const getOwnValue = (element: TrackElement, path: PropertyPath): number =>
  Number(resolveAnimationTarget({ element, path })?.getBaseValue() ?? 0);

/**
 * The keys that edits of single values set and move. Where presets and fades alone lead to the clip's own value, an
 * edit changes that one; older projects have some that lead elsewhere.
 */
export function withoutFollowing(element: TrackElement): Animations {
  const isEdited = ([path, data]: [PropertyPath, ChannelData]) => {
    if (!followsOwnValue(data)) return true;
    const rightValue = getOwnValue(element, path);
    return !getChannelsFromData({ data }).some(({ keys }) =>
      keys.some(({ value }) => isNearlyEqual({ leftValue: Number(value), rightValue })),
    );
  };
  return pruneAnimations(Object.entries(element.animations ?? {}).filter(isEdited));
}

/** Presets change these by a factor, and all other values by a distance. */
export const isFactorPath = (path: PropertyPath): boolean =>
  path === 'opacity' || path.startsWith('transform.scale');

/** Stands for 0, from which no factor leads back. */
const NEXT_TO_NOTHING = 1e-6;

/** What a value becomes when it goes along with one that changes. */
export const goAlong = (path: PropertyPath, value: number, from: number, to: number): number =>
  isFactorPath(path) ? (value * (to || NEXT_TO_NOTHING)) / (from || NEXT_TO_NOTHING) : value + to - from;

/** The keys of a clip that an edit gave other values of its own: those that follow them go along. */
export function followOwnValues(before: TrackElement, after: TrackElement): Animations {
  const { animations } = after;
  if (!animations || before.params === after.params) return animations;
  const entries = Object.entries(animations).map(([path, data]) => {
    if (data !== before.animations?.[path] || !followsOwnValue(data)) return [path, data] as const;
    const [from, to] = [getOwnValue(before, path), getOwnValue(after, path)];
    const follow: KeyChange = (key) =>
      'segmentToNext' in key && !isSilence(key) ? { ...key, value: goAlong(path, key.value, from, to) } : key;
    return [path, from === to ? data : mapKeys(data, follow)] as const;
  });
  return pruneAnimations(entries);
}
