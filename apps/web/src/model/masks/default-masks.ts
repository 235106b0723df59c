/*
 * Puts the built-in mask types into the shared registry, each with its icon. Lookups by type find
 * nothing of these masks until the function at the end has run once.
 */
import {
  Circle,
  createLucideIcon,
  Diamond,
  Heart,
  Minus,
  PanelRightDashed,
  Square,
  Star,
  Type,
} from 'lucide-react';
import { masksRegistry } from './registry.ts';
import { cinematicBarsMaskDefinition } from './shapes/cinematic-bars.ts';
import { diamondMaskDefinition } from './shapes/diamond.ts';
import { ellipseMaskDefinition } from './shapes/ellipse.ts';
import { freeformMaskDefinition } from './shapes/freeform.ts';
import { heartMaskDefinition } from './shapes/heart.ts';
import { rectangleMaskDefinition } from './shapes/rectangle.ts';
import { splitMaskDefinition } from './shapes/split.ts';
import { starMaskDefinition } from './shapes/star.ts';
import { textMaskDefinition } from './shapes/text.ts';

/**
 * Made with createLucideIcon so that it takes the same props as the imported icons and fits the
 * same `icon` field.
 */
const PenPlus = createLucideIcon('pen-plus', [
  ['path', { key: 'pen', d: 'M3 21l1.5-6L16 3.5 20.5 8 9 19.5z' }],
  ['path', { key: 'plus', d: 'M19 16v6M16 19h6' }],
]);

/**
 * The order matters: the menu lists the masks in the order in which they are registered.
 */
const DEFAULT_MASKS: readonly Parameters<typeof masksRegistry.registerMask>[0][] = [
  { definition: splitMaskDefinition, icon: { icon: PanelRightDashed, strokeWidth: 1 } },
  { definition: cinematicBarsMaskDefinition, icon: { icon: Minus } },
  { definition: rectangleMaskDefinition, icon: { icon: Square } },
  { definition: ellipseMaskDefinition, icon: { icon: Circle } },
  { definition: heartMaskDefinition, icon: { icon: Heart } },
  { definition: diamondMaskDefinition, icon: { icon: Diamond } },
  { definition: starMaskDefinition, icon: { icon: Star } },
  { definition: textMaskDefinition, icon: { icon: Type } },
  { definition: freeformMaskDefinition, icon: { icon: PenPlus } },
];

/** Adds what is missing; safe to call again. */
export function registerDefaultMasks(): void {
  for (const mask of DEFAULT_MASKS) {
    // Asks the registry itself, so a type that is already there keeps its entry, and a second call
    // adds no duplicates.
    if (!masksRegistry.has(mask.definition.type)) masksRegistry.registerMask(mask);
  }
}
