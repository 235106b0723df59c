/** Numbers as people type and read them in fields. */

export const clamp = ({ value, min, max }: { value: number; min: number; max: number }): number =>
  Math.max(min, Math.min(max, value));

export const clamp01 = (value: number): number => clamp({ value, min: 0, max: 1 });

export const greatestCommonDivisor = (a: number, b: number): number =>
  b === 0 ? a : greatestCommonDivisor(b, a % b);

/** The decimals that a step asks for: 2 for 0.01. */
export function getFractionDigitsForStep({ step }: { step: number }): number {
  const text = String(step).toLowerCase();
  const exponent = text.split('e-')[1];
  return exponent === undefined ? (text.split('.')[1]?.length ?? 0) : Number(exponent);
}

/** The nearest multiple of the step, without the binary dust of 0.1 + 0.2. */
export function snapToStep({ value, step }: { value: number; step: number }): number {
  if (step <= 0) return value;
  return Number((Math.round(value / step) * step).toFixed(getFractionDigitsForStep({ step })));
}

export const isNearlyEqual = (input: { leftValue: number; rightValue: number; epsilon?: number }): boolean =>
  Math.abs(input.leftValue - input.rightValue) <= (input.epsilon ?? 0.0001);

/** `fractionDigits` fixes the decimals; without it, zeros at the end are dropped down to the minimum. */
export function formatNumberForDisplay(input: {
  value: number;
  fractionDigits?: number;
  minFractionDigits?: number;
  maxFractionDigits?: number;
}): string {
  const { value, fractionDigits, minFractionDigits = 0, maxFractionDigits = 6 } = input;
  const digits = Math.max(0, fractionDigits ?? maxFractionDigits);
  const keep = clamp({ value: fractionDigits ?? minFractionDigits, min: 0, max: digits });
  const text = value.toFixed(digits);
  const [integer = '', decimals = ''] = (Number(text) === 0 ? text.replace('-', '') : text).split('.');
  const fraction = decimals.slice(0, keep) + decimals.slice(keep).replace(/0+$/, '');
  return fraction ? `${integer}.${fraction}` : integer;
}

/** A stored value as a number, where it is one. */
export const readNumber = (value: unknown, fallback: number): number =>
  Number.isFinite(value) ? Number(value) : fallback;

export const twoDigits = (value: number): string => String(value).padStart(2, '0');
