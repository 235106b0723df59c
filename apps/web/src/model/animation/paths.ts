/**
 * The address of one animatable value:
 *
 *     opacity                              a value of the element itself
 *     params.sides                         a value of the element's graphic
 *     effects.ID.params.intensity          a value of one of its effects
 */
import type { PropertyPath } from './types.ts';

/** What the timeline and the panels offer to animate, beside graphics and effects. */
export const ANIMATION_PROPERTY_PATHS: readonly PropertyPath[] = [
  'transform.positionX',
  'transform.positionY',
  'transform.scaleX',
  'transform.scaleY',
  'transform.rotate',
  'opacity',
  'volume',
  'color',
  'background.color',
  'background.paddingX',
  'background.paddingY',
  'background.offsetX',
  'background.offsetY',
  'background.cornerRadius',
];

const GRAPHIC = 'params.';
const EFFECT = 'effects.';
const EFFECT_PARAM = '.params.';

export const buildGraphicParamPath = ({ paramKey }: { paramKey: string }): PropertyPath => GRAPHIC + paramKey;

export const isGraphicParamPath = (path: PropertyPath): boolean => path.startsWith(GRAPHIC);

export function parseGraphicParamPath(input: { propertyPath: PropertyPath }): { paramKey: string } | null {
  const { propertyPath } = input;
  const paramKey = propertyPath.slice(GRAPHIC.length);
  return isGraphicParamPath(propertyPath) && paramKey ? { paramKey } : null;
}

export const buildEffectParamPath = (input: { effectId: string; paramKey: string }): PropertyPath =>
  EFFECT + input.effectId + EFFECT_PARAM + input.paramKey;

export const isEffectParamPath = (path: PropertyPath): boolean =>
  path.startsWith(EFFECT) && path.includes(EFFECT_PARAM);

export function parseEffectParamPath(input: {
  propertyPath: PropertyPath;
}): { effectId: string; paramKey: string } | null {
  const match = /^effects\.(.+?)\.params\.(.+)$/s.exec(input.propertyPath);
  return match?.[1] && match[2] ? { effectId: match[1], paramKey: match[2] } : null;
}

export const isAnimationPath = (path: PropertyPath): boolean =>
  ANIMATION_PROPERTY_PATHS.includes(path) || isGraphicParamPath(path) || isEffectParamPath(path);
