import { duotone } from './duotone.ts';

export const sepia = duotone(() => [
  [0.16, 0.09, 0.03],
  [1, 0.95, 0.84],
]);
