/**
 * The keyframes of a clip that is trimmed. The user's own keep to the picture; an entrance stays at the start and an
 * exit at the end, and they lead to what the clip shows there.
 */
import { getChannelsFromData } from '../animation/channels.ts';
import { isEntranceKey, isExitKey } from '../animation/key-names.ts';
import { type Key, mapAnimationKeys, mapAnimations, mapKeys } from '../animation/keyframes.ts';
import { clampAnimationsToDuration, splitAnimationsAtTime } from '../animation/split.ts';
import type { ChannelData, ElementAnimations, PropertyPath } from '../animation/types.ts';
import type { TrackElement } from '../elements/types.ts';
import type { MediaTime } from '../time/types.ts';
import { reanchorTailFade } from './edge-fades.ts';

const keysOf = (data: ChannelData): readonly Key[] => getChannelsFromData({ data })[0]?.keys ?? [];

const isOwnKey = (key: Key | undefined, keys: readonly Key[]): boolean =>
  key !== undefined && ![isEntranceKey, isExitKey].some((isOf) => isOf(key, keys.indexOf(key), keys));

const halvesAt = (path: PropertyPath, data: ChannelData, splitTime: MediaTime) =>
  splitAnimationsAtTime({ animations: { [path]: data }, splitTime });

/** Of the user's own keys before the new start, one is left where the entrance will be over. */
function leadIn(path: PropertyPath, data: ChannelData, from: MediaTime): ChannelData | undefined {
  const keys = keysOf(data);
  const entrance = keys.filter(isEntranceKey);
  const last = entrance.at(-1);
  if (from <= 0 || !last?.time) return data;
  const over = from + last.time;
  const shown = keys.findLast(({ time }) => time <= over);
  const next = keys.find(({ time }) => time > over);
  if (!isOwnKey(shown, keys) && !isOwnKey(next, keys)) return data;
  return mapKeys(halvesAt(path, data, over).rightAnimations?.[path], (key, index) => {
    const left = { ...key, time: key.time + over };
    if (index > 0) return left;
    const led = [...entrance.slice(0, -1), { ...key, id: last.id, time: last.time }];
    return isOwnKey(shown, keys) ? [...led, left] : led;
  });
}

/** Of those after the new end, one is left where the exit will begin. */
function leadOut(path: PropertyPath, data: ChannelData, cutOff: MediaTime): ChannelData | undefined {
  const keys = keysOf(data);
  const [first, ...rest] = keys.filter(isExitKey);
  if (cutOff <= 0 || !first || rest.length === 0) return data;
  const begin = first.time - cutOff;
  const shown = keys.find(({ time }) => time >= begin);
  const previous = keys.findLast(({ time }) => time < begin);
  if (begin <= 0 || (!isOwnKey(shown, keys) && !isOwnKey(previous, keys))) return data;
  return mapKeys(halvesAt(path, data, begin).leftAnimations?.[path], (key, index, { length }) => {
    if (index < length - 1) return key;
    const led = [{ ...key, id: first.id, time: first.time }, ...rest];
    return isOwnKey(shown, keys) ? [key, ...led] : led;
  });
}

function trimStart(animations: ElementAnimations, delta: MediaTime): ElementAnimations | undefined {
  const fitted = mapAnimationKeys(animations, (key, index, keys) =>
    isExitKey(key, index, keys) && key.time < delta ? { ...key, time: delta } : key,
  );
  return mapAnimations(fitted, (data, path) => {
    if (delta > 0 && !keysOf(data).some(isEntranceKey))
      return halvesAt(path, data, delta).rightAnimations?.[path];
    return mapKeys(data, (key, index, keys) => {
      if (isEntranceKey(key, index, keys)) return key;
      return key.time < delta ? [] : { ...key, time: key.time - delta };
    });
  });
}

/** For a clip that now lasts from one to the other, also beyond its old ends. */
export function trimAnimations(
  { animations, duration }: Pick<TrackElement, 'animations' | 'duration'>,
  { from, to }: { from: MediaTime; to: MediaTime },
): ElementAnimations | undefined {
  const led = mapAnimations(animations, (data, path) => {
    const start = leadIn(path, data, from);
    return start && leadOut(path, start, duration - to);
  });
  const started = led && trimStart(led, from);
  const [oldDuration, newDuration] = [duration - from, to - from];
  const anchored = started && reanchorTailFade({ animations: started, oldDuration, newDuration });
  return clampAnimationsToDuration({ animations: anchored, duration: newDuration });
}
