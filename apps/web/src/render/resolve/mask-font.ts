import { readMask } from '../../model/masks/registry.ts';
import { loadTextFont } from '../../model/text/fonts.ts';
import type { VisualParams } from '../scene/nodes.ts';
import { getNodeTime, prepareNode, type ResolveContext } from './resolve-visual.ts';

/** A clip that shows through letters waits for their font, as a title does; null when there is nothing to wait for. */
export function loadMaskFont(params: VisualParams, context: ResolveContext): Promise<void> | null {
  const [first] = params.masks ?? [];
  const mask = first && readMask(first);
  const text = mask?.definition.getText?.(mask.params);
  if (!text) return null;
  if (getNodeTime(params, context) !== null) return loadTextFont({ text });
  prepareNode(params, context, () => loadTextFont({ text }));
  return null;
}
