/*
 * Checks the time functions against the compiled core, through the same index that the app imports
 * from. Times are whole ticks, 120,000 to the second, so a frame at 30 per second lasts 4000. The
 * cases cover rounding to the frame grid, seeking, the last frame and timecodes both ways, with
 * undefined expected where there is no answer.
 */
import { expect, test } from 'vitest';
import {
  formatTimecode,
  lastFrameTime,
  mediaTimeFromSeconds,
  parseTimecode,
  roundToFrame,
  snappedSeekTime,
} from './index.ts';

const rate = (numerator: number, denominator = 1) => ({ numerator, denominator });
const NTSC = rate(30000, 1001);
const DAY = 86_400 * 120_000;

// At 30 frames per second 6000 and -2000 lie halfway, and the later start wins: 8000 and 0. At 7
// per second a frame lasts 17,142.86 ticks, so frame 1 begins at 17,143.
test.each([
  [5000, rate(30), 4000],
  [5000, NTSC, 4004],
  [6000, rate(30), 8000],
  [-2000, rate(30), 0],
  [-2001, rate(30), -4000],
  // The grid counts from each frame's index: whole-tick frames added up would drift.
  [100 * 120_000 + 1, rate(7), 100 * 120_000],
  [17_143, rate(7), 17_143],
  [DAY + 1, rate(23_123_456, 1_000_000), 10_368_002_084],
])('the frame nearest to %i at %o begins at %i', (time, at, start) => {
  expect(roundToFrame({ time, rate: at })).toBe(start);
});

test('what cannot be computed gives nothing', () => {
  expect(roundToFrame({ time: 5000, rate: rate(0) })).toBeUndefined();
  expect(roundToFrame({ time: Number.NaN, rate: rate(30) })).toBeUndefined();
  expect(mediaTimeFromSeconds({ seconds: Number.POSITIVE_INFINITY })).toBeUndefined();
  // The default form ends in a frame number, which needs a rate.
  expect(formatTimecode({ time: 0 })).toBeUndefined();
});

test('a seek stays on the grid and inside the film, and reaches its end', () => {
  // The film ends one tick after 10,000, the middle between 8000 and 12,000. So 9999 goes back to
  // 8000, and only times from the end on give 10,001.
  const seek = (time: number) => snappedSeekTime({ time, duration: 10_001, rate: rate(30) });
  expect([-500, 3000, 9999, 10_001, 99_999].map(seek)).toEqual([0, 4000, 8000, 10_001, 10_001]);
});

test('the last frame begins before the end', () => {
  const last = (duration: number) => lastFrameTime({ duration, rate: rate(30) });
  // A frame that would begin exactly at the end doesn't count: 4000 ticks hold just frame 0, while
  // 4001 reach into the next.
  expect([0, 1, 4000, 4001, 12_000].map(last)).toEqual([0, 0, 0, 4000, 8000]);
});

test.each([[rate(24000, 1001)], [rate(25)], [NTSC], [rate(60000, 1001)], [rate(120)], [rate(2997, 200)]])(
  'timecodes of ten minutes at %o read back as the same frames',
  (at) => {
    const seen = new Set<string>();
    for (let frame = 0; frame < (600 * at.numerator) / at.denominator; frame++) {
      const time = Math.round((frame * 120_000 * at.denominator) / at.numerator);
      const timeCode = formatTimecode({ time, rate: at }) ?? '';
      if (parseTimecode({ timeCode, format: 'HH:MM:SS:FF', rate: at }) !== time)
        expect.fail(`frame ${frame}: ${timeCode}`);
      seen.add(timeCode);
    }
    // Each frame needs a timecode of its own. Ten minutes of NTSC are 17,982.02 frames, so the
    // loop runs from 0 to 17,982 and the set must hold 17,983.
    expect(seen.size).toBe(Math.ceil((600 * at.numerator) / at.denominator));
  },
);

test('timecodes in their three forms', () => {
  const time = (2 * 3600 + 3 * 60 + 4) * 120_000 + 8000;
  expect(formatTimecode({ time, rate: rate(30) })).toBe('02:03:04:02');
  expect(formatTimecode({ time, format: 'HH:MM:SS' })).toBe('02:03:04');
  expect(formatTimecode({ time, format: 'MM:SS' })).toBe('123:04');
  // Off the grid the seconds still tell the real time.
  expect(formatTimecode({ time: 5 * 120_000, rate: NTSC })).toBe('00:00:05:00');
});

// "2:15" is 2 × 120,000 + 15 × 4000 = 300,000 ticks. "0:30" fails because frames count from 0 to
// 29 here, and "1:75:00" because only the first field may pass 59.
test.each([
  ['2:15', 300_000],
  ['15', 60_000],
  ['90:00', 90 * 120_000],
  ['1:75:00', undefined],
  ['0:30', undefined],
  ['1:2:3:4:5', undefined],
  ['abc', undefined],
  ['-1:00', undefined],
  ['', undefined],
])('typed %j means %s', (timeCode, time) => {
  expect(parseTimecode({ timeCode, format: 'HH:MM:SS:FF', rate: rate(30) })).toBe(time);
});
