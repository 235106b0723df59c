import { expect, test } from 'vitest';
import {
  floatToFrameRate,
  getFrameDuration,
  getRaisedProjectFpsForImportedMedia,
  STANDARD_FRAME_RATES,
} from './frame-rate.ts';
import {
  addMediaTime,
  clampMediaTime,
  lastFrameMediaTime,
  mediaTimeFromSeconds,
  parseMediaTimecode,
  roundFrameTime,
  roundMediaTime,
  snapSeekMediaTime,
} from './media-time.ts';

const rate = (numerator: number, denominator = 1) => ({ numerator, denominator });

test('a fraction of a tick is refused by name', () => {
  expect(() => addMediaTime({ a: 1, b: 0.5 })).toThrow(
    'addMediaTime(): expected an integer tick count, got 1.5',
  );
  expect(() => roundMediaTime({ time: Number.NaN })).toThrow('roundMediaTime()');
  expect(() => mediaTimeFromSeconds({ seconds: Number.POSITIVE_INFINITY })).toThrow(
    /mediaTimeFromSeconds.*Infinity/,
  );
});

test('ticks round away from zero, and zero has no sign', () => {
  expect([2.5, -2.5, -0.4].map((time) => roundMediaTime({ time }))).toEqual([3, -3, 0]);
  expect(clampMediaTime({ time: 5, min: 10, max: 0 })).toBe(10);
});

test('frame grid, seeks and timecodes come from the core', () => {
  const fps = rate(30000, 1001);
  expect(roundFrameTime({ time: 5000, fps })).toBe(4004);
  expect(snapSeekMediaTime({ time: 900_000, duration: 600_001, fps })).toBe(600_001);
  expect(lastFrameMediaTime({ duration: 4005, fps })).toBe(4004);
  expect(parseMediaTimecode({ timeCode: '00:00:01:00', format: 'HH:MM:SS:FF', fps: rate(30) })).toBe(120_000);
  expect(parseMediaTimecode({ timeCode: 'soon', format: 'HH:MM:SS:FF', fps })).toBeNull();
});

test.each([
  [29.97, 30000, 1001],
  [23.98, 24000, 1001],
  [24.005, 24, 1],
  [12, 12, 1],
  [12.5, 25, 2],
  [14.985, 2997, 200],
  [29.99, 2999, 100],
])('%d frames a second are %d/%d', (value, numerator, denominator) => {
  expect(floatToFrameRate(value)).toEqual({ numerator, denominator });
});

test('every standard rate has whole frames', () => {
  const ticks = STANDARD_FRAME_RATES.map((fps) => getFrameDuration({ fps }));
  expect(ticks).toEqual([5005, 5000, 4800, 4004, 4000, 2500, 2400, 2002, 2000, 1000]);
});

test('a faster film raises the project rate', () => {
  const raised = (currentFps: { numerator: number; denominator: number }, ...fps: number[]) =>
    getRaisedProjectFpsForImportedMedia({
      currentFps,
      importedAssets: [
        { type: 'image', fps: 240 },
        { type: 'video' },
        ...fps.map((one) => ({ type: 'video' as const, fps: one })),
      ],
    });
  expect(raised(rate(30), 24, 60)).toEqual(rate(60));
  expect(raised(rate(30), 30)).toBeNull();
  expect(raised(rate(30000, 1001), 30)).toEqual(rate(30));
});
