/** How a number is written in the panel, how fast it is dragged, and what may be typed for it. */
import { evaluateMathExpression } from '../../../lib/math-expression.ts';
import { clamp, getFractionDigitsForStep, snapToStep } from '../../../lib/numbers.ts';
import type { ParamDefinition } from '../../../model/params/types.ts';

export interface DisplaySpec {
  /** The stored value times this is the shown one. */
  readonly multiplier: number;
  readonly suffix: string;
  readonly fractionDigits: number;
  /** In shown units. */
  readonly stepPerPixel: number;
}

/** Stored as fractions, shown as percents. */
const FRACTIONS =
  /^(transform\.scale|crop\.|opacity|mosaic\.(x|y|width|height)|chroma\.(similarity|smoothness|spill))/;

function unitOf({ key, unit, displayMultiplier = 1 }: ParamDefinition) {
  if (FRACTIONS.test(key)) {
    return { multiplier: 100, suffix: '%', fractionDigits: key.startsWith('crop.') ? 1 : 0 };
  }
  const multiplier = displayMultiplier;
  if (unit === 'percent') return { multiplier, suffix: '%' };
  if (key === 'transform.rotate') return { multiplier, suffix: '°', fractionDigits: 1 };
  if (key === 'volume') return { multiplier, suffix: 'dB', fractionDigits: 1 };
  return { multiplier, suffix: '' };
}

/** Range and step of a definition with a multiplier of its own are in shown units already. */
const toShown = ({ displayMultiplier }: ParamDefinition, { multiplier }: { multiplier: number }) =>
  displayMultiplier === undefined ? multiplier : 1;

export function displaySpecFor({ param }: { param: ParamDefinition }): DisplaySpec {
  const unit = unitOf(param);
  const step = (param.step ?? 1) * toShown(param, unit);
  return {
    fractionDigits: getFractionDigitsForStep({ step }),
    stepPerPixel: Math.max(step, 0.5),
    ...unit,
  };
}

export const formatDisplay = ({ value, spec }: { value: number; spec: DisplaySpec }): string =>
  Number.isFinite(value) ? value.toFixed(spec.fractionDigits).replace(/^-(0(\.0+)?)$/, '$1') : '0';

export const looksLikeExpression = (text: string) => /[+*/]|.-/.test(text);

/** A number or a sum, as the decimal that it begins with; null when it is neither. */
function readNumber(input: { text: string }): number | null {
  const text = input.text.trim();
  if (looksLikeExpression(text)) {
    return evaluateMathExpression({ input: text });
  }
  const value = Number.parseFloat(text);
  return Number.isFinite(value) ? value : null;
}

/** What was typed as a valid value, in shown units. */
export function parseDisplay(input: {
  text: string;
  param: ParamDefinition;
  spec: DisplaySpec;
}): number | null {
  const { text, param, spec } = input;
  const value = readNumber({ text });
  if (value === null) return null;
  const factor = toShown(param, spec);
  const { min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY, step = 0 } = param;
  return clamp({
    value: snapToStep({ value, step: step * factor }),
    min: min * factor,
    max: max * factor,
  });
}
