/** The stored keys of one value, and what they give at a time. */
import { clamp } from '../../lib/numbers.ts';
import type { ParamValue } from '../params/types.ts';
import { mediaTime } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';
import { getBezierValueAtTime } from './bezier.ts';
import type {
  ChannelData,
  CompositeChannel,
  DiscreteChannel,
  Extrapolation,
  KeyframeHandle,
  KeyframeInterpolation,
  KeyframeSegment,
  LeafChannel,
  ScalarChannel,
  ScalarKeyframe,
} from './types.ts';

/**
 * The list itself is checked, not just the name, so a composite may have a component called
 * "keys".
 */
const hasKeyList = (value: object) => 'keys' in value && Array.isArray(value.keys);

export const isLeafChannelData = (value: unknown): value is LeafChannel =>
  typeof value === 'object' && value !== null && hasKeyList(value);

/**
 * Accepts any object without a key list, even an empty one. Its components are not looked at here;
 * `getChannelEntriesFromData` drops those that are no leaves.
 */
export const isCompositeChannelData = (value: unknown): value is CompositeChannel =>
  typeof value === 'object' && value !== null && !hasKeyList(value);

/** The channels of a path by component; a leaf counts as the component "value". */
export function getChannelEntriesFromData({ data }: { data: unknown }): [string, LeafChannel][] {
  if (isLeafChannelData(data)) return [['value', data]];
  if (!isCompositeChannelData(data)) return [];
  return Object.entries(data).filter(([, channel]) => isLeafChannelData(channel));
}

export const getChannelsFromData = (input: { data: unknown }): LeafChannel[] =>
  getChannelEntriesFromData(input).map(([, channel]) => channel);

/** An older form of the record kept its channels under these two keys; they are no property paths. */
export const isAnimationStorageKey = ({ key }: { key: string }): boolean =>
  key !== 'bindings' && key !== 'channels';

/**
 * One component with a key is enough. Missing data has no channels and so no keys.
 */
export const hasKeys = (data: ChannelData | undefined): boolean =>
  getChannelsFromData({ data }).some(({ keys }) => keys.length > 0);

/**
 * Channels carry no mark of their kind, so it is read from their shape. A list without keys or
 * extrapolation counts as discrete, and a number asked of it is the fallback.
 */
export const isScalarChannel = (channel: LeafChannel): channel is ScalarChannel =>
  'extrapolation' in channel || channel.keys.some((key) => 'segmentToNext' in key);

const byTime = (a: { time: MediaTime }, b: { time: MediaTime }) => a.time - b.time;

/** A handle stays within its segment: time would run backwards on the curve otherwise. */
const limitHandle = (handle: KeyframeHandle | undefined, min: number, max: number) =>
  handle && { dt: mediaTime({ ticks: clamp({ value: handle.dt, min, max }) }), dv: handle.dv };

/**
 * Drops the handles at the outer ends, where there is no segment to shape, and fills in missing
 * modes. With keys at 0 and 100, a right handle reaching 150 ticks is cut to 100, and a left
 * handle pointing forwards is set to 0. The limit is at least one tick, even for keys at the same
 * time.
 */
function normalizeKey(
  key: ScalarKeyframe,
  previous: ScalarKeyframe | undefined,
  next: ScalarKeyframe | undefined,
): ScalarKeyframe {
  const { leftHandle, rightHandle, ...rest } = key;
  const left = previous && limitHandle(leftHandle, -Math.max(1, key.time - previous.time), 0);
  const right = next && limitHandle(rightHandle, 0, Math.max(1, next.time - key.time));
  return {
    ...rest,
    tangentMode: key.tangentMode ?? 'flat',
    segmentToNext: key.segmentToNext ?? 'linear',
    ...(left && { leftHandle: left }),
    ...(right && { rightHandle: right }),
  };
}

/** In order of time, with handles that fit their segments. */
export function normalizeScalarChannel({ channel }: { channel: ScalarChannel }): ScalarChannel {
  // Sorting makes a copy, so the stored channel stays as it was. Keys at the same time keep their
  // stored order.
  const keys = channel.keys.toSorted(byTime);
  return { ...channel, keys: keys.map((key, index) => normalizeKey(key, keys[index - 1], keys[index + 1])) };
}

export const normalizeDiscreteChannel = ({ channel }: { channel: DiscreteChannel }): DiscreteChannel => ({
  ...channel,
  keys: channel.keys.toSorted(byTime),
});

export const normalizeChannel = ({ channel }: { channel: LeafChannel }): LeafChannel =>
  isScalarChannel(channel) ? normalizeScalarChannel({ channel }) : normalizeDiscreteChannel({ channel });

/** "linear" keeps to the straight line through the two keys at the edge. */
function extrapolate(
  mode: Extrapolation | undefined,
  edge: ScalarKeyframe,
  neighbour: ScalarKeyframe | undefined,
  time: number,
): number {
  // Negative at the last key, whose neighbour lies before it, so one formula serves both ends.
  // From 10 at 0 to 30 at 100, time -50 gives 10 - 0.5 × 20 = 0, and time 150 gives 30 + (50 /
  // -100) × (10 - 30) = 40.
  const span = (neighbour?.time ?? edge.time) - edge.time;
  // A lone key, or two at the same time, give no line to follow and would divide by zero.
  if ((mode ?? 'hold') === 'hold' || !neighbour || span === 0) return edge.value;
  return edge.value + ((time - edge.time) / span) * (neighbour.value - edge.value);
}

/**
 * The left key decides how its segment moves. The time must lie strictly between the two keys,
 * which `getScalarValue` sees to; the division relies on it.
 */
function getSegmentValue(leftKey: ScalarKeyframe, rightKey: ScalarKeyframe, time: number): number {
  if (leftKey.segmentToNext === 'step') return leftKey.value;
  if (leftKey.segmentToNext !== 'linear') return getBezierValueAtTime({ time, leftKey, rightKey });
  const progress = (time - leftKey.time) / (rightKey.time - leftKey.time);
  return leftKey.value + (rightKey.value - leftKey.value) * progress;
}

/** A value is asked for once a frame, in sound once a sample, and channels never change in place. */
const normalized = new WeakMap<ScalarChannel, ScalarChannel>();

/**
 * The channel object is the key, so an edit has to make a new channel: one changed in place would
 * go on giving its old values.
 */
function getNormalized(channel: ScalarChannel): ScalarChannel {
  const known = normalized.get(channel) ?? normalizeScalarChannel({ channel });
  normalized.set(channel, known);
  return known;
}

function getScalarValue(channel: ScalarChannel, time: number, fallback: number): number {
  const { keys, extrapolation } = getNormalized(channel);
  const first = keys[0];
  const last = keys.at(-1);
  if (!first || !last) return fallback;
  // Takes the first key's own time as well, so the search below finds an index of at least 1 and
  // there is a key to its left.
  if (time <= first.time) return extrapolate(extrapolation?.before, first, keys[1], time);
  if (time >= last.time) return extrapolate(extrapolation?.after, last, keys.at(-2), time);
  // With keys at 0, 100 and 200, time 150 finds index 2 and takes the keys at 100 and 200. Time
  // 100 finds index 1 and gives that key's value directly, so a step ends exactly on its next key.
  const next = keys.findIndex((key) => key.time >= time);
  const [leftKey = first, rightKey = last] = keys.slice(next - 1, next + 1);
  return rightKey.time === time ? rightKey.value : getSegmentValue(leftKey, rightKey, time);
}

/**
 * The last key at or before the time counts. Before the first key the fallback holds, whereas a
 * scalar channel holds its first key's value there.
 */
const getDiscreteValue = (channel: DiscreteChannel, time: number, fallback: string | boolean) =>
  normalizeDiscreteChannel({ channel }).keys.findLast((key) => key.time <= time)?.value ?? fallback;

/** The type of a parameter whose present value is known. */
export type ValueLike<Value extends ParamValue> = Value extends number
  ? number
  : Value extends string
    ? string
    : boolean;

/** Numbers live on scalar channels, texts and switches on discrete ones; anything else is the fallback. */
export function getChannelValueAtTime<Value extends ParamValue>(input: {
  channel: LeafChannel | undefined;
  time: number;
  fallbackValue: Value;
}): ValueLike<Value>;
/**
 * Callers see only the signature above, which widens the fallback's type: a fallback of 5 promises
 * a number, not 5.
 */
export function getChannelValueAtTime(input: {
  channel: LeafChannel | undefined;
  time: number;
  fallbackValue: ParamValue;
}): ParamValue {
  const { channel, time, fallbackValue } = input;
  if (!channel) return fallbackValue;
  if (isScalarChannel(channel)) {
    // The fallback tells which kind is wanted, so a text or switch never receives a number from a
    // scalar channel.
    return typeof fallbackValue === 'number' ? getScalarValue(channel, time, fallbackValue) : fallbackValue;
  }
  return typeof fallbackValue === 'number' ? fallbackValue : getDiscreteValue(channel, time, fallbackValue);
}

/**
 * The stored word "step" is "hold" to the outside; `getSegmentForInterpolation` is the way back,
 * and the two must change together.
 */
export function getScalarSegmentInterpolation({
  segment,
}: {
  segment: KeyframeSegment;
}): KeyframeInterpolation {
  if (segment === 'step') return 'hold';
  return segment === 'bezier' ? 'bezier' : 'linear';
}

export function getSegmentForInterpolation(interpolation: KeyframeInterpolation): KeyframeSegment {
  if (interpolation === 'hold') return 'step';
  return interpolation === 'bezier' ? 'bezier' : 'linear';
}
