import { expect, test } from 'vitest';
import { evaluateMathExpression } from './math-expression.ts';
import { formatNumberForDisplay, getFractionDigitsForStep, snapToStep } from './numbers.ts';

test.each([
  ['2+3*4', 14],
  ['(2+3)*4', 20],
  ['2*-3', -6],
  ['--2', 2],
  ['8-2-1', 5],
  ['16/4/2', 2],
  [' 1.5 + 1. ', 2.5],
  ['1/0', null],
  ['1/(1/0)', null],
  ['.5', null],
  ['1.2.3', null],
  ['+2', null],
  ['1 2', null],
  ['(2', null],
  ['2)', null],
  ['2^3', null],
  ['1e3', null],
  ['', null],
  ['('.repeat(100_000), null],
])('the field reads %s as %s', (input, value) => {
  expect(evaluateMathExpression({ input })).toBe(value);
});

test('values snap to the step without binary dust', () => {
  expect(snapToStep({ value: 0.29, step: 0.1 })).toBe(0.3);
  expect(snapToStep({ value: 1.234, step: 0.05 })).toBe(1.25);
  expect(snapToStep({ value: 7.3, step: 0 })).toBe(7.3);
  expect(getFractionDigitsForStep({ step: 0.0000001 })).toBe(7);
});

test.each([
  [{ value: 1.5 }, '1.5'],
  [{ value: 0.1234567 }, '0.123457'],
  [{ value: -0.0000001 }, '0'],
  [{ value: 1.5, fractionDigits: 2 }, '1.50'],
  [{ value: 2.25, fractionDigits: 1 }, '2.3'],
  [{ value: -0.4, fractionDigits: 0 }, '0'],
  [{ value: 2, minFractionDigits: 1 }, '2.0'],
  [{ value: 100, maxFractionDigits: 0 }, '100'],
])('%o is shown as %s', (input, text) => {
  expect(formatNumberForDisplay(input)).toBe(text);
});
