/*
 * Traces a heart as two mirrored curves between notch and tip.
 */
import { pathCommand } from '../place.ts';
import { defineBoxLikeMask } from './box-like.ts';

export const heartMaskDefinition = defineBoxLikeMask({
  type: 'heart',
  name: 'Heart',
  trace: (at) => {
    const [notch, tip] = [at(0, -0.475), at(0, 0.725)];
    // The control points leave the box, but the curves reach only 0.75 of the way to its sides.
    return [
      pathCommand('M', notch),
      pathCommand('C', at(1, -1.225), at(1, -0.125), tip),
      pathCommand('C', at(-1, -0.125), at(-1, -1.225), notch),
      'Z',
    ].join(' ');
  },
});
