import { MASKABLE_ELEMENT_TYPES } from '../elements/kinds.ts';
import type { ElementType } from '../elements/types.ts';
import { isMaskEffectType } from '../masks/catalog.ts';
import { isPresetEffectType } from './catalog-ids.ts';
import { isTavoClipEffect } from './clip-effects.ts';
import { MOSAIC_EFFECT_TYPE } from './folders.ts';
import { EFFECT_TARGET_ELEMENT_TYPES } from './registry.ts';

type Entry = { readonly effectType: string };

/** Only films and pictures have pixels of their own to work on. */
const worksOnPixels = (entry: Entry) => isTavoClipEffect(entry) || entry.effectType === MOSAIC_EFFECT_TYPE;

/** The clips on which an entry of the effects library shows. */
export function getEffectTargetTypes(entry: Entry): readonly ElementType[] {
  if (worksOnPixels(entry)) return ['video', 'image'];
  return isMaskEffectType(entry) ? MASKABLE_ELEMENT_TYPES : EFFECT_TARGET_ELEMENT_TYPES;
}

/** Others can also be a clip of their own, which changes all below it. */
export const needsClip = (entry: Entry): boolean =>
  worksOnPixels(entry) || isPresetEffectType(entry) || isMaskEffectType(entry);
