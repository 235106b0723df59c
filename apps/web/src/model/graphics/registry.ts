import { DefinitionRegistry } from '../params/definition-registry.ts';
import { buildDefaultParamValues } from '../params/element-params.ts';
import { ellipseGraphicDefinition } from './ellipse.ts';
import { polygonGraphicDefinition } from './polygon.ts';
import { rectangleGraphicDefinition } from './rectangle.ts';
import { starGraphicDefinition } from './star.ts';
import type { GraphicDefinition } from './types.ts';

/** A graphic is drawn into a square of this many pixels and then placed like a picture. */
export const DEFAULT_GRAPHIC_SOURCE_SIZE = 512;

export const graphicsRegistry = new DefinitionRegistry<GraphicDefinition>('graphic');

/** Adds what is missing; safe to call again. */
export function registerDefaultGraphics(): void {
  for (const definition of [
    rectangleGraphicDefinition,
    ellipseGraphicDefinition,
    polygonGraphicDefinition,
    starGraphicDefinition,
  ]) {
    const key = definition.id;
    if (!graphicsRegistry.has(key)) graphicsRegistry.register({ key, definition });
  }
}

export function getGraphicDefinition({ definitionId }: { definitionId: string }): GraphicDefinition {
  registerDefaultGraphics();
  return graphicsRegistry.get(definitionId);
}

export const buildDefaultGraphicInstance = ({ definitionId }: { definitionId: string }) => ({
  definitionId,
  params: buildDefaultParamValues(getGraphicDefinition({ definitionId }).params),
});
