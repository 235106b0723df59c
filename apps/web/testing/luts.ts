/** Look-up tables as their files hold them. */
import type { Rgb } from '../src/model/color/rgb.ts';

/**
 * The first axis runs fastest: with size 2, entry 1 is [1, 0, 0] and entry 2 is [0, 1, 0]. Size
 * must be at least 2, because coordinates divide by size - 1.
 */
export function cubeText(size: number, look: (color: Rgb) => readonly number[]): string {
  const rows = Array.from({ length: size ** 3 }, (_, entry) => {
    const at = (axis: number) => (Math.floor(entry / size ** axis) % size) / (size - 1);
    return look([at(0), at(1), at(2)]).join(' ');
  });
  return [`LUT_3D_SIZE ${size}`, ...rows].join('\n');
}

export const INVERTING_CUBE = cubeText(2, (color) => color.map((value) => 1 - value));
