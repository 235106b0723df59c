import { generateUUID } from '../../lib/uuid.ts';
import { DefinitionRegistry } from '../params/definition-registry.ts';
import type { ParamDefinition } from '../params/types.ts';
import { MAX_FEATHER } from './feather.ts';
import type { MaskDefinition, MaskInstance } from './types.ts';

/** Every kind of mask has a soft edge and an outline. */
const SHARED_PARAMS: readonly ParamDefinition[] = [
  {
    key: 'feather',
    label: '페더',
    type: 'number',
    default: 0,
    min: 0,
    max: MAX_FEATHER,
    step: 1,
    unit: 'percent',
  },
  { key: 'strokeWidth', label: '테두리 두께', type: 'number', default: 0, min: 0, max: 100, step: 1 },
  { key: 'strokeColor', label: '테두리 색', type: 'color', default: '#ffffff' },
];

class MasksRegistry extends DefinitionRegistry<MaskDefinition> {
  registerMask({ definition }: { definition: MaskDefinition }): void {
    const params = [...definition.params, ...SHARED_PARAMS];
    this.register({ key: definition.type, definition: { ...definition, params } });
  }
}

export const masksRegistry = new MasksRegistry('mask');

export const getMaskDefinition = (maskType: string): MaskDefinition => masksRegistry.get(maskType);

/** In the order of the menu. */
export const getMaskDefinitionsForMenu = (): MaskDefinition[] => masksRegistry.getAll();

export const buildDefaultMaskInstance = (input: {
  maskType: string;
  elementSize?: { width: number; height: number };
}): MaskInstance => ({ ...getMaskDefinition(input.maskType).buildDefault(input), id: generateUUID() });
