import { followOwnValues } from '../animation/own-values.ts';
import { clampAnimationsToDuration } from '../animation/split.ts';
import type { ElementAnimations } from '../animation/types.ts';
import { maxMediaTime, roundMediaTime, ZERO_MEDIA_TIME } from '../time/media-time.ts';
import { reanchorTailFade } from '../timeline/edge-fades.ts';
import { isRetimableElement, isStillFrame } from './kinds.ts';
import { buildConstantRetime, getSourceSpanAtClipTime, getTimelineDurationForSourceSpan } from './retime.ts';
import type { ElementUpdates, RetimableElement, TrackElement } from './types.ts';

function getSourceLength(element: RetimableElement): number {
  const { sourceDuration, trimStart, duration, retime, trimEnd } = element;
  if (sourceDuration !== undefined && !isStillFrame(element)) return sourceDuration;
  return trimStart + getSourceSpanAtClipTime({ clipTime: duration, retime }) + trimEnd;
}

/** The clip goes on showing the same part of its source, in more or less time; its exit stays at its end. */
function changeSpeed(before: RetimableElement, after: RetimableElement): RetimableElement {
  const retime = after.retime && buildConstantRetime(after.retime);
  const sourceSpan = getSourceLength(before) - after.trimStart - after.trimEnd;
  const duration = roundMediaTime({ time: getTimelineDurationForSourceSpan({ sourceSpan, retime }) });
  const animations =
    after.animations &&
    reanchorTailFade({ animations: after.animations, oldDuration: before.duration, newDuration: duration });
  return { ...after, retime, duration, animations };
}

const withoutUndefined = <Fields extends object>(fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Fields;

/** The clip with other fields; what a preset or fade moves keeps to the clip's own values. */
export function layOver(element: TrackElement, fields: ElementUpdates): TrackElement {
  const changed = { ...element, ...fields } as TrackElement;
  return fields.params ? withAnimations(changed, followOwnValues(element, changed)) : changed;
}

/**
 * Lays new values over a clip and keeps it consistent: a new speed changes the duration, a new duration cuts the
 * keyframes, and no clip starts before 0. `params` holds only the values to change; a field given as undefined is
 * cleared.
 */
export function applyElementUpdate({
  element,
  patch,
}: {
  element: TrackElement;
  patch: ElementUpdates;
}): TrackElement {
  const params = { ...element.params, ...patch.params };
  const merged = layOver(element, { ...patch, params });
  const hasNewSpeed = 'retime' in patch && isRetimableElement(element) && isRetimableElement(merged);
  const updated = hasNewSpeed ? changeSpeed(element, merged) : merged;
  const { animations, duration, startTime } = updated;
  const hasNewDuration = hasNewSpeed || 'duration' in patch;
  return withoutUndefined({
    ...updated,
    startTime: maxMediaTime({ a: startTime, b: ZERO_MEDIA_TIME }),
    animations: hasNewDuration ? clampAnimationsToDuration({ animations, duration }) : animations,
  });
}

/** A clip without keys has no record of them. */
export const withAnimations = (
  element: TrackElement,
  animations: ElementAnimations | undefined,
): TrackElement =>
  animations === element.animations ? element : withoutUndefined({ ...element, animations });

export function withoutTransition(element: TrackElement): TrackElement {
  if (!('transitionOut' in element)) return element;
  const { transitionOut: _removed, ...rest } = element;
  return rest;
}
