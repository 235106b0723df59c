/** The keyframes of an element as the timeline lists them: a colour's four keys are one. */
import type { ParamValue } from '../params/types.ts';
import type { MediaTime } from '../time/types.ts';
import {
  getChannelEntriesFromData,
  getChannelValueAtTime,
  getScalarSegmentInterpolation,
  isAnimationStorageKey,
} from './channels.ts';
import { formatLinearRgba } from './colors.ts';
import { isAnimationPath } from './paths.ts';
import type {
  ChannelData,
  DiscreteKeyframe,
  ElementAnimations,
  ElementKeyframe,
  LeafChannel,
  PropertyPath,
  ScalarKeyframe,
} from './types.ts';

type Key = ScalarKeyframe | DiscreteKeyframe;

function getValue(data: ChannelData | undefined, time: MediaTime): ParamValue | null {
  const valueAt = (channel: LeafChannel | undefined): ParamValue | null => {
    const fallbackValue = channel?.keys[0]?.value;
    return fallbackValue === undefined ? null : getChannelValueAtTime({ channel, time, fallbackValue });
  };
  const channels = Object.fromEntries(getChannelEntriesFromData({ data }));
  if (channels.value) return valueAt(channels.value);
  const [r, g, b, a] = [channels.r, channels.g, channels.b, channels.a].map(valueAt);
  const isColor =
    typeof r === 'number' && typeof g === 'number' && typeof b === 'number' && typeof a === 'number';
  return isColor ? formatLinearRgba({ color: { r, g, b, a } }) : null;
}

function buildRow(
  propertyPath: PropertyPath,
  data: ChannelData | undefined,
  key: Key,
): ElementKeyframe | null {
  const value = getValue(data, key.time);
  if (value === null) return null;
  const interpolation =
    'segmentToNext' in key ? getScalarSegmentInterpolation({ segment: key.segmentToNext }) : 'hold';
  return { propertyPath, id: key.id, time: key.time, value, interpolation };
}

/** Keys of the first channel come first: they stand for those of the others. */
const getKeys = (data: ChannelData | undefined): Key[] =>
  getChannelEntriesFromData({ data }).flatMap(([, channel]): readonly Key[] => channel.keys);

export const getElementKeyframes = (input: { animations?: ElementAnimations }): ElementKeyframe[] =>
  Object.entries(input.animations ?? {})
    .filter(([path]) => isAnimationStorageKey({ key: path }) && isAnimationPath(path))
    .flatMap(([path, data]) => {
      const byTime = new Map<MediaTime, Key>();
      for (const key of getKeys(data)) if (!byTime.has(key.time)) byTime.set(key.time, key);
      const keys = [...byTime.values()].toSorted((a, b) => a.time - b.time);
      return keys.flatMap((key) => buildRow(path, data, key) ?? []);
    });

function findKeyframe(
  input: { animations: ElementAnimations | undefined; propertyPath: PropertyPath },
  isWanted: (key: Key) => boolean,
): ElementKeyframe | null {
  const data = input.animations?.[input.propertyPath];
  const key = getKeys(data).find(isWanted);
  return key ? buildRow(input.propertyPath, data, key) : null;
}

export const getKeyframeAtTime = (input: {
  animations: ElementAnimations | undefined;
  propertyPath: PropertyPath;
  time: MediaTime;
}): ElementKeyframe | null => findKeyframe(input, ({ time }) => time === input.time);

export const getKeyframeById = (input: {
  animations: ElementAnimations | undefined;
  propertyPath: PropertyPath;
  keyframeId: string;
}): ElementKeyframe | null => findKeyframe(input, ({ id }) => id === input.keyframeId);

/** When a value has keys, from the first to the last. */
export const listKeyframeTimes = (input: {
  animations: ElementAnimations | undefined;
  propertyPath: PropertyPath;
}): MediaTime[] => {
  const times = getKeys(input.animations?.[input.propertyPath]).map(({ time }) => time);
  return [...new Set(times)].sort((a, b) => a - b);
};

interface AmongTimes {
  readonly times: readonly MediaTime[];
  readonly localTime: MediaTime;
}

export const previousKeyframeTime = ({ times, localTime }: AmongTimes): MediaTime | null =>
  times.findLast((time) => time < localTime) ?? null;

export const nextKeyframeTime = ({ times, localTime }: AmongTimes): MediaTime | null =>
  times.find((time) => time > localTime) ?? null;
