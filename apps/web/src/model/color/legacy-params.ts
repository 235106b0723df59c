import { clamp } from '../../lib/numbers.ts';
import { CORVELA_KEY } from '../params/color-params.ts';
import type { ElementParams } from '../params/types.ts';

/** Grain and hue have no successor. */
const OLD_KEYS = ['color.brightness', 'color.fade', 'color.grain', 'color.hue', 'color.vignette'];

/** Early projects had seven colour values, exposure and saturation on other scales. Newer params come back as they are. */
export function migrateLegacyColorParams(params: ElementParams): ElementParams {
  const old = (key: string) => (Number.isFinite(params[key]) ? Number(params[key]) : 0);
  const isOld = OLD_KEYS.some((key) => typeof params[key] === 'number') || old('color.saturation') < 0;
  if (CORVELA_KEY.basicOn in params || !isOld) return params;
  const exposure = old('color.exposure') / 50 + old('color.brightness') / 100;
  return {
    ...Object.fromEntries(Object.entries(params).filter(([key]) => !OLD_KEYS.includes(key))),
    [CORVELA_KEY.basicOn]: true,
    [CORVELA_KEY.exposure]: clamp({ value: exposure, min: -5, max: 5 }),
    [CORVELA_KEY.saturation]: clamp({ value: 100 + old('color.saturation'), min: 0, max: 200 }),
    [CORVELA_KEY.fadedFilm]: clamp({ value: old('color.fade'), min: 0, max: 100 }),
    [CORVELA_KEY.vignetteAmount]: 0 - clamp({ value: old('color.vignette'), min: 0, max: 100 }) / 40,
  };
}
