import { type LineStep, loops, type PixelBlock } from '../../core/pixel-block.ts';
import { type Channel, lumaOf, type Rgb } from '../../model/color/rgb.ts';

/** A new value for one channel. It may only add and scale: the core runs it as a matrix. */
export type ColorFormula = (input: { value: number; luma: number; channel: Channel }) => number;

const PRIMARIES: readonly Rgb[] = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
];

/** `curve` adds so much of an S-curve; `strength` goes so far from the old colour toward the new one. */
export function formulaStep(
  block: PixelBlock,
  formula: ColorFormula,
  { curve = 0, strength = 1 } = {},
): LineStep {
  const rows = ([0, 1, 2] as const).flatMap((channel) => {
    const of = (color: Rgb) => formula({ value: color[channel], luma: lumaOf(color), channel });
    const ofBlack = of([0, 0, 0]);
    return [...PRIMARIES.map((primary) => of(primary) - ofBlack), ofBlack];
  });
  const matrix = block.place(rows);
  return () => loops.mixChannels(matrix, curve, strength);
}

export const toward = (from: number, to: number, share: number): number => from + (to - from) * share;

/** Reads a line through a table: what each byte of each channel stands for, from 0 to 1. */
export function readThrough(block: PixelBlock, read: (byte: number, channel: Channel) => number): LineStep {
  const tables = block.place(
    Float32Array.from({ length: 3 * 256 }, (_, at) => read(at % 256, (at >> 8) as Channel)),
  );
  return () => loops.readLineThrough(tables);
}
