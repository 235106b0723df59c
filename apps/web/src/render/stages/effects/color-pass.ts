import { loops } from '../../../core/pixel-block.ts';
import type { ClipEffect } from './effect.ts';

export const colorPass: ClipEffect = {
  recolor(block, values) {
    const key = values.rgb('color', [1, 0, 0]);
    block.recolor(() => loops.passColor(...key, values.share('similarity'), values.isOn('reverse')));
  },
};
