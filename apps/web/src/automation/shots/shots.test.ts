import { expect, test } from 'vitest';
import { findSceneCuts, readSamples, rgbToHsv, toSignature } from './color-cuts.ts';
import { pickCuts } from './model-cuts.ts';
import { cutsToRanges } from './shot-ranges.ts';

// Between greys the distance is a third of the difference: 255 is 0.33, 100 is 0.13.
test.for([
  { it: 'a moderate change that stands out', greys: [0, 0, 0, 0, 100, 100, 100], cuts: [0.8] },
  { it: 'a slight one', greys: [0, 0, 0, 0, 60, 60, 60], cuts: [] },
  { it: 'moderate ones all the time', greys: [0, 100, 0, 100, 0, 100, 0], cuts: [] },
  { it: 'large ones all the time', greys: [0, 255, 0, 255, 0, 255, 0, 255], cuts: [0.6, 1.2] },
])('cuts by colours: $it', ({ greys, cuts }) => {
  const frames = greys.map((grey, index) => toSignature(index / 5, [grey, grey, grey, 255]));
  expect(findSceneCuts({ frames })).toEqual(cuts);
});

test.for([
  [0.64, 25],
  [0.72, 25],
  [0.8, 25],
  [0.75, 120],
] as const)(
  'a cut at %s s between two samples is found to the frame, of %i a second',
  async ([change, fps]) => {
    const readFrame = async (time: number) => {
      const frame = Math.floor(time * fps + 1e-6);
      const grey = frame / fps < change ? 20 + frame / 9 : 200 - frame / 9;
      return { signature: toSignature(frame / fps, [grey, grey, grey, 255]), end: (frame + 1) / fps };
    };
    const samples = await readSamples({ durationSeconds: 1.5, readFrame });
    expect(samples.map(({ time }) => time)).toEqual([0, 1, 2, 3, 4, 5, 6, 7].map((index) => index * 0.2));
    expect(findSceneCuts({ frames: samples })).toEqual([0.8]);
    expect(samples[4]?.changeTime).toBe(change);
  },
);

test('hue runs round a circle', () => {
  expect(rgbToHsv({ r: 255, g: 0, b: 255 })).toEqual({ h: expect.closeTo(5 / 6), s: 1, v: 1 });
  const cutsTo = (rgb: number[]) =>
    findSceneCuts({ frames: [toSignature(0, [255, 9, 0, 0]), toSignature(1, [...rgb, 0])] });
  expect([cutsTo([255, 0, 9]), cutsTo([0, 255, 255])]).toEqual([[], [1]]);
});

test('cuts by the model: after the likeliest frame of a transition, and never too close', () => {
  const likely: Record<number, number> = { 2: 1, 9: 0.6, 10: 0.9, 11: 0.9, 14: 1, 20: 0.5, 26: 1 };
  const probabilities = Array.from({ length: 30 }, (_, frame) => likely[frame] ?? 0);
  expect(pickCuts({ probabilities, sampleFps: 10, durationSeconds: 3 })).toEqual([1.1]);
});

test('shots cover the clip, and a short last one joins the one before', () => {
  expect(cutsToRanges({ cuts: [9.7, 4, 0, 2, 4, 12], totalSeconds: 10 })).toEqual([
    { start: 0, end: 2 },
    { start: 2, end: 4 },
    { start: 4, end: 10 },
  ]);
});
