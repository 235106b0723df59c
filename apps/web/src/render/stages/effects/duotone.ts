import type { Rgb } from '../../../model/color/rgb.ts';
import { type ColorFormula, formulaStep, toward } from '../color-formula.ts';
import type { ClipEffect, EffectValues } from './effect.ts';

/** Black becomes one colour, white another, and all between a mixture of them. */
export const duotone = (
  colorsOf: (values: EffectValues) => readonly [dark: Rgb, light: Rgb],
): ClipEffect => ({
  isIdle: (values) => values.share('amount') === 0,
  recolor(block, values) {
    const [dark, light] = colorsOf(values);
    const formula: ColorFormula = ({ luma, channel }) => toward(dark[channel], light[channel], luma);
    block.recolor(formulaStep(block, formula, { strength: values.share('amount') }));
  },
});
