import { formulaStep, toward } from '../color-formula.ts';
import type { ClipEffect } from './effect.ts';

export const invert: ClipEffect = {
  recolor: (block, values) =>
    block.recolor(formulaStep(block, ({ value }) => toward(1 - value, value, values.share('blend')))),
};
