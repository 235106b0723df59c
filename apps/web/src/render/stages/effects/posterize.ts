import { loops } from '../../../core/pixel-block.ts';
import { readThrough } from '../color-formula.ts';
import type { ClipEffect } from './effect.ts';

export const posterize: ClipEffect = {
  recolor(block, values) {
    const steps = Math.max(2, Math.round(values.number('levels'))) - 1;
    const level = (byte: number) => Math.round((Math.round((byte / 255) * steps) / steps) * 255) / 255;
    block.eachLine([readThrough(block, level), loops.writeLine]);
  },
};
