/** A clip's colour grade, read from its flat "color." params. */
import { clamp } from '../../lib/numbers.ts';
import {
  CORVELA_KEY,
  CORVELA_PARAM_DEFS,
  type CorvelaField,
  HSL_MASK_MODES,
  LOOK_IDS,
} from '../params/color-params.ts';
import type { ElementParams, ParamDefinition } from '../params/types.ts';
import { type Curve, isIdentityCurve, parseCurve } from './curves.ts';
import { migrateLegacyColorParams } from './legacy-params.ts';
import { hexToRgb } from './rgb.ts';

/** Within the unit circle, y upwards; red lies to the right. */
export type WheelPosition = readonly [x: number, y: number];

/**
 * Neutral when they run straight from corner to corner, while an HSL curve is neutral only when it
 * has no points.
 */
export const TONE_CURVES = ['curveLuma', 'curveRed', 'curveGreen', 'curveBlue'] as const;
export const HSL_CURVES = ['hueVsSat', 'hueVsHue', 'hueVsLuma', 'lumaVsSat', 'satVsSat'] as const;
export const WHEELS = ['wheelShadows', 'wheelMidtones', 'wheelHighlights'] as const;
export const NEUTRAL_TINT = '#808080';

const DEFINITIONS = new Map(CORVELA_PARAM_DEFS.map((definition) => [definition.key, definition]));

/**
 * Throws for a field without a definition, so callers can use the result unchecked.
 */
export function getCorvelaParam(field: CorvelaField): ParamDefinition {
  const definition = DEFINITIONS.get(CORVELA_KEY[field]);
  if (!definition) throw new Error(`no Corvela param color.${field}`);
  return definition;
}

/** Whatever is stored, each value is of its kind and within its range. */
export function readCorvelaValues(stored: ElementParams) {
  // Migration has to come first: clamping an old saturation of -20 to the new range would give 0
  // instead of 80.
  const params = migrateLegacyColorParams(stored);
  // Gives the stored value if isValid returns something truthy, otherwise the default. Parsers can
  // therefore serve as checks: hexToRgb and parseCurve return null on failure, and an empty list
  // of points is still truthy. The cast is unchecked, so Value has to match what isValid lets
  // through.
  const read = <Value>(field: CorvelaField, isValid: (value: unknown) => unknown) => {
    const value = params[CORVELA_KEY[field]];
    return (isValid(value) ? value : getCorvelaParam(field).default) as Value;
  };
  const each = <Field extends string, Value>(fields: readonly Field[], value: (field: Field) => Value) =>
    Object.fromEntries(fields.map((field) => [field, value(field)])) as Record<Field, Value>;
  // Numeric strings and NaN fail Number.isFinite and give the default, while a finite number out
  // of range is moved to the nearest bound. A definition without min or max leaves that side open.
  const number = (field: CorvelaField) => {
    const { min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY } = getCorvelaParam(field);
    return clamp({ value: read(field, Number.isFinite), min, max });
  };
  // Compares without conversion, so the text 'true' is no valid switch.
  const choice = <Value>(field: CorvelaField, values: readonly Value[]) =>
    read<Value>(field, (value) => values.includes(value as Value));

  return {
    ...each(['basicOn', 'creativeOn', 'curvesOn', 'wheelsOn', 'hslOn', 'vignetteOn'], (field) =>
      choice(field, [true, false]),
    ),
    ...each(['inputLut', 'lookLut'], (field) => read<string>(field, (value) => typeof value === 'string')),
    ...each(['temperature', 'tint', 'exposure', 'contrast', 'saturation'], number),
    ...each(['highlights', 'shadows', 'whites', 'blacks'], number),
    look: choice('look', LOOK_IDS),
    ...each(['lookIntensity', 'fadedFilm', 'sharpen', 'vibrance', 'creativeSat'], number),
    ...each(['shadowTint', 'highlightTint'], (field) => read<string>(field, hexToRgb)),
    ...each([...TONE_CURVES, ...HSL_CURVES], (field): Curve => parseCurve(read(field, parseCurve)) ?? []),
    ...each(WHEELS, (wheel): WheelPosition => [number(`${wheel}X`), number(`${wheel}Y`)]),
    ...each(['wheelShadowsL', 'wheelMidtonesL', 'wheelHighlightsL'], number),
    ...each(['hslHue', 'hslHueRange', 'hslSatMin', 'hslLumaMin', 'hslLumaMax', 'hslSoft'], number),
    hslShowMask: choice(
      'hslShowMask',
      HSL_MASK_MODES.map(({ value }) => value),
    ),
    ...each(['hslDenoise', 'hslBlur', 'hslTemp', 'hslTint', 'hslSat', 'hslHueShift'], number),
    ...each(['vignetteAmount', 'vignetteMidpoint', 'vignetteRoundness', 'vignetteFeather'], number),
  };
}

export type CorvelaValues = Readonly<ReturnType<typeof readCorvelaValues>>;

/** The fields whose values are of this type. */
export type CorvelaFieldOf<Value> = {
  /**
   * Fields of another type map to never, which drops out of the union when the mapped type is
   * indexed by all its keys.
   */
  [Field in keyof CorvelaValues]: CorvelaValues[Field] extends Value ? Field : never;
}[keyof CorvelaValues] &
  CorvelaField;

/**
 * With nothing stored, each field takes its default. This runs while the module loads, so it must
 * stay below DEFINITIONS, and a field without a definition throws right there.
 */
export const CORVELA_DEFAULTS: CorvelaValues = readCorvelaValues({});

const BASIC = [
  'inputLut',
  'temperature',
  'tint',
  'exposure',
  'contrast',
  'highlights',
  'shadows',
  'whites',
  'blacks',
  'saturation',
] as const;
/**
 * lookIntensity is left out because it alone does not change the picture; the tints are checked
 * apart, with a tolerance.
 */
const CREATIVE = ['look', 'lookLut', 'fadedFilm', 'sharpen', 'vibrance', 'creativeSat'] as const;

/**
 * The tolerance is needed because no hex digit pair is exactly 0.5: 128 / 255 is 0.502 and 127 /
 * 255 is 0.498, and both count as neutral. Text that is no colour counts as neutral too.
 */
const isNeutralTint = (tint: string) =>
  hexToRgb(tint)?.every((value) => Math.abs(value - 0.5) < 0.003) ?? true;

export const hasWheels = (values: CorvelaValues): boolean =>
  values.wheelsOn &&
  WHEELS.some((wheel) => values[wheel].some((value) => Math.abs(value) > 1e-5) || values[`${wheel}L`] !== 0);

export const hasVignette = ({ vignetteOn, vignetteAmount }: CorvelaValues): boolean =>
  vignetteOn && Math.abs(vignetteAmount) >= 1e-4;

/** Whether the grade changes no pixel. */
export function isNeutralCorvela(values: CorvelaValues): boolean {
  // Only for fields holding text, numbers or booleans. Curves and wheel positions are new arrays
  // on each read, so they would differ from the defaults even with equal contents.
  const isChanged = (field: keyof CorvelaValues) => values[field] !== CORVELA_DEFAULTS[field];
  const isTinted = ![values.shadowTint, values.highlightTint].every(isNeutralTint);
  // A tone curve without points passes as identity. For an HSL curve a single point counts as a
  // change, even one at the middle height of 0.5.
  const isBent =
    TONE_CURVES.some((field) => !isIdentityCurve(values[field])) ||
    HSL_CURVES.some((field) => values[field].length > 0);
  // A group counts only while its switch is on. HSL has no test of its own values: switching it on
  // is enough to make the grade count as changed.
  return !(
    (values.basicOn && BASIC.some(isChanged)) ||
    (values.creativeOn && (CREATIVE.some(isChanged) || isTinted)) ||
    (values.curvesOn && isBent) ||
    hasWheels(values) ||
    values.hslOn ||
    hasVignette(values)
  );
}
