/** The view of a path that the curve editor works on: scalar channels and the shape of their segments. */
import { clamp } from '../../lib/numbers.ts';
import { roundMediaTime } from '../time/media-time.ts';
import { getSegmentHandles, type Segment } from './bezier.ts';
import { getChannelEntriesFromData, isCompositeChannelData, isScalarChannel } from './channels.ts';
import type {
  ElementAnimations,
  KeyframeCurvePatch,
  KeyframeHandle,
  PropertyPath,
  ScalarChannel,
  ScalarKeyframe,
} from './types.ts';

export interface EditableScalarChannel {
  readonly propertyPath: PropertyPath;
  readonly componentKey: string;
  readonly channel: ScalarChannel;
}

export interface EditableScalarChannels {
  /** The four channels of a colour are shaped together. */
  readonly easingMode: 'shared' | 'independent';
  readonly channels: readonly EditableScalarChannel[];
}

export interface ScalarKeyframeContext extends EditableScalarChannel {
  readonly keyframe: ScalarKeyframe;
  readonly keyframeIndex: number;
  readonly previousKey: ScalarKeyframe | null;
  readonly nextKey: ScalarKeyframe | null;
}

interface PathQuery {
  readonly animations: ElementAnimations | undefined;
  readonly propertyPath: PropertyPath;
}

export function getEditableScalarChannels({
  animations,
  propertyPath,
}: PathQuery): EditableScalarChannels | null {
  const data = animations?.[propertyPath];
  if (!data) return null;
  const isColor =
    isCompositeChannelData(data) && ['r', 'g', 'b', 'a'].every((component) => component in data);
  const channels = getChannelEntriesFromData({ data }).flatMap(([componentKey, channel]) =>
    isScalarChannel(channel) ? [{ propertyPath, componentKey, channel }] : [],
  );
  return { easingMode: isColor ? 'shared' : 'independent', channels };
}

export function getScalarKeyframeContext(
  input: PathQuery & { componentKey: string; keyframeId: string },
): ScalarKeyframeContext | null {
  const found = getEditableScalarChannels(input)?.channels.find(
    (one) => one.componentKey === input.componentKey,
  );
  const keys = found?.channel.keys ?? [];
  const keyframeIndex = keys.findIndex(({ id }) => id === input.keyframeId);
  const keyframe = keys[keyframeIndex];
  if (!found || !keyframe) return null;
  return {
    ...found,
    keyframe,
    keyframeIndex,
    previousKey: keys[keyframeIndex - 1] ?? null,
    nextKey: keys[keyframeIndex + 1] ?? null,
  };
}

/** [x1, y1, x2, y2]: x runs with the segment's time, y with its change of value, both from 0 to 1. */
export type NormalizedCubicBezier = readonly [x1: number, y1: number, x2: number, y2: number];

export const LINEAR_CURVE: NormalizedCubicBezier = [0, 0, 1, 1];

const FLAT = 0.000001;

/** The time and value that 1 stands for; a flat segment needs a value from elsewhere to be shaped at all. */
function getSpans({ leftKey, rightKey, referenceSpanValue = 0 }: Segment & { referenceSpanValue?: number }) {
  const time = rightKey.time - leftKey.time;
  const change = rightKey.value - leftKey.value;
  const value = Math.abs(change) > FLAT ? change : referenceSpanValue;
  return time !== 0 && Math.abs(value) > FLAT ? { time, value } : null;
}

const share = (value: number) => clamp({ value, min: 0, max: 1 });

export function getNormalizedCubicBezierForScalarSegment(
  input: Segment & { referenceSpanValue?: number },
): NormalizedCubicBezier | null {
  const spans = getSpans(input);
  if (!spans) return null;
  const { outgoing, incoming } = getSegmentHandles(input);
  return [
    share(outgoing.dt / spans.time),
    outgoing.dv / spans.value,
    share(1 + incoming.dt / spans.time),
    1 + incoming.dv / spans.value,
  ];
}

export function getCurveHandlesForNormalizedCubicBezier(
  input: Segment & { cubicBezier: NormalizedCubicBezier; referenceSpanValue?: number },
): { rightHandle: KeyframeHandle; leftHandle: KeyframeHandle } | null {
  const spans = getSpans(input);
  if (!spans) return null;
  const [x1, y1, x2, y2] = input.cubicBezier;
  const handle = (x: number, y: number): KeyframeHandle => ({
    dt: roundMediaTime({ time: spans.time * x }),
    dv: spans.value * y,
  });
  return { rightHandle: handle(share(x1), y1), leftHandle: handle(share(x2) - 1, y2 - 1) };
}

/** The change of the nearest other segment that has one, earlier ones first; 1 when all are flat. */
export function getReferenceSpanValue({ channel: { keys }, keyframeIndex }: ScalarKeyframeContext): number {
  const changes = keys.slice(1).map(({ value }, index) => Math.abs(value - (keys[index]?.value ?? value)));
  const others = [...changes.slice(0, keyframeIndex).reverse(), ...changes.slice(keyframeIndex + 1)];
  return others.find((change) => change > FLAT) ?? 1;
}

export const isNearCurve = (a: NormalizedCubicBezier, b: NormalizedCubicBezier, within: number): boolean =>
  a.every((value, index) => Math.abs(value - (b[index] ?? value)) < within);

/** What gives the segment after a key this curve: a patch for each of its two keys, or none if it can't be shaped. */
export function buildGraphEditorCurvePatches(input: {
  context: ScalarKeyframeContext;
  cubicBezier: NormalizedCubicBezier;
  referenceSpanValue: number;
}): { propertyPath: PropertyPath; componentKey: string; keyframeId: string; patch: KeyframeCurvePatch }[] {
  const { propertyPath, componentKey, keyframe: leftKey, nextKey: rightKey } = input.context;
  if (!rightKey) return [];
  const isLinear = isNearCurve(input.cubicBezier, LINEAR_CURVE, FLAT);
  const handles = isLinear
    ? { rightHandle: null, leftHandle: null }
    : getCurveHandlesForNormalizedCubicBezier({ ...input, leftKey, rightKey });
  if (!handles) return [];
  const { rightHandle, leftHandle } = handles;
  const segmentToNext = isLinear ? 'linear' : 'bezier';
  return [
    { propertyPath, componentKey, keyframeId: leftKey.id, patch: { segmentToNext, rightHandle } },
    { propertyPath, componentKey, keyframeId: rightKey.id, patch: { leftHandle } },
  ];
}
