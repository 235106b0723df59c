/** The steps of a grade that look at one pixel alone. Those that would change nothing are left out. */
import { convertLrgbToRgb, convertRgbToLrgb } from 'culori';
import type { Size } from '../../../core/index.ts';
import { type LineStep, loops, type PixelBlock } from '../../../core/pixel-block.ts';
import { curveLut, isIdentityCurve, wrappedCurveLut } from '../../../model/color/curves.ts';
import {
  CORVELA_DEFAULTS,
  type CorvelaValues,
  HSL_CURVES,
  hasVignette,
  hasWheels,
  TONE_CURVES,
  WHEELS,
} from '../../../model/color/grade.ts';
import { lutStep } from '../../../model/color/lut/apply.ts';
import type { ParsedLut } from '../../../model/color/lut/types.ts';
import { eachChannel, hexToRgb } from '../../../model/color/rgb.ts';
import { formulaStep, readThrough } from '../color-formula.ts';
import { LOOKS } from './looks.ts';

export interface Grading {
  readonly block: PixelBlock;
  readonly values: CorvelaValues;
  readonly luts: { readonly input?: ParsedLut; readonly look?: ParsedLut };
  /**
   * The size of the whole picture, not of the block, so that a vignette has the same centre in
   * each block.
   */
  readonly picture: Size;
  /** The row of the picture that the block begins with. */
  readonly top: number;
}

/** An sRGB value whose light is multiplied by `gain`. */
function amplify(value: number, gain: number): number {
  // Only red carries the value, as the conversion treats each channel by itself. For a gain of 2,
  // 128 / 255 = 0.502 is a light of 0.216; doubled to 0.432 it comes back as 0.688, or byte 176.
  const light = convertRgbToLrgb({ r: value, g: 0, b: 0 });
  return convertLrgbToRgb({ ...light, r: light.r * gain }).r;
}

/**
 * A part that is switched off reads as the defaults, so the checks for neutral values below need
 * not ask for the switch.
 */
const basicOf = (values: CorvelaValues) => (values.basicOn ? values : CORVELA_DEFAULTS);
const creativeOf = (values: CorvelaValues) => (values.creativeOn ? values : CORVELA_DEFAULTS);

/** White balance, exposure and levels depend on one byte each, so they are done by reading through tables. */
function read({ block, values }: Grading): LineStep[] {
  const { temperature, tint, exposure, whites, blacks } = basicOf(values);
  if (!(temperature || tint || exposure || whites || blacks)) return [loops.readLine];
  const gains = [1 + 0.0035 * temperature, 1 - 0.003 * tint, 1 - 0.0035 * temperature] as const;
  const black = -0.0015 * blacks;
  // Levels map `black` to 0 and 1 - 0.0015 * whites to 1. With whites at 100 and blacks at 0, the
  // span is 0.85 and a value of 0.85 becomes full white.
  const span = 1 - 0.0015 * whites - black;
  const level = (byte: number, gain: number) => (amplify(byte / 255, gain) - black) / span;
  // Exposure counts in stops, each doubling the light, and shares one gain with the white balance.
  return [readThrough(block, (byte, channel) => level(byte, gains[channel] * 2 ** exposure))];
}

function tones({ values }: Grading): LineStep[] {
  const { shadows, highlights } = basicOf(values);
  return shadows || highlights ? [() => loops.liftTones(0.0035 * shadows, 0.0035 * highlights)] : [];
}

function contrast({ values }: Grading): LineStep[] {
  const amount = basicOf(values).contrast / 100;
  return Math.abs(amount) > 1e-4 ? [() => loops.addContrast(amount)] : [];
}

function fade({ block, values }: Grading): LineStep[] {
  // At 100, black rises to 0.12 and white sinks to 0.87.
  const share = creativeOf(values).fadedFilm / 100;
  return share > 0 ? [formulaStep(block, ({ value }) => value * (1 - 0.25 * share) + 0.12 * share)] : [];
}

function tints({ values }: Grading): LineStep[] {
  if (!values.creativeOn) return [];
  // Middle grey shifts nothing, and a colour that cannot be read counts as middle grey. The shift
  // stays within 0.15 either way.
  const shiftOf = (tint: string) =>
    eachChannel((channel) => 0.3 * ((hexToRgb(tint)?.[channel] ?? 0.5) - 0.5));
  const [dark, light] = [shiftOf(values.shadowTint), shiftOf(values.highlightTint)];
  return [() => loops.splitTones(...dark, ...light)];
}

function saturation({ values }: Grading): LineStep[] {
  const { creativeSat, vibrance } = creativeOf(values);
  // The two settings multiply, and 100 is neutral for both: 50 and 200 cancel out, and without
  // vibrance the step is left out.
  const factor = (basicOf(values).saturation / 100) * (creativeSat / 100);
  return factor !== 1 || vibrance ? [() => loops.saturate(factor, vibrance / 100)] : [];
}

function vignette({ values, picture: { width, height }, top }: Grading): LineStep[] {
  if (!hasVignette(values)) return [];
  // A roundness of 0 gives 1, 100 gives the picture's own aspect and -100 its inverse.
  const aspect = (width / height) ** (values.vignetteRoundness / 100);
  const radius = 0.009 * values.vignetteMidpoint;
  // At least 1, so that the soft edge never has a width of 0.
  const feather = 0.009 * Math.max(values.vignetteFeather, 1);
  const amount = 0.2 * values.vignetteAmount;
  // `first` counts pixels from the start of the block. With a width of 100 and a top of 50, pixel
  // 250 is column 50 of row 52.
  return [
    (first) =>
      loops.vignette(
        first % width,
        top + Math.floor(first / width),
        width,
        height,
        aspect,
        radius,
        feather,
        amount,
      ),
  ];
}

function look({ block, values, luts }: Grading): LineStep[] {
  if (!values.creativeOn) return [];
  const strength = values.lookIntensity / 100;
  // A loaded table takes the place of the chosen look, also when that is 'none'.
  if (luts.look) return [lutStep(block, luts.look, strength)];
  if (values.look === 'none') return [];
  const { formula, curve } = LOOKS[values.look];
  return [formulaStep(block, formula, { curve, strength })];
}

const WHEEL_STRENGTHS = { wheelShadows: 0.3, wheelMidtones: 0.3, wheelHighlights: 0.5 };

function wheels({ block, values }: Grading): LineStep[] {
  if (!hasWheels(values)) return [];
  const colors = WHEELS.flatMap((wheel) => {
    const [x, y] = values[wheel];
    // A point in a corner of the square lies further out than 1 and is drawn back to the rim: [-1,
    // 1] counts as a radius of 1, not 1.41.
    const [radius, angle] = [Math.min(1, Math.hypot(x, y)), Math.atan2(y, x)];
    // The channels lie a third of a turn apart, so their shares add up to 0. An angle of 0 at full
    // radius gives 1, -0.5 and -0.5; only the L value moves all three together.
    const share = (channel: number) => radius * Math.cos(angle - (channel * 2 * Math.PI) / 3);
    return eachChannel((channel) => WHEEL_STRENGTHS[wheel] * (share(channel) + values[`${wheel}L`] / 100));
  });
  const placed = block.place(colors);
  return [() => loops.turnWheels(placed)];
}

const BENT_CHANNELS = { curveLuma: [0, 1, 2], curveRed: [0], curveGreen: [1], curveBlue: [2] };

function toneCurves({ block, values }: Grading): LineStep[] {
  return TONE_CURVES.filter((field) => values.curvesOn && !isIdentityCurve(values[field])).flatMap(
    (field) => {
      // Placed once for the field, so the three channels of curveLuma read the same table.
      const curve = block.place(curveLut(values[field], loops.curveSize()));
      return BENT_CHANNELS[field].map((channel) => () => loops.bendChannel(channel, curve));
    },
  );
}

function hslCurves({ block, values }: Grading): LineStep[] {
  if (!values.curvesOn) return [];
  // An empty curve passes 0 and so keeps its place among the arguments. When all are empty, the
  // way through HSL and back is saved too.
  const curves = HSL_CURVES.map((field) =>
    values[field].length > 0 ? block.place(wrappedCurveLut(values[field], loops.curveSize())) : 0,
  );
  return curves.some(Boolean) ? [loops.toHsl, () => loops.bendHsl(...curves), loops.fromHsl] : [];
}

/**
 * This is the order in which the steps run, and each works on what the one before left in the
 * line. `read` must stay first, since it fills the line from the bytes.
 */
const STEPS = [read, tones, contrast, fade, tints, saturation, vignette, look, wheels, toneCurves, hslCurves];

export function runMainPass(grading: Grading): void {
  const { block, values, luts } = grading;
  // By itself, because what follows reads bytes.
  if (values.basicOn && luts.input) block.recolor(lutStep(block, luts.input));
  block.eachLine([...STEPS.flatMap((steps) => steps(grading)), loops.writeLine]);
}
