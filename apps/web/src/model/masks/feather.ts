import { clamp } from '../../lib/numbers.ts';

export const MAX_FEATHER = 1000;

/** Canvas pixels that the handle stands away from the mask for each unit of feather. */
export const FEATHER_HANDLE_SCALE = 0.11;

/** The feather after a drag of its handle; only movement along the handle's own direction counts. */
export function computeFeatherUpdate(input: {
  startFeather: number;
  deltaX: number;
  deltaY: number;
  directionX: number;
  directionY: number;
}): { feather: number } {
  const travel = input.deltaX * input.directionX + input.deltaY * input.directionY;
  const value = Math.round(input.startFeather + travel / FEATHER_HANDLE_SCALE);
  return { feather: clamp({ value, min: 0, max: MAX_FEATHER }) };
}
