import { expect, test } from 'vitest';
import { createShrinker } from './shrinker.ts';

// Four by two pixels: red on the left, green on the right.
const BRIGHTNESS = [81, 81, 145, 145, 81, 81, 145, 145];

test.for([
  ['I420', [...BRIGHTNESS, 90, 54, 240, 34]],
  ['NV12', [...BRIGHTNESS, 90, 240, 54, 34]],
] as const)('a frame in %s keeps its colours in their places', async ([format, bytes]) => {
  const colorSpace = {
    matrix: 'smpte170m',
    primaries: 'bt709',
    transfer: 'iec61966-2-1',
    fullRange: false,
  } as const;
  const frame = new VideoFrame(Uint8Array.from(bytes), {
    format,
    codedWidth: 4,
    codedHeight: 2,
    timestamp: 0,
    colorSpace,
  });
  const pixels = await createShrinker({ width: 2, height: 1 })(frame);
  frame.close();
  expect([...pixels.data].map((byte) => Math.round(byte / 25.5))).toEqual([10, 0, 0, 10, 0, 10, 0, 10]);
});
