import { duotone } from './duotone.ts';

export const tint = duotone((values) => [values.rgb('black', [0, 0, 0]), values.rgb('white', [1, 1, 1])]);
