import { expect, test } from 'vitest';
import { formatElapsed, shortDate } from './times.ts';

test('times are written short', () => {
  expect([7, 750].map(formatElapsed)).toEqual(['0:07', '12:30']);
  const dates = ['2026-03-07T09:05', '2024-12-31T12:00', 'soon', undefined];
  expect(dates.map((time) => shortDate(time, new Date(2026, 5)))).toEqual(['3.7 9:05', '2024.12.31', '', '']);
});
