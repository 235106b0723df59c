import type { ElementParams } from '../src/model/params/types.ts';

/** White balance, exposure, tone, contrast and saturation: what most people change. */
export const EVERYDAY_GRADE: ElementParams = {
  'color.enabled': true,
  'color.temperature': 20,
  'color.exposure': 0.3,
  'color.highlights': -25,
  'color.shadows': 20,
  'color.contrast': 25,
  'color.saturation': 115,
};
