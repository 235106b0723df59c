/** Keyframes are selected like files, except that one diamond may stand for several of them. */
import type { KeyframeRef } from './types.ts';

export interface KeyframeSelection {
  readonly keyframes: readonly KeyframeRef[];
  /** Where a range begins. */
  readonly anchorKeyframe: KeyframeRef | null;
}

/** A key's own id is not enough: presets give every clip the same ones. */
export const getSelectedKeyframeId = ({
  trackId,
  elementId,
  propertyPath,
  keyframeId,
}: KeyframeRef): string => `${trackId}:${elementId}:${propertyPath}:${keyframeId}`;

const isSameKeyframe = (a: KeyframeRef, b: KeyframeRef) =>
  a.keyframeId === b.keyframeId &&
  a.propertyPath === b.propertyPath &&
  a.elementId === b.elementId &&
  a.trackId === b.trackId;

export const isAmong =
  (keyframes: readonly KeyframeRef[]) =>
  (keyframe: KeyframeRef): boolean =>
    keyframes.some((one) => isSameKeyframe(one, keyframe));

/** Each once; without an anchor, the last one is it. */
export function selectKeyframes(list: readonly KeyframeRef[], anchor?: KeyframeRef): KeyframeSelection {
  const keyframes = [...new Map(list.map((one) => [getSelectedKeyframeId(one), one])).values()];
  return { keyframes, anchorKeyframe: anchor ?? keyframes.at(-1) ?? null };
}

export function toggleKeyframeSelection(input: {
  selection: KeyframeSelection;
  keyframes: readonly KeyframeRef[];
  isMultiKey: boolean;
}): KeyframeSelection {
  const { selection, keyframes, isMultiKey } = input;
  if (!isMultiKey) return selectKeyframes(keyframes, keyframes[0]);
  const toggled = keyframes.every(isAmong(selection.keyframes))
    ? selection.keyframes.filter((one) => !isAmong(keyframes)(one))
    : [...selection.keyframes, ...keyframes];
  return selectKeyframes(toggled, keyframes[0]);
}

/** All from the anchor to the targets; only the targets when the anchor lies on another clip. */
export function selectKeyframeRange(input: {
  selection: KeyframeSelection;
  orderedKeyframes: readonly KeyframeRef[];
  targetKeyframes: readonly KeyframeRef[];
  isAdditive: boolean;
}): KeyframeSelection {
  const { selection, orderedKeyframes: ordered, targetKeyframes: targets, isAdditive } = input;
  const anchor = selection.anchorKeyframe ?? selection.keyframes.at(-1) ?? targets[0];
  if (!anchor) return selection;
  const isEnd = isAmong([anchor, ...targets]);
  const range = isAmong(ordered)(anchor)
    ? ordered.slice(ordered.findIndex(isEnd), ordered.findLastIndex(isEnd) + 1)
    : targets;
  return selectKeyframes(isAdditive ? [...selection.keyframes, ...range] : range, anchor);
}
