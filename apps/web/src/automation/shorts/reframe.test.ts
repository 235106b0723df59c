/*
 * Checks the way from face samples to a framed clip: smoothing the path, holding framings, finding
 * the heaviest crop, and turning all this into scale and position. Faces are sampled five times a
 * second and move sideways only. The expected positions are pixels of a canvas 1080 wide, counted
 * from its middle.
 */
import { expect, test } from 'vitest';
import { clip, seconds } from '../../../testing/editor.ts';
import { bestCropCenter, planHoldSegments, smoothFocusPath } from './focus.ts';
import { reframeShort } from './reframe.ts';

/** Five a second, from pairs of seconds and place; null where there is no face. */
const samplesOf = (...parts: [number, number | null][]) =>
  parts
    .flatMap(([seconds, x]) => Array<number | null>(seconds * 5).fill(x))
    .map((x, index) => ({ time: index / 5, x: x ?? 0.5, y: 0.5, found: x !== null }));

test('a face that sits still is not followed through gaps and outliers', () => {
  // Fifteen of the 20 samples have a face, hence 0.75. The single 0.9 is outvoted by its
  // neighbours in the median.
  const samples = samplesOf([1, null], [1, 0.3], [0.2, 0.9], [1.8, 0.3]);
  expect(smoothFocusPath({ samples })).toEqual({
    mode: 'stationary',
    points: [{ time: 0, x: 0.3, y: 0.5 }],
    coverage: 0.75,
  });
});

test('the framing changes only for a move that lasts', () => {
  // The first move strays for less than 2 s before 0.35 comes back within 0.12 of the hold. The
  // second lasts, and its framing dates from its first sample, at 6 s.
  const samples = samplesOf([3, 0.3], [1.8, 0.7], [1.2, 0.35], [3, 0.7]);
  expect(planHoldSegments({ samples }).map(({ time, x }) => [time, x])).toEqual([
    [0, 0.3],
    [6, 0.7],
  ]);
});

test.for([
  [[], 0.5],
  [Array(10).fill(1), 0.5],
  [[...Array(9).fill(0), 1], 0.85],
] as const)('the best crop of %j', ([columns, center]) => {
  // Even columns give the best crop just its 30% share, so the middle stays. The lone weight is
  // held by columns 7 to 9, with the centre at 8.5 ÷ 10.
  expect(bestCropCenter({ columns, cropFraction: 0.3 })).toBe(center);
});

const reframe = (samples: ReturnType<typeof samplesOf>, focus: 'auto' | 'center' = 'auto') =>
  reframeShort({
    element: clip('a', { from: 0, to: 10 }),
    canvas: { width: 1080, height: 1920 },
    focus,
    track: {
      source: { width: 1920, height: 1080 },
      samples,
      faceCoverage: samples.filter(({ found }) => found).length / samples.length,
      saliencyColumns: samples.map(({ time }) => ({ time, columns: [0, 0, 0, 0, 0, 0, 1, 1, 1, 0] })),
    },
  });

test('a short jumps from face to face, and shows no edge', () => {
  // Smoothing delays the jump: at 5 s the path is at 0.49, still within 0.12 of the hold, and at
  // 5.2 s at about 0.57, where the new framing begins.
  const { element, reframe: kind } = reframe(samplesOf([5, 0.4], [5, 1]));
  expect(kind).toBe('faces');
  expect(element.params).toMatchObject({
    'transform.scaleY': expect.closeTo(1920 / 607.5),
    'transform.positionX': 341,
  });
  // The picture is 3413 wide: it may move by (3413 − 1080) ÷ 2.
  expect(element.animations?.['transform.positionX']).toMatchObject({
    keys: [
      { time: 0, value: 341, segmentToNext: 'step' },
      { time: seconds(5.2), value: -1166 },
    ],
  });
});

test('without enough faces it shows what stands out, unless told to keep to the middle', () => {
  // Two faces in 50 samples are 4%, below the tenth that is needed. The crop then centres on
  // columns 6 to 8, at 0.75, and (0.5 − 0.75) × 3413 gives −853.
  const samples = samplesOf([0.4, 0.1], [9.6, null]);
  const placed = (position: number) => ({ params: { 'transform.positionX': position } });
  expect(reframe(samples)).toMatchObject({ reframe: 'subject', element: placed(-853) });
  expect(reframe(samples, 'center')).toMatchObject({ reframe: 'center', element: placed(0) });
});
