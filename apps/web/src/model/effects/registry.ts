import { generateUUID } from '../../lib/uuid.ts';
import { VISUAL_ELEMENT_TYPES } from '../elements/kinds.ts';
import { DefinitionRegistry } from '../params/definition-registry.ts';
import { buildDefaultParamValues } from '../params/element-params.ts';
import { blurEffectDefinition } from './blur.ts';
import { TAVO_CLIP_EFFECTS } from './clip-effects.ts';
import type { EffectDefinition, EffectInstance, EffectPass, EffectPassInput } from './types.ts';

export const effectsRegistry = new DefinitionRegistry<EffectDefinition>('effect');

/** The clips that can carry effects. */
export const EFFECT_TARGET_ELEMENT_TYPES = VISUAL_ELEMENT_TYPES;

/** Adds what is missing; safe to call again. */
export function registerDefaultEffects(): void {
  for (const definition of [blurEffectDefinition, ...TAVO_CLIP_EFFECTS]) {
    const key = definition.type;
    if (!effectsRegistry.has(key)) effectsRegistry.register({ key, definition });
  }
}

export function buildDefaultEffectInstance({ effectType }: { effectType: string }): EffectInstance {
  const { params } = effectsRegistry.get(effectType);
  return { id: generateUUID(), type: effectType, params: buildDefaultParamValues(params), enabled: true };
}

/** Width and height are what the effect covers, in pixels: a clip's drawn size, or the whole frame. */
export function resolveEffectPasses(
  input: { definition: EffectDefinition } & EffectPassInput,
): readonly EffectPass[] {
  const { definition, ...size } = input;
  const { buildPasses, passes } = definition.renderer;
  return buildPasses?.(size) ?? passes.map(({ shader, uniforms }) => ({ shader, uniforms: uniforms(size) }));
}
