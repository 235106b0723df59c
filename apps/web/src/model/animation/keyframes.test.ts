import { describe, expect, test } from 'vitest';
import { key } from '../../../testing/keyframes.ts';
import type { ParamDefinition } from '../params/types.ts';
import { getChannelValueAtTime, normalizeScalarChannel } from './channels.ts';
import { formatLinearRgba, parseColorToLinearRgba } from './colors.ts';
import {
  cloneAnimations,
  removeElementKeyframe,
  retimeElementKeyframe,
  updateScalarKeyframeCurve,
  upsertPathKeyframe,
} from './keyframes.ts';
import { coerceParamValue, getParamChannelLayout } from './param-channels.ts';
import { clampAnimationsToDuration, splitAnimationsAtTime } from './split.ts';
import type { ElementAnimations, KeyframeInterpolation, LeafChannel, ScalarChannel } from './types.ts';

const at = (channel: LeafChannel, time: number) =>
  getChannelValueAtTime({ channel, time, fallbackValue: -1 });
const channelOf = (animations: ElementAnimations | undefined, path = 'opacity') =>
  animations?.[path] as ScalarChannel;

const curved: ScalarChannel = {
  keys: [
    key(0, 0, { segmentToNext: 'bezier', rightHandle: { dt: 40_000, dv: 0 } }),
    key(120_000, 100, { leftHandle: { dt: -40_000, dv: 0 } }),
  ],
};

describe('the value of a channel', () => {
  test.each([
    ['a single key holds everywhere', { keys: [key(100, 7)] }, [0, 100, 900], [7, 7, 7]],
    [
      'a step waits for the next key',
      { keys: [key(0, 0, { segmentToNext: 'step' as const }), key(1000, 10)] },
      [999, 1000],
      [0, 10],
    ],
    [
      'the line goes on where it is asked to',
      {
        keys: [key(0, 0), key(1000, 10)],
        extrapolation: { before: 'hold' as const, after: 'linear' as const },
      },
      [-500, 500, 2000],
      [0, 5, 20],
    ],
    [
      'of two keys at one time the first gives the value, the second starts the next segment',
      { keys: [key(0, 0), key(100, 10), key(100, 50, { id: 'second' }), key(200, 60)] },
      [100, 150],
      [10, 55],
    ],
    ['a curve follows its handles', curved, [0, 120_000], [0, 100]],
  ])('%s', (_, channel, times, values) => {
    expect(times.map((time) => at(channel, time))).toEqual(values);
  });

  test('curves', () => {
    expect(at(curved, 30_000)).toBeCloseTo(15.625, 3);
    const plain = { keys: [key(0, 0, { segmentToNext: 'bezier' }), key(120_000, 100)] };
    expect(at(plain, 30_000)).toBeCloseTo(25, 3);
  });

  test('texts and switches start from the base value', () => {
    const channel = { keys: [{ id: 'a', time: 100, value: 'left' }] };
    const value = (time: number) => getChannelValueAtTime({ channel, time, fallbackValue: 'center' });
    expect([value(99), value(100)]).toEqual(['center', 'left']);
    expect(getChannelValueAtTime({ channel, time: 100, fallbackValue: 5 })).toBe(5);
  });

  test('handles end at the neighbouring keys', () => {
    const wide = { dt: 900, dv: 5 };
    const keys = [
      key(100, 0, { leftHandle: wide, rightHandle: wide }),
      key(0, 0, { leftHandle: wide, rightHandle: wide }),
    ];
    expect(normalizeScalarChannel({ channel: { keys } }).keys).toEqual([
      key(0, 0, { rightHandle: { dt: 100, dv: 5 } }),
      key(100, 0, { leftHandle: { dt: 0, dv: 5 } }),
    ]);
  });
});

test('colours pass through linear light and come back as hex text', () => {
  const rgba = parseColorToLinearRgba({ color: 'rgb(255 0 0 / 50%)' });
  expect(rgba).toEqual({ r: 1, g: 0, b: 0, a: 0.5 });
  expect(formatLinearRgba({ color: { r: 2, g: 0, b: -1, a: 1 } })).toBe('#ff0000');
  expect(formatLinearRgba({ color: { r: 1, g: 0.5, b: 0, a: 0.5 } })).toBe('#ffbc0080');
  expect(['abc', 'no colour', ''].map((color) => parseColorToLinearRgba({ color }))).toEqual([
    null,
    null,
    null,
  ]);
});

const param = (fields: Partial<ParamDefinition>): ParamDefinition => ({
  key: 'x',
  label: 'x',
  type: 'number',
  default: 0,
  ...fields,
});

test.each([
  [{ min: 0, max: 1, step: 0.01 }, 0.126, 0.13],
  [{ min: 0, max: 1, step: 0.01 }, 5, 1],
  [{ min: 0, max: 100, step: 1, displayMultiplier: 100 }, 0.126, 0.13],
  [{ min: 0, max: 100, step: 1, displayMultiplier: 100 }, 7, 1],
  [{ min: 1, step: 1 }, 1e6, 1e6],
  [{ min: 0, step: 1 }, Number.NaN, null],
  [{ min: 0, step: 1 }, '5', null],
  [{ type: 'boolean' as const }, 1, null],
  [{ type: 'select' as const, options: [{ value: 'a', label: 'A' }] }, 'a', 'a'],
  [{ type: 'select' as const, options: [{ value: 'a', label: 'A' }] }, 'b', null],
])('a parameter %o takes %s as %s', (fields, value, result) => {
  expect(coerceParamValue({ param: param(fields), value })).toBe(result);
});

const upsert = (
  animations: ElementAnimations | undefined,
  change: {
    time: number;
    value: number | string;
    interpolation?: KeyframeInterpolation;
    keyframeId?: string;
  },
  definition = param({ min: 0, max: 1, step: 0.01 }),
) =>
  upsertPathKeyframe({
    animations,
    propertyPath: 'opacity',
    channelLayout: getParamChannelLayout({ param: definition }),
    coerceValue: ({ value }) => coerceParamValue({ param: definition, value }),
    ...change,
  });

describe('setting a keyframe', () => {
  test('a key at the same time is changed, not doubled, and keeps its curve', () => {
    const animations = { opacity: curved };
    const changed = channelOf(upsert(animations, { time: 0, value: 0.507 }));
    expect(changed.keys).toHaveLength(2);
    expect(changed.keys[0]).toEqual({ ...curved.keys[0], value: 0.51 });
    expect(channelOf(upsert(animations, { time: 0, value: 1, interpolation: 'hold' })).keys[0]).toMatchObject(
      {
        segmentToNext: 'step',
        rightHandle: { dt: 40_000 },
      },
    );
  });

  test('a known key moves, and its neighbours keep the order of time', () => {
    const moved = channelOf(upsert({ opacity: curved }, { time: 200_000, value: 1, keyframeId: '0' }));
    expect(moved.keys.map(({ id, time }) => [id, time])).toEqual([
      ['120000', 120_000],
      ['0', 200_000],
    ]);
  });

  test('the channels of a colour share the id of the key', () => {
    const color = param({ type: 'color' });
    const animations = upsert(undefined, { time: 0, value: '#ff0000' }, color);
    const channels = animations?.opacity as unknown as Record<string, ScalarChannel>;
    expect(Object.entries(channels).map(([name, { keys }]) => [name, keys[0]?.value])).toEqual([
      ['r', 1],
      ['g', 0],
      ['b', 0],
      ['a', 1],
    ]);
    expect(new Set(Object.values(channels).map(({ keys }) => keys[0]?.id)).size).toBe(1);
    const copy = cloneAnimations({ animations, shouldRegenerateKeyframeIds: true })?.opacity;
    const ids = Object.values(copy as unknown as typeof channels).map(({ keys }) => keys[0]?.id);
    expect(new Set(ids).size).toBe(1);
    expect(ids[0]).not.toBe(channels.r?.keys[0]?.id);
    expect(upsert(animations, { time: 0, value: 'no colour' }, color)).toBe(animations);
  });

  test('what is no value of the parameter changes nothing', () => {
    const animations = { opacity: curved };
    expect(upsert(animations, { time: 0, value: 'half' })).toBe(animations);
  });
});

test('the last key takes the whole record with it', () => {
  const animations: ElementAnimations = { opacity: { keys: [key(0, 1)] } };
  const remove = { animations, propertyPath: 'opacity' };
  expect(removeElementKeyframe({ ...remove, keyframeId: 'other' })).toBe(animations);
  expect(removeElementKeyframe({ ...remove, keyframeId: '0' })).toBeUndefined();
});

test('a key that passes its neighbour takes handles that fit', () => {
  const keys = [key(0, 0, { rightHandle: { dt: 500, dv: 0 } }), key(1000, 1), key(1100, 2)];
  const moved = retimeElementKeyframe({
    animations: { opacity: { keys } },
    propertyPath: 'opacity',
    keyframeId: '0',
    time: 1050,
  });
  expect(channelOf(moved).keys.map(({ id }) => id)).toEqual(['1000', '0', '1100']);
  expect(channelOf(moved).keys[1]?.rightHandle).toEqual({ dt: 50, dv: 0 });
});

test('a curve patch removes a handle only when told to', () => {
  const patch = (change: object) =>
    channelOf(
      updateScalarKeyframeCurve({
        animations: { opacity: curved },
        propertyPath: 'opacity',
        componentKey: 'value',
        keyframeId: '0',
        patch: change,
      }),
    ).keys[0];
  expect(patch({ segmentToNext: 'step' })).toEqual({ ...curved.keys[0], segmentToNext: 'step' });
  expect(patch({ rightHandle: null })).not.toHaveProperty('rightHandle');
});

describe('cutting a clip', () => {
  const split = (data: LeafChannel, splitTime: number) => {
    const halves = splitAnimationsAtTime({ animations: { opacity: data }, splitTime });
    return [halves.leftAnimations, halves.rightAnimations].map((one) => channelOf(one));
  };

  const straight = { keys: [key(1000, 0), key(2000, 10)] };
  const step = { keys: [key(1000, 0, { segmentToNext: 'step' as const }), key(2000, 10)] };
  const uneven: ScalarChannel = {
    keys: [
      key(0, 3, { segmentToNext: 'bezier', rightHandle: { dt: 90_000, dv: 40 } }),
      key(120_000, 100, { segmentToNext: 'bezier', leftHandle: { dt: -10_000, dv: -90 } }),
      key(200_000, 0),
    ],
  };

  test.each([
    ['before the first key', straight, 400, 3000],
    ['between keys', straight, 1400, 3000],
    ['on a key', straight, 2000, 3000],
    ['after the last key', straight, 2500, 3000],
    ['in a step', step, 1400, 3000],
    ['in a curve', uneven, 50_001, 240_000],
    ['in the next curve', uneven, 163_333, 240_000],
  ])('%s, both halves show what the whole one showed', (_, channel, cut, duration) => {
    const [left, right] = split(channel, cut) as [ScalarChannel, ScalarChannel];
    for (let time = 0; time <= duration; time += duration / 100) {
      const value = time < cut ? at(left, time) : at(right, time - cut);
      expect(Math.abs(value - at(channel, time))).toBeLessThan(0.01);
    }
  });

  test('the keys at the cut hold the value there', () => {
    const [left, right] = split({ keys: [key(0, 0), key(1000, 10)] }, 400);
    expect(left?.keys.at(-1)).toMatchObject({ time: 400, value: 4 });
    expect(right?.keys.map(({ time, value }) => [time, value])).toEqual([
      [0, 4],
      [600, 10],
    ]);
  });

  test('a switch neither turns on early nor off again', () => {
    const channel = { keys: [{ id: 'a', time: 500, value: true }] };
    const [early, late] = [split(channel, 200), split(channel, 700)];
    const value = (one: LeafChannel | undefined, time: number) =>
      getChannelValueAtTime({ channel: one, time, fallbackValue: false });
    expect([value(early[0], 200), value(early[1], 0), value(early[1], 300)]).toEqual([false, false, true]);
    expect([value(late[0], 600), value(late[1], 0)]).toEqual([true, true]);
  });

  test('a shorter clip loses the keys beyond its end, a longer one none', () => {
    const animations = { opacity: { keys: [key(0, 0), key(1000, 10)] } };
    const clamp = (duration: number) => clampAnimationsToDuration({ animations, duration });
    expect(channelOf(clamp(500)).keys.map(({ time, value }) => [time, value])).toEqual([
      [0, 0],
      [500, 5],
    ]);
    expect(clamp(1000)).toBe(animations);
    expect(clamp(0)).toBeUndefined();
  });
});
