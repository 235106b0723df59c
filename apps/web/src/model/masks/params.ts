/** The values that several types of mask have. Ranges are in shown units, defaults in stored ones. */
import type { ParamDefinition } from '../params/types.ts';
import { MAX_FEATHER } from './feather.ts';
import type { BaseMaskParams, MaskParams } from './types.ts';

/** The smallest width, height or scale. */
export const MIN_MASK_DIMENSION = 0.01;

const WHOLE = { type: 'number', step: 1 } as const;
const FRACTION = { ...WHOLE, displayMultiplier: 100 } as const;

export const CENTER_PARAMS: readonly ParamDefinition[] = [
  { ...FRACTION, key: 'centerX', label: 'X', default: 0, min: -100, max: 100 },
  { ...FRACTION, key: 'centerY', label: 'Y', default: 0, min: -100, max: 100 },
];

export const SIZE_PARAMS: readonly ParamDefinition[] = [
  { ...FRACTION, key: 'width', label: '너비', default: 0.6, min: 1 },
  { ...FRACTION, key: 'height', label: '높이', default: 0.6, min: 1 },
];

export const ROTATION_PARAM: ParamDefinition = {
  ...WHOLE,
  key: 'rotation',
  label: '회전',
  default: 0,
  min: 0,
  max: 360,
};

export const SCALE_PARAM: ParamDefinition = {
  ...FRACTION,
  key: 'scale',
  label: '크기',
  default: 1,
  min: 1,
  max: 500,
};

/** Every type of mask has a soft edge and an outline. */
export const SHARED_PARAMS: readonly ParamDefinition[] = [
  { ...WHOLE, key: 'feather', label: '페더', default: 0, min: 0, max: MAX_FEATHER, unit: 'percent' },
  { ...WHOLE, key: 'strokeWidth', label: '테두리 두께', default: 0, min: 0, max: 100 },
  { key: 'strokeColor', label: '테두리 색', type: 'color', default: '#ffffff' },
];

export const getDefaultBaseMaskParams = (): BaseMaskParams => ({
  feather: 0,
  inverted: false,
  strokeColor: '#ffffff',
  strokeWidth: 0,
  strokeAlign: 'center',
});

/** Upright in the middle of the clip. */
export const getCenteredMaskParams = (): MaskParams => ({
  ...getDefaultBaseMaskParams(),
  centerX: 0,
  centerY: 0,
  rotation: 0,
});
