import { expect, test } from 'vitest';
import type { Model, ModelControl } from '../../../lib/api/index.ts';
import {
  offeredParams,
  type Params,
  placePictures,
  restorableParams,
  sentParams,
  withPicturesPlaced,
} from './models.ts';
import { ratioTrack, typicalRatio } from './ratios.ts';
import { downloadName, ratioStyle } from './results.ts';

const controls: ModelControl[] = [
  { key: 'aspect_ratio', type: 'enum', label: '', options: ['1:1', '16:9'] },
  { key: 'duration', type: 'int', label: '', default: 8 },
  { key: 'seed', type: 'int', label: '' },
  { key: 'init_image', type: 'image', label: '' },
  { key: 'ref_images', type: 'images', label: '', max: 2 },
];

const settings = (capabilities: string[], params: Params, more?: Partial<Model>) => ({
  controls,
  params,
  model: { id: 'm', name: 'M', capabilities, ...more },
});

test.each([
  [settings(['seed', 'duration'], { seed: 0, duration: '', aspect_ratio: '1:1' }), { seed: 0 }],
  [settings(['init_image', 'ref_images'], { init_image: 'a', ref_images: ['b'] }), { ref_images: ['b'] }],
  [settings(['duration'], { duration: 8 }, { duration_snap: [5, 10] }), { duration: 5 }],
  [settings(['duration'], { duration: 3 }, { duration_snap: [5, 8] }), { duration: 8 }],
  [settings(['duration'], { duration: 10 }, { duration_snap: [5, 10] }), { duration: 10 }],
])('a model is sent what it takes, and the duration that is marked (%#)', (given, sent) => {
  expect(sentParams(given)).toEqual(sent);
});

test('choices that a model lacks go, and so do pictures that the library did not keep', () => {
  const square = { ctl: { aspect_ratio: { options: ['1:1'] } } };
  expect(offeredParams(settings([], { aspect_ratio: '16:9', seed: 1 }, square))).toEqual({ seed: 1 });
  const stored = {
    prompt: 'p',
    seed: 1,
    init_image: '<media omitted>',
    ref_images: ['a', '<media omitted 2>'],
    images: [null], // as an order keeps them
  };
  expect(restorableParams(stored)).toEqual({ seed: 1 });
});

test.each([
  [settings(['ref_images', 'init_image'], { ref_images: ['old'] }), { ref_images: ['old', 'a'] }],
  [settings(['init_image'], {}), { init_image: 'a' }],
  [settings(['start_frame', 'end_frame'], {}), { start_frame: 'a' }],
  [settings(['start_frame', 'end_frame'], { start_frame: 's' }), { end_frame: 'a' }],
  [settings(['start_frame', 'end_frame'], { start_frame: 's', end_frame: 'e' }), { start_frame: 'a' }],
  [settings(['prompt'], {}), undefined],
])('dropped pictures find their place (%#)', (given, placed) => {
  expect(placePictures(given, ['a', 'b'])).toEqual(placed);
});

test.each([
  [
    ['init_image', 'ref_images'],
    { seed: 1, init_image: 'a', ref_images: ['b'] },
    { seed: 1, ref_images: ['b', 'a'] },
  ],
  [['init_image'], { ref_images: ['a'] }, { init_image: 'a' }],
  [['start_frame', 'end_frame'], { start_frame: 'a', end_frame: 'b' }, { start_frame: 'a', end_frame: 'b' }],
  [['prompt'], { init_image: 'a' }, { init_image: 'a' }],
])("a step's pictures go where a model with %j is sent them", (capabilities, params, placed) => {
  expect(withPicturesPlaced(settings(capabilities, params))).toEqual(placed);
});

test('ratios run from tall to wide', () => {
  const track = ratioTrack(['9:16', '1:1', '16:9', '4:3'], '2:1', '16:9');
  expect(track).toEqual({
    sorted: ['9:16', '1:1', '4:3', '16:9'],
    current: '16:9',
    position: 3,
    ticks: [0, 1, 3],
    preview: { width: 68, height: 38 },
  });
  expect(['세로', '가로'].map((way) => typicalRatio(track.sorted, way))).toEqual(['9:16', '16:9']);
  expect(typicalRatio(['9:16', '16:9'], '정사각')).toBeUndefined();
  expect(ratioTrack(['9:16', '16:9'], '', undefined).ticks).toEqual([0, 1]);
});

test('a result has the shape that was asked for, and a harmless file name', () => {
  const shapes = ['16:9', '0:1', 'auto', undefined].map((aspect_ratio) => ratioStyle({ aspect_ratio }));
  expect(shapes).toEqual([16 / 9, undefined, undefined, undefined]);
  expect(downloadName({ type: 'image', prompt: ' ../고양이: cat-1? ' })).toBe('고양이 cat-1.png');
  expect(downloadName({ type: 'video', prompt: '🐈' })).toBe('zumble.mp4');
});
