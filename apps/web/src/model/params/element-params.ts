/** Which values each kind of clip has, and how one of them is read and written. */
import { DEFAULTS, VOLUME_DB_MAX, VOLUME_DB_MIN } from '../elements/defaults.ts';
import type { ElementType } from '../elements/types.ts';
import { DefinitionRegistry } from './definition-registry.ts';
import { TEXT_PARAMS } from './text-params.ts';
import type { ElementParams, ParamDefinition, ParamHolder, ParamValue } from './types.ts';
import { VISUAL_PARAMS } from './visual-params.ts';

/**
 * Video and audio clips share this list. Volume can be keyframed between its decibel limits, while
 * muting holds for the whole clip.
 */
const AUDIO_PARAMS: readonly ParamDefinition[] = [
  {
    key: 'volume',
    label: '볼륨',
    type: 'number',
    default: DEFAULTS.element.volume,
    min: VOLUME_DB_MIN,
    max: VOLUME_DB_MAX,
    step: 0.01,
  },
  { key: 'muted', label: '음소거', type: 'boolean', default: false, keyframable: false },
];

/** Graphics and effects have further values: those of their own definition. */
const BUILT_IN_PARAMS: Readonly<Record<ElementType, readonly ParamDefinition[]>> = {
  video: [...VISUAL_PARAMS, ...AUDIO_PARAMS],
  image: VISUAL_PARAMS,
  text: [...TEXT_PARAMS, ...VISUAL_PARAMS],
  sticker: VISUAL_PARAMS,
  graphic: VISUAL_PARAMS,
  audio: AUDIO_PARAMS,
  effect: [],
};

/**
 * Filled by the loop below while the module loads, so importers find each built-in type already
 * registered.
 */
export const elementParamsRegistry = new DefinitionRegistry<readonly ParamDefinition[]>('element params');
for (const [key, definition] of Object.entries(BUILT_IN_PARAMS)) {
  elementParamsRegistry.register({ key, definition });
}

/**
 * An unregistered type, which data from elsewhere may carry at run time, gives an empty list;
 * `get` alone would throw.
 */
export const getBuiltInElementParams = ({ type }: { type: ElementType }): readonly ParamDefinition[] =>
  elementParamsRegistry.has(type) ? elementParamsRegistry.get(type) : [];

type TypedElement = { readonly type: ElementType };

/**
 * Yields just the built-in list, so the further values of a graphic or an effect are not found
 * through here or `getElementParam`.
 */
export const getElementParams = ({ element }: { element: TypedElement }): readonly ParamDefinition[] =>
  getBuiltInElementParams(element);

export const getElementParam = (input: { element: TypedElement; key: string }): ParamDefinition | null =>
  getElementParams(input).find(({ key }) => key === input.key) ?? null;

/**
 * Null means that the element keeps no values at all, which differs from a value that is merely
 * not stored and reads as its default.
 */
export function readElementParamValue(input: {
  element: ParamHolder;
  param: ParamDefinition;
}): ParamValue | null {
  const { element, param } = input;
  // Comes before the look at `params`, because such a value may live elsewhere on an element
  // without `params`.
  if (param.read) return param.read({ element });
  // `??` rather than `||`, so that a stored 0, false or empty text is not replaced by the default.
  return element.params ? (element.params[param.key] ?? param.default) : null;
}

/**
 * Returns the element to use from now on and stores the value as given, without applying `min`,
 * `max` or `step`.
 */
export function writeElementParamValue<Element extends ParamHolder>(input: {
  element: Element;
  param: ParamDefinition;
  value: ParamValue;
}): Element {
  const { element, param, value } = input;
  if (param.write) return param.write({ element, value });
  // Copies both the element and its `params`, so holders of the old element see no change. Without
  // `params` the same element comes back and the value is dropped.
  return element.params ? { ...element, params: { ...element.params, [param.key]: value } } : element;
}

/**
 * Builds a new object on each call. If two definitions shared a key, the later default would win.
 */
export const buildDefaultParamValues = (definitions: readonly ParamDefinition[]): ElementParams =>
  Object.fromEntries(definitions.map((definition) => [definition.key, definition.default]));
