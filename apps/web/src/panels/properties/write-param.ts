/** Changed values of a clip, as its live preview takes them. */
import { upsertPathKeyframe } from '../../model/animation/keyframes.ts';
import { coerceParamValue, getParamChannelLayout } from '../../model/animation/param-channels.ts';
import type { ElementAnimations, PropertyPath } from '../../model/animation/types.ts';
import type { ElementUpdates, TrackElement } from '../../model/elements/types.ts';
import { readElementParamValue, writeElementParamValue } from '../../model/params/element-params.ts';
import type { ParamDefinition, ParamValue } from '../../model/params/types.ts';
import type { MediaTime } from '../../model/time/types.ts';

export const readParam = (element: TrackElement, param: ParamDefinition): ParamValue =>
  readElementParamValue({ element, param }) ?? param.default;

/** The fields that hold the clip's own values. */
export function updatesFor(
  element: TrackElement,
  values: readonly (readonly [ParamDefinition, ParamValue])[],
): ElementUpdates {
  const written = values.reduce(
    (result, [param, value]) => writeElementParamValue({ element: result, param, value }),
    element,
  );
  const isChanged = ([field, value]: [string, unknown]) => value !== element[field as keyof TrackElement];
  return Object.fromEntries(Object.entries(written).filter(isChanged));
}

/** The same animations with this value at this time. */
export const withKey = (
  animations: ElementAnimations | undefined,
  key: { param: ParamDefinition; propertyPath: PropertyPath; time: MediaTime; value: ParamValue },
): ElementAnimations | undefined =>
  upsertPathKeyframe({
    animations,
    ...key,
    channelLayout: getParamChannelLayout(key),
    coerceValue: ({ value }) => coerceParamValue({ param: key.param, value }),
  });
