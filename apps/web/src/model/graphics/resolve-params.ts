import { resolveGraphicParamsAtTime } from '../animation/values.ts';
import type { GraphicElement } from '../elements/types.ts';
import { buildDefaultParamValues } from '../params/element-params.ts';
import type { ElementParams } from '../params/types.ts';
import type { MediaTime } from '../time/types.ts';
import { getGraphicDefinition } from './registry.ts';

/** A graphic clip's values with those of its shape at a time of the clip. */
export function resolveGraphicElementParamsAtTime(input: {
  element: Pick<GraphicElement, 'definitionId' | 'params' | 'animations'>;
  localTime: MediaTime;
}): ElementParams {
  const { element, localTime } = input;
  const { params: definitions } = getGraphicDefinition(element);
  const params = { ...buildDefaultParamValues(definitions), ...element.params };
  return resolveGraphicParamsAtTime({ params, definitions, animations: element.animations, localTime });
}
