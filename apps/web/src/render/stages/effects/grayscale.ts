import { formulaStep } from '../color-formula.ts';
import type { ClipEffect } from './effect.ts';

export const grayscale: ClipEffect = {
  recolor: (block, values) =>
    block.recolor(formulaStep(block, ({ luma }) => luma, { strength: values.share('amount') })),
};
