import type { Size } from '../../../core/index.ts';
import { loops } from '../../../core/pixel-block.ts';

/** Three running means, one after the other, come close to a Gaussian. Those of radius 0 are left out. */
function boxRadii(sigma: number): number[] {
  const ideal = Math.floor(Math.sqrt(4 * sigma ** 2 + 1));
  const narrow = ideal % 2 ? ideal : ideal - 1;
  const narrowCount = Math.round((12 * sigma ** 2 - 3 * narrow ** 2 - 12 * narrow - 9) / (-4 * narrow - 4));
  return [0, 1, 2].map((box) => (narrow - 1) / 2 + (box < narrowCount ? 0 : 1)).filter(Boolean);
}

export const blurReach = (sigma: number): number => boxRadii(sigma).reduce((sum, radius) => sum + radius, 0);

/** Blurs a plane of floats in the core's memory, with a spare one of the same size. */
export function blurPlane(plane: number, spare: number, { width, height }: Size, sigma: number): void {
  for (const radius of boxRadii(sigma)) {
    loops.meanAcross(plane, spare, width, height, radius);
    loops.meanDown(spare, plane, width, height, radius);
  }
}
