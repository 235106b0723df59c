/*
 * Turns a parsed LUT into a step over a pixel block, placing its tables once when the step is
 * built, and runs that same step for a single colour.
 */
import {
  type LineStep,
  loops,
  type PixelBlock,
  type PlacedTable,
  stepOnColor,
} from '../../../core/pixel-block.ts';
import type { Rgb } from '../rgb.ts';
import type { LutTable, ParsedLut } from './types.ts';

/**
 * Data, size and six domain numbers, the minimum first; three zeros stand for a table the LUT
 * lacks.
 */
const place = (block: PixelBlock, table: LutTable | undefined): PlacedTable =>
  table
    ? [block.place(table.data), table.size, block.place([...table.domainMin, ...table.domainMax])]
    : [0, 0, 0];

/** Linear in the shaper, trilinear in the cube. */
export function lutStep(block: PixelBlock, lut: ParsedLut, strength = 1): LineStep {
  const [shaper, cube] = [place(block, lut.shaper), place(block, lut.cube)];
  return () => loops.throughLut(...shaper, ...cube, strength);
}

export const applyLut = (lut: ParsedLut, color: Rgb): Rgb =>
  stepOnColor(color, (block) => lutStep(block, lut));
