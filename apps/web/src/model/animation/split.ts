/**
 * Cutting keyframes together with their clip: both halves go on showing what the whole one showed. Within a preset or
 * fade the key at the cut takes the place of the one beyond it, name included, and so is removed with the others.
 */
import { isNearlyEqual } from '../../lib/numbers.ts';
import { between, type Point } from '../../lib/points.ts';
import { generateUUID } from '../../lib/uuid.ts';
import type { TrackElement } from '../elements/types.ts';
import type { ParamValue } from '../params/types.ts';
import { roundMediaTime } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';
import { getSegmentHandles, solveBezierProgressForTime } from './bezier.ts';
import {
  getChannelEntriesFromData,
  getChannelsFromData,
  getChannelValueAtTime,
  isScalarChannel,
  normalizeDiscreteChannel,
  normalizeScalarChannel,
} from './channels.ts';
import { isEntranceKey, isExitKey, isNamedKey } from './key-names.ts';
import { type KeyChange, mapAnimationKeys, pruneAnimations, withComponentChannel } from './keyframes.ts';
import { resolveAnimationTarget } from './targets.ts';
import type {
  ChannelData,
  DiscreteChannel,
  ElementAnimations,
  KeyframeHandle,
  LeafChannel,
  PropertyPath,
  ScalarChannel,
  ScalarKeyframe,
} from './types.ts';

interface Cut {
  readonly time: MediaTime;
  /** Ids of the keys at the cut, shared by the channels of a path; without them the halves keep only old keys. */
  readonly boundaryIds: { readonly left: string; readonly right: string } | null;
  /** What the clip shows without keys; undefined where that isn't known. */
  readonly getBaseValue: () => ParamValue | null | undefined;
}

interface Halves<Data> {
  readonly left: Data;
  readonly right: Data;
}

const earlier = <Key extends { readonly time: MediaTime }>(key: Key, time: MediaTime): Key => ({
  ...key,
  time: key.time - time,
});

const handleFrom = (key: Point, end: Point): KeyframeHandle => ({
  dt: roundMediaTime({ time: end.x - key.x }),
  dv: end.y - key.y,
});

/** De Casteljau's construction: the handles that make two curves run on the path of the one they replace. */
function divideCurve(leftKey: ScalarKeyframe, rightKey: ScalarKeyframe, time: MediaTime) {
  const share = solveBezierProgressForTime({ time, leftKey, rightKey });
  const { outgoing, incoming } = getSegmentHandles({ leftKey, rightKey });
  const start = { x: leftKey.time, y: leftKey.value };
  const end = { x: rightKey.time, y: rightKey.value };
  const startHandle = { x: start.x + outgoing.dt, y: start.y + outgoing.dv };
  const endHandle = { x: end.x + incoming.dt, y: end.y + incoming.dv };
  const middle = between(startHandle, endHandle, share);
  const first = between(start, startHandle, share);
  const last = between(endHandle, end, share);
  const before = between(first, middle, share);
  const after = between(middle, last, share);
  const cut = between(before, after, share);
  return {
    start: handleFrom(start, first),
    intoCut: handleFrom(cut, before),
    outOfCut: handleFrom(cut, after),
    end: handleFrom(end, last),
  };
}

function splitScalarChannel(channel: ScalarChannel, cut: Cut): Halves<ScalarChannel> {
  const { time, boundaryIds, getBaseValue } = cut;
  const { keys } = normalizeScalarChannel({ channel });
  const left = keys.filter((key) => key.time <= time);
  const right = keys.filter((key) => key.time >= time);
  const leftKey = left.at(-1);
  const rightKey = right[0];
  // Without it the half shows the same, and nothing is left there of a fade that it has no part of.
  const isIdle = (key: ScalarKeyframe, neighbour: ScalarKeyframe | undefined) =>
    boundaryIds &&
    key.time === time &&
    isNamedKey(key) &&
    !(key.leftHandle || key.rightHandle) &&
    (neighbour
      ? key.value === neighbour.value
      : isNearlyEqual({ leftValue: key.value, rightValue: Number(getBaseValue() ?? Number.NaN) }));
  const halves = (leftKeys: ScalarKeyframe[], rightKeys: ScalarKeyframe[]): Halves<ScalarChannel> => ({
    left: normalizeScalarChannel({
      channel: { ...channel, keys: leftKeys.filter((key, index) => !isIdle(key, leftKeys[index - 1])) },
    }),
    right: normalizeScalarChannel({
      channel: {
        ...channel,
        keys: rightKeys
          .filter((key, index) => !isIdle(key, rightKeys[index + 1]))
          .map((key) => earlier(key, time)),
      },
    }),
  });
  if (!boundaryIds || leftKey?.time === time) return halves(left, right);

  const value = getChannelValueAtTime({ channel, time, fallbackValue: 0 });
  const boundary = { time, value, tangentMode: 'flat', segmentToNext: 'linear' } as const;
  const isPreset = [leftKey, rightKey].every((key) => !key || isNamedKey(key));
  const leftBoundary = { ...boundary, id: (isPreset && rightKey?.id) || boundaryIds.left };
  const rightBoundary = { ...boundary, id: (isPreset && leftKey?.id) || boundaryIds.right };
  // Beyond the keys their nearest value holds: the half without keys would fall back to the base value.
  if (!leftKey) return halves([leftBoundary], right);
  if (!rightKey) return halves(left, [rightBoundary]);

  const { segmentToNext, tangentMode } = leftKey;
  if (segmentToNext !== 'bezier') {
    return halves([...left, leftBoundary], [{ ...rightBoundary, segmentToNext }, ...right]);
  }
  const curve = divideCurve(leftKey, rightKey, time);
  const shape = { segmentToNext, tangentMode };
  return halves(
    [
      ...left.slice(0, -1),
      { ...leftKey, rightHandle: curve.start },
      { ...leftBoundary, ...shape, leftHandle: curve.intoCut },
    ],
    [
      { ...rightBoundary, ...shape, rightHandle: curve.outOfCut },
      { ...rightKey, leftHandle: curve.end },
      ...right.slice(1),
    ],
  );
}

function splitDiscreteChannel(channel: DiscreteChannel, { time, boundaryIds }: Cut): Halves<DiscreteChannel> {
  const { keys } = normalizeDiscreteChannel({ channel });
  const left = keys.filter((key) => key.time <= time);
  const right = keys.filter((key) => key.time >= time);
  const shown = left.at(-1);
  // Before its first key a discrete value is the base value, and so it stays in both halves.
  if (boundaryIds && shown && shown.time < time) {
    left.push({ id: boundaryIds.left, time, value: shown.value });
    right.unshift({ id: boundaryIds.right, time, value: shown.value });
  }
  return { left: { keys: left }, right: { keys: right.map((key) => earlier(key, time)) } };
}

const splitChannel = (channel: LeafChannel, cut: Cut): Halves<LeafChannel> =>
  isScalarChannel(channel) ? splitScalarChannel(channel, cut) : splitDiscreteChannel(channel, cut);

export function splitAnimationsAtTime(input: {
  animations: ElementAnimations | undefined;
  /** The clip that is cut, if its own values shall take over where a preset has no part. */
  element?: TrackElement;
  /** Counts from the element's start. */
  splitTime: MediaTime;
  /** Whether both halves get a key at the cut. */
  shouldIncludeSplitBoundary?: boolean;
}): { leftAnimations: ElementAnimations | undefined; rightAnimations: ElementAnimations | undefined } {
  const { animations = {}, element, splitTime: time, shouldIncludeSplitBoundary = true } = input;
  const split = Object.entries(animations).map(
    ([path, data]): Halves<[PropertyPath, ChannelData | undefined]> => {
      const cut: Cut = {
        time,
        boundaryIds: shouldIncludeSplitBoundary ? { left: generateUUID(), right: generateUUID() } : null,
        getBaseValue: () => element && resolveAnimationTarget({ element, path })?.getBaseValue(),
      };
      const halves = getChannelEntriesFromData({ data }).reduce<Halves<ChannelData | undefined>>(
        (result, [component, channel]) => {
          const { left, right } = splitChannel(channel, cut);
          return {
            left: withComponentChannel(result.left, component, left),
            right: withComponentChannel(result.right, component, right),
          };
        },
        { left: undefined, right: undefined },
      );
      return { left: [path, halves.left], right: [path, halves.right] };
    },
  );
  return {
    leftAnimations: pruneAnimations(split.map(({ left }) => left)),
    rightAnimations: pruneAnimations(split.map(({ right }) => right)),
  };
}

/** Entrances and exits become shorter where they no longer fit; together, each takes half of the clip. */
const fitFades =
  (duration: MediaTime): KeyChange =>
  (key, index, keys) => {
    const moveTo = (time: MediaTime) => (time === key.time ? key : { ...key, time });
    const middle = Math.floor(duration / 2);
    if (key.time >= duration && isEntranceKey(key, index, keys)) {
      return moveTo(keys.some(isExitKey) ? middle : duration);
    }
    return key.time <= 0 && isExitKey(key, index, keys) ? moveTo(keys.some(isEntranceKey) ? middle : 0) : key;
  };

/** The animations of a clip that now ends at the duration; the same record when all its keys lie within. */
export function clampAnimationsToDuration(input: {
  animations: ElementAnimations | undefined;
  duration: MediaTime;
}): ElementAnimations | undefined {
  const { duration } = input;
  if (!input.animations || duration <= 0) return undefined;
  const animations = mapAnimationKeys(input.animations, fitFades(duration)) ?? {};
  const isCut = Object.values(animations)
    .flatMap((data) => getChannelsFromData({ data }))
    .some(({ keys }) => keys.some(({ time }) => time > duration));
  return isCut ? splitAnimationsAtTime({ animations, splitTime: duration }).leftAnimations : animations;
}
