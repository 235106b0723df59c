/** What an animated value is at a time; where nothing is animated, the value it is given. */
import type { ElementTransform } from '../elements/transform.ts';
import type { TrackElement } from '../elements/types.ts';
import { getElementParams } from '../params/element-params.ts';
import type { ElementParams, ParamDefinition, ParamValue } from '../params/types.ts';
import { clampMediaTime, ZERO_MEDIA_TIME } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';
import {
  getChannelValueAtTime,
  hasKeys,
  isCompositeChannelData,
  isLeafChannelData,
  type ValueLike,
} from './channels.ts';
import { formatLinearRgba, parseColorToLinearRgba } from './colors.ts';
import { buildEffectParamPath, buildGraphicParamPath, isAnimationPath } from './paths.ts';
import type { CompositeChannel, ElementAnimations, PropertyPath } from './types.ts';

type Animations = ElementAnimations | undefined;

/** Counts from the element's start and stays within it. */
export const getElementLocalTime = (input: {
  timelineTime: MediaTime;
  elementStartTime: MediaTime;
  elementDuration: MediaTime;
}): MediaTime =>
  clampMediaTime({
    time: input.timelineTime - input.elementStartTime,
    min: ZERO_MEDIA_TIME,
    max: input.elementDuration,
  });

export const hasKeyframesForPath = (input: { animations: Animations; propertyPath: PropertyPath }): boolean =>
  hasKeys(input.animations?.[input.propertyPath]);

function getColorAtTime({ r, g, b, a }: CompositeChannel, time: number, fallback: string): string {
  const base = r && g && b && a ? parseColorToLinearRgba({ color: fallback }) : null;
  if (!base) return fallback;
  return formatLinearRgba({
    color: {
      r: getChannelValueAtTime({ channel: r, time, fallbackValue: base.r }),
      g: getChannelValueAtTime({ channel: g, time, fallbackValue: base.g }),
      b: getChannelValueAtTime({ channel: b, time, fallbackValue: base.b }),
      a: getChannelValueAtTime({ channel: a, time, fallbackValue: base.a }),
    },
  });
}

export function resolveAnimationPathValueAtTime<Value extends ParamValue>(input: {
  animations: Animations;
  propertyPath: PropertyPath;
  localTime: number;
  fallbackValue: Value;
}): ValueLike<Value>;
export function resolveAnimationPathValueAtTime(input: {
  animations: Animations;
  propertyPath: PropertyPath;
  localTime: number;
  fallbackValue: ParamValue;
}): ParamValue {
  const { animations, propertyPath, localTime: time, fallbackValue } = input;
  const data = animations?.[propertyPath];
  if (isLeafChannelData(data)) return getChannelValueAtTime({ channel: data, time, fallbackValue });
  return isCompositeChannelData(data) && typeof fallbackValue === 'string'
    ? getColorAtTime(data, time, fallbackValue)
    : fallbackValue;
}

interface At {
  readonly animations: Animations;
  readonly localTime: number;
}

export const resolveNumberAtTime = (input: At & { baseValue: number; propertyPath: PropertyPath }): number =>
  resolveAnimationPathValueAtTime({
    ...input,
    localTime: Math.max(0, input.localTime),
    fallbackValue: input.baseValue,
  });

export const resolveColorAtTime = (input: At & { baseColor: string; propertyPath: PropertyPath }): string =>
  resolveAnimationPathValueAtTime({
    ...input,
    localTime: Math.max(0, input.localTime),
    fallbackValue: input.baseColor,
  });

export const resolveOpacityAtTime = ({ baseOpacity, ...at }: At & { baseOpacity: number }): number =>
  resolveNumberAtTime({ ...at, baseValue: baseOpacity, propertyPath: 'opacity' });

export function resolveTransformAtTime({
  baseTransform,
  ...at
}: At & { baseTransform: ElementTransform }): ElementTransform {
  if (!at.animations) return baseTransform;
  const { position, scaleX, scaleY, rotate } = baseTransform;
  const resolve = (propertyPath: PropertyPath, baseValue: number) =>
    resolveNumberAtTime({ ...at, propertyPath, baseValue });
  return {
    ...baseTransform,
    position: {
      x: resolve('transform.positionX', position.x),
      y: resolve('transform.positionY', position.y),
    },
    scaleX: resolve('transform.scaleX', scaleX),
    scaleY: resolve('transform.scaleY', scaleY),
    rotate: resolve('transform.rotate', rotate),
  };
}

/** The values under their own keys, each at the time when its path is animated. */
function resolveParamsAtTime(
  { animations, localTime }: At,
  params: ElementParams,
  paths: readonly { key: string; propertyPath: PropertyPath; fallbackValue: ParamValue }[],
): ElementParams {
  const animated = paths.filter(({ propertyPath }) => animations?.[propertyPath]);
  if (animated.length === 0) return params;
  const at = { animations, localTime: Math.max(0, localTime) };
  const values = animated.map(({ key, ...path }) => [
    key,
    resolveAnimationPathValueAtTime({ ...at, ...path }),
  ]);
  return { ...params, ...Object.fromEntries(values) };
}

/** The values that a clip of any kind has; those of its graphic and its effects are apart. */
export const resolveElementParamsAtTime = ({
  element,
  localTime,
}: {
  element: TrackElement;
  localTime: number;
}): ElementParams =>
  resolveParamsAtTime(
    { animations: element.animations, localTime },
    element.params,
    getElementParams({ element })
      .filter(({ key }) => isAnimationPath(key))
      .map(({ key, ...param }) => ({
        key,
        propertyPath: key,
        fallbackValue: element.params[key] ?? param.default,
      })),
  );

export const resolveGraphicParamsAtTime = (
  input: At & { params: ElementParams; definitions: readonly ParamDefinition[] },
): ElementParams =>
  resolveParamsAtTime(
    input,
    input.params,
    input.definitions.map((definition) => ({
      key: definition.key,
      propertyPath: buildGraphicParamPath({ paramKey: definition.key }),
      fallbackValue: input.params[definition.key] ?? definition.default,
    })),
  );

export const resolveEffectParamsAtTime = (
  input: At & { effectId: string; params: ElementParams },
): ElementParams =>
  resolveParamsAtTime(
    input,
    input.params,
    Object.entries(input.params).map(([key, fallbackValue]) => ({
      key,
      propertyPath: buildEffectParamPath({ effectId: input.effectId, paramKey: key }),
      fallbackValue,
    })),
  );
