import { expect, test } from 'vitest';
import type { WaveformSummary } from '../../../audio/waveform.ts';
import { getBarFractionFromOutputAmplitude, getDbFromLinePos, getLinePosFromDb } from './volume-scale.ts';
import { buildWaveformBars } from './waveform-bars.ts';

test.each([
  [20, 0],
  [0, 68.391],
  [-6, 77.634],
  [-20, 90.05],
  [-60, 100],
])('the line for %d dB stands at %d percent, and back', (db, percent) => {
  expect(getLinePosFromDb({ db })).toBeCloseTo(percent, 2);
  expect(getDbFromLinePos({ percent: getLinePosFromDb({ db }) })).toBeCloseTo(db, 6);
});

test('a bar grows with the loudness one hears, from -40 dB to full scale', () => {
  const fractions = [0, 0.009, 0.1, 0.5, 1, 4].map((outputAmplitude) =>
    getBarFractionFromOutputAmplitude({ outputAmplitude }),
  );
  expect(fractions.map((fraction) => fraction.toFixed(4))).toEqual([
    '0.0000',
    '0.0000',
    '0.3536',
    '0.7829',
    '1.0000',
    '1.0000',
  ]);
});

/** One second in buckets of a tenth; only the third is loud. */
const summary: WaveformSummary = {
  sourceKey: 'media:a',
  sampleRate: 1000,
  totalSamples: 1000,
  bucketSize: 100,
  amplitudes: Float32Array.from({ length: 10 }, (_, bucket) => (bucket === 2 ? 0.5 : 0)),
};

/** 20 pixels a second: ten bars for the whole clip. */
const drawBars = (clip: { reversed?: boolean; gainSamples?: number[] }, left = 0) =>
  buildWaveformBars({
    summary,
    clip: { clipDurationSec: 1, sourceStartSec: 0, gainSamples: [], ...clip },
    left,
    right: 20,
    pixelsPerSecond: 20,
  });

const loudest = (bars: ReturnType<typeof drawBars>) => bars.findIndex(({ fraction }) => fraction > 0);

test('bars stand where the sound is, also in a reversed clip and in a part of the view', () => {
  expect(loudest(drawBars({}))).toBe(2);
  expect(loudest(drawBars({ reversed: true }))).toBe(7);
  expect(loudest(drawBars({}, 4))).toBe(0);
});

test('a volume that drives the sound past full scale is marked', () => {
  expect(drawBars({ gainSamples: [3.981, 3.981] })[2]).toEqual({ fraction: 1, isOverloaded: true });
  expect(drawBars({ gainSamples: [0, 0] }).every(({ fraction }) => fraction === 0)).toBe(true);
});
