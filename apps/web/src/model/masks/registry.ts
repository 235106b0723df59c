import { generateUUID } from '../../lib/uuid.ts';
import { DefinitionRegistry } from '../params/definition-registry.ts';
import { buildDefaultParamValues } from '../params/element-params.ts';
import { isFreeformPath } from './freeform-path.ts';
import { SHARED_PARAMS } from './params.ts';
import type { MaskDefinition, MaskInstance, MaskParams, RegisteredMask, Size } from './types.ts';

class MasksRegistry extends DefinitionRegistry<RegisteredMask> {
  registerMask({ definition, icon }: { definition: MaskDefinition; icon: RegisteredMask['icon'] }): void {
    const params = [...definition.params, ...SHARED_PARAMS];
    this.register({ key: definition.type, definition: { ...definition, params, icon } });
  }
}

export const masksRegistry = new MasksRegistry('mask');

export const getMaskDefinition = (maskType: string): RegisteredMask => masksRegistry.get(maskType);

/** In the order of the menu. */
export const getMaskDefinitionsForMenu = (): RegisteredMask[] => masksRegistry.getAll();

export const buildDefaultMaskInstance = (input: { maskType: string; elementSize?: Size }): MaskInstance => ({
  ...getMaskDefinition(input.maskType).buildDefault(input),
  id: generateUUID(),
});

/** A mask of a known type, with every value that its definition reads. */
export interface KnownMask {
  readonly definition: RegisteredMask;
  readonly params: MaskParams;
}

function isLike(value: unknown, model: unknown): boolean {
  if (Array.isArray(model)) return isFreeformPath(value);
  return typeof model === 'number' ? Number.isFinite(value) : typeof value === typeof model;
}

/** A stored value that is missing or of the wrong kind reads as its default. Null for an unknown type. */
export function readMask(mask: MaskInstance): KnownMask | null {
  if (!masksRegistry.has(mask.type)) return null;
  const definition = getMaskDefinition(mask.type);
  const defaults = { ...definition.buildDefault({}).params, ...buildDefaultParamValues(definition.params) };
  const stored = { ...mask.params };
  const mended = Object.entries(defaults).filter(([key, value]) => !isLike(stored[key], value));
  return { definition, params: { ...defaults, ...stored, ...Object.fromEntries(mended) } };
}

/** The list with other values for one of its masks. */
export const withMaskParams = (input: {
  masks: readonly MaskInstance[] | undefined;
  maskId: string;
  params: MaskInstance['params'];
}): MaskInstance[] =>
  (input.masks ?? []).map((mask) =>
    mask.id === input.maskId ? { ...mask, params: { ...mask.params, ...input.params } } : mask,
  );
