/*
 * Checks the searches for silence and beats on small made-up summaries. summaryOf joins stretches
 * of constant peak, so expected times follow from adding up their lengths.
 */
import { expect, test } from 'vitest';
import { findBeats } from './find-beats.ts';
import { findSilentRanges, invertRanges } from './find-silence.ts';

/** Pairs of seconds and peak, in buckets of 10 ms. */
function summaryOf(...parts: [number, number][]) {
  const amplitudes = Float32Array.from(
    parts.flatMap(([seconds, peak]) => Array(Math.round(seconds * 100)).fill(peak)),
  );
  return { sourceKey: '', sampleRate: 100, bucketSize: 1, totalSamples: amplitudes.length, amplitudes };
}

test('pauses are those long and quiet enough, less their padding', () => {
  // The silence at 2 lasts only 0.3 seconds, and the peak of 0.01 from 3 to 4 is just not quiet
  // enough; 0.009 from 5 to 5.5 is.
  const summary = summaryOf([1, 0], [1, 0.5], [0.3, 0], [0.7, 0.5], [1, 0.01], [1, 0.5], [0.5, 0.009]);
  expect(findSilentRanges({ summary })).toEqual([
    { start: 0.08, end: expect.closeTo(0.92) },
    { start: 5.08, end: expect.closeTo(5.42) },
  ]);
});

test('what lies between ranges', () => {
  const ranges = [
    { start: -1, end: 1 },
    { start: 2, end: 3 },
    { start: 9, end: 12 },
  ];
  expect(invertRanges({ ranges, totalSeconds: 10 })).toEqual([
    { start: 1, end: 2 },
    { start: 3, end: 9 },
  ]);
  expect(invertRanges({ ranges, totalSeconds: 1 })).toEqual([]);
});

test('beats are sudden rises, not too close to the one before', () => {
  const beat = (seconds: number): [number, number][] => [
    [0.01, 0.9],
    [seconds - 0.01, 0.1],
  ];
  // Loud buckets start at 1, 1.2, 2 and 2.3. The second follows too soon, and the last step, from
  // 0.1 to 0.13, is too small.
  const summary = summaryOf([1, 0.1], ...beat(0.2), ...beat(0.8), ...beat(0.3), ...beat(1), [1, 0.13]);
  expect(findBeats({ summary })).toEqual([1, 2, 2.3].map((time) => expect.closeTo(time)));
});
