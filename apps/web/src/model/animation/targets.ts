/** How keyframe commands and panels reach the parameter behind a property path. */
import { effectsRegistry, registerDefaultEffects } from '../effects/registry.ts';
import type { EffectInstance } from '../effects/types.ts';
import { isVisualElement } from '../elements/kinds.ts';
import type { TrackElement } from '../elements/types.ts';
import { getGraphicDefinition } from '../graphics/registry.ts';
import { getElementParam, readElementParamValue, writeElementParamValue } from '../params/element-params.ts';
import type { ParamDefinition, ParamValue } from '../params/types.ts';
import { coerceParamValue, getParamChannelLayout } from './param-channels.ts';
import { parseEffectParamPath, parseGraphicParamPath } from './paths.ts';
import type { ChannelLayout, PropertyPath } from './types.ts';

export interface AnimationTarget {
  readonly channelLayout: ChannelLayout;
  /** The value made valid for the parameter, or null. */
  readonly coerceValue: (input: { value: ParamValue }) => ParamValue | null;
  /** What the element shows without keyframes. */
  readonly getBaseValue: () => ParamValue | null;
  readonly setBaseValue: (input: { value: ParamValue }) => TrackElement;
}

interface Parameter {
  readonly param: ParamDefinition;
  readonly read: () => ParamValue | null;
  readonly write: (value: ParamValue) => TrackElement;
}

const ownParameter = (element: TrackElement, param: ParamDefinition): Parameter => ({
  param,
  read: () => readElementParamValue({ element, param }),
  write: (value) => writeElementParamValue({ element, param, value }),
});

function findGraphicParameter(element: TrackElement, paramKey: string): Parameter | null {
  if (element.type !== 'graphic') return null;
  const param = getGraphicDefinition(element).params.find(({ key }) => key === paramKey);
  return param ? ownParameter(element, param) : null;
}

function findEffectParameter(element: TrackElement, effectId: string, paramKey: string): Parameter | null {
  const effects: readonly EffectInstance[] = (isVisualElement(element) && element.effects) || [];
  const effect = effects.find(({ id }) => id === effectId);
  if (!effect) return null;
  registerDefaultEffects();
  const param = effectsRegistry.get(effect.type).params.find(({ key }) => key === paramKey);
  if (!param) return null;
  return {
    param,
    read: () => readElementParamValue({ element: effect, param }),
    write: (value) => {
      const changed = writeElementParamValue({ element: effect, param, value });
      return { ...element, effects: effects.map((one) => (one === effect ? changed : one)) } as TrackElement;
    },
  };
}

function findParameter(element: TrackElement, path: PropertyPath): Parameter | null {
  const builtIn = getElementParam({ element, key: path });
  if (builtIn) return ownParameter(element, builtIn);
  const graphic = parseGraphicParamPath({ propertyPath: path });
  if (graphic) return findGraphicParameter(element, graphic.paramKey);
  const effect = parseEffectParamPath({ propertyPath: path });
  return effect && findEffectParameter(element, effect.effectId, effect.paramKey);
}

/** Null for what cannot be animated on this element. */
export function resolveAnimationTarget(input: {
  element: TrackElement;
  path: PropertyPath;
}): AnimationTarget | null {
  const { element, path } = input;
  const parameter = findParameter(element, path);
  if (!parameter || parameter.param.keyframable === false) return null;
  const { param, read, write } = parameter;
  return {
    channelLayout: getParamChannelLayout({ param }),
    coerceValue: ({ value }) => coerceParamValue({ param, value }),
    getBaseValue: read,
    setBaseValue: ({ value }) => {
      const coerced = coerceParamValue({ param, value });
      return coerced === null ? element : write(coerced);
    },
  };
}
