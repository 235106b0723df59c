/*
 * Checks the pricing, parsing and formatting rules against fixed inputs and exact results, bad
 * input included. The rules are plain functions, so the cases need no setup and no order.
 */
import { expect, test } from 'vitest';
import { creditPrice, formatTime, formatWon, marginOfPercent, marginPercent, readAmount } from './rules.ts';

test.each([
  [0.04, 1.5, 6],
  [0.0001, 1.5, 0.015],
  [0.145, 1, 15],
  [0.04, 0.9, 0],
  [Number.NaN, 1.5, 0],
])('a cost of %s at a margin of %s is %s credits', (cost, margin, credits) => {
  expect(creditPrice(cost, 1400, margin, 14)).toBe(credits);
});

// 30 percent gives 1 / 0.7, rounded to 1.43, and 1.43 reads back as 30.1: rounding keeps the pair
// from being exact inverses.
test('margin and percentage are read from each other', () => {
  expect([30, 0, 100, -1, Number.NaN].map(marginOfPercent)).toEqual([
    1.43,
    1,
    undefined,
    undefined,
    undefined,
  ]);
  expect([1.43, 1, Number.NaN].map(marginPercent)).toEqual([30.1, 0, 0]);
});

test('amounts, won and times', () => {
  expect(['1,000', ' -5', '12abc', '1,00', '1.5'].map(readAmount)).toEqual([1000, -5, 0, 0, 0]);
  expect([1500, 0, null].map(formatWon)).toEqual(['1,500원', '0원', '—']);
  // The first time is built from local parts, so the expected text holds in whatever zone the
  // tests run; the second names no zone.
  const times = [new Date(2026, 2, 7, 14, 5).toISOString(), '2026-03-07T14:05:59'];
  expect(times.map(formatTime)).toEqual(['2026-03-07 14:05', '2026-03-07 14:05']);
});
