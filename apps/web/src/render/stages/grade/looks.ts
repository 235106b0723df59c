/*
 * Holds the formula of each named look, which gives one channel at a time from its value, the luma
 * and the channel's index. The main pass picks a look by its id and hands formula and curve to
 * formulaStep, together with the strength the user chose.
 */
import type { Rgb } from '../../../model/color/rgb.ts';
import type { LookId } from '../../../model/params/color-params.ts';
import { type ColorFormula, toward } from '../color-formula.ts';

interface Look {
  readonly formula: ColorFormula;
  readonly curve?: number;
}

const gains =
  (gain: Rgb, lift: Rgb = [0, 0, 0]): ColorFormula =>
  ({ value, channel }) =>
    gain[channel] * value + lift[channel];

const TEAL: Rgb = [0, 0.08, 0.1];
const ORANGE: Rgb = [0.1, 0.04, -0.06];
const warmed = gains([1.06, 1, 0.9], [0.02, 0.01, 0]);

export const LOOKS: Readonly<Record<Exclude<LookId, 'none'>, Look>> = {
  'teal-orange': {
    // The shift itself depends on luma: dark pixels get mostly TEAL, bright ones mostly ORANGE.
    formula: ({ value, luma, channel }) => value + toward(TEAL[channel], ORANGE[channel], luma),
    curve: 0.35,
  },
  'warm-film': { formula: (input) => toward(warmed(input), input.luma, 0.15) * 0.94 + 0.04 },
  'cool-blue': { formula: gains([0.9, 0.98, 1.1], [0, 0, 0.02]), curve: 0.2 },
  'bleach-bypass': { formula: ({ value, luma }) => toward(value, luma, 0.55), curve: 0.6 },
  'faded-matte': { formula: ({ value, luma }) => 0.08 + toward(value, luma, 0.25) * 0.84 },
  monochrome: { formula: ({ luma }) => luma, curve: 0.3 },
  'golden-hour': { formula: gains([1.1, 1.02, 0.82], [0.03, 0.01, 0]), curve: 0.15 },
  night: { formula: gains([0.75 * 0.8, 0.85 * 0.8, 1.15 * 0.8]) },
};
