/**
 * Keys that a preset or a fade writes. They are found again by their ids, so they never take over the id of a key
 * that was there before: that one would stay behind with their value, and the clip invisible or silent.
 */
import type { TrackElement } from '../elements/types.ts';
import { getElementParam } from '../params/element-params.ts';
import type { MediaTime } from '../time/types.ts';
import { getChannelsFromData } from './channels.ts';
import { isLoopKey, isNamedKey } from './key-names.ts';
import { mapAnimations, mapKeys, removeElementKeyframe, upsertPathKeyframe } from './keyframes.ts';
import { getGoverningKeys, getOwnValue, goAlong } from './own-values.ts';
import { getKeyframeAtTime, listKeyframeTimes } from './queries.ts';
import { resolveAnimationTarget } from './targets.ts';
import type { ChannelData, ElementAnimations, ElementKeyframe, PropertyPath } from './types.ts';
import { resolveNumberAtTime } from './values.ts';

type Animations = ElementAnimations | undefined;

export interface NamedKey {
  readonly keyframeId: `tavo-${string}`;
  readonly propertyPath: PropertyPath;
  readonly time: MediaTime;
  /** On a clip that has the default there; on others it goes along with theirs, unless it is fixed. */
  readonly value: number;
  readonly isFixed?: boolean;
}

interface Place {
  readonly time: MediaTime;
  /** Goes when the new key comes. */
  readonly replaced: ElementKeyframe | null;
}

/**
 * A key whose tick is taken goes one tick later, except at the clip's first and last tick, where it replaces the old
 * one. Null where it has no room.
 */
function findPlace({ animations, duration }: TrackElement, key: NamedKey): Place | null {
  const { propertyPath } = key;
  const oldKeyAt = (time: MediaTime) => getKeyframeAtTime({ animations, propertyPath, time });
  let { time } = key;
  while (time > 0 && time < duration && oldKeyAt(time)) time++;
  const replaced = oldKeyAt(time);
  if (!(replaced && isNamedKey(replaced) && isLoopKey({ id: key.keyframeId }))) return { time, replaced };
  // A loop leaves an entrance its start and an exit its end, and begins and ends between them.
  const times = listKeyframeTimes({ animations, propertyPath });
  const inner = time === 0 ? (times[1] ?? 0) + 1 : (times.at(-2) ?? 0) - 1;
  return inner < 0 || inner > duration ? null : { time: inner, replaced: null };
}

/** Writes linear keys; those of a value that the clip can't animate are left out. */
export function writeNamedKeys(input: { element: TrackElement; keys: readonly NamedKey[] }): Animations {
  const { element, keys } = input;
  const governing = getGoverningKeys(element);
  return keys.reduce((animations, key) => {
    const { propertyPath } = key;
    const target = resolveAnimationTarget({ element, path: propertyPath });
    const place = target && findPlace(element, key);
    if (!place) return animations;
    const { time, replaced } = place;
    const baseValue = getOwnValue(element, propertyPath);
    const own = resolveNumberAtTime({ animations: governing, propertyPath, localTime: time, baseValue });
    const standard = Number(getElementParam({ element, key: propertyPath })?.default);
    return upsertPathKeyframe({
      ...key,
      ...target,
      // Exactly: a clip that was sized by hand lies between the steps of its fields.
      coerceValue: ({ value }) => value,
      value: key.isFixed ? key.value : goAlong(propertyPath, key.value, standard, own),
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
  return mapAnimations(input.animations, (data) => {
    const left = mapKeys(data, (key) => (input.isNamed(key.id) ? [] : key));
    return left !== data && isRemnant(left) ? undefined : left;
  });
}
