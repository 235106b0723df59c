/** Between a mask's values, which are fractions of its clip's box, and pixels. */
import { type Point, plus, turn } from '../../lib/points.ts';
import type { MaskBounds, MaskPlace, Size } from './types.ts';

export const fractionOf = (length: number, whole: number): number => (whole === 0 ? 0 : length / whole);

/** A box whose top left corner is the origin: there masks are drawn. */
export const boundsAtOrigin = ({ width, height }: Size): MaskBounds => ({
  cx: width / 2,
  cy: height / 2,
  width,
  height,
});

/** From the middle of the box to the middle of the mask. */
export const getMaskOffset = ({ centerX, centerY }: MaskPlace, { width, height }: Size): Point => ({
  x: centerX * width,
  y: centerY * height,
});

/** The values that put the mask at this offset. */
export const setMaskLocalCenter = ({ center, bounds }: { center: Point; bounds: Size }) => ({
  centerX: fractionOf(center.x, bounds.width),
  centerY: fractionOf(center.y, bounds.height),
});

export const getMaskCenter = (place: MaskPlace, bounds: MaskBounds): Point =>
  plus({ x: bounds.cx, y: bounds.cy }, getMaskOffset(place, bounds));

/** Where a point lies that is given in pixels from the middle of the upright mask. */
export const placeInMask = (place: MaskPlace, bounds: MaskBounds, x: number, y: number): Point =>
  plus(getMaskCenter(place, bounds), turn(x, y, place.rotation));

/** One command of an SVG path: "C 1,2 3,4 5,6". */
export const pathCommand = (letter: 'M' | 'L' | 'C', ...points: readonly Point[]): string =>
  [letter, ...points.map(({ x, y }) => `${x},${y}`)].join(' ');
