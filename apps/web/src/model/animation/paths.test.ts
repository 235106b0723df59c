import { describe, expect, test } from 'vitest';
import { key } from '../../../testing/keyframes.ts';
import { buildDefaultEffectInstance, registerDefaultEffects } from '../effects/registry.ts';
import {
  buildEffectElement,
  buildElementFromMedia,
  buildGraphicElement,
  buildTextElement,
} from '../elements/builders.ts';
import type { GraphicElement, TextElement, TrackElement } from '../elements/types.ts';
import {
  getCurveHandlesForNormalizedCubicBezier,
  getEditableScalarChannels,
  getNormalizedCubicBezierForScalarSegment,
  getScalarKeyframeContext,
} from './curves.ts';
import { isAnimationPath, parseEffectParamPath, parseGraphicParamPath } from './paths.ts';
import { getElementKeyframes, getKeyframeById } from './queries.ts';
import { resolveAnimationTarget } from './targets.ts';
import type { ElementAnimations, ScalarChannel, ScalarKeyframe } from './types.ts';
import {
  getElementLocalTime,
  resolveAnimationPathValueAtTime,
  resolveEffectParamsAtTime,
  resolveNumberAtTime,
  resolveTransformAtTime,
} from './values.ts';

const scalar = (...keys: ScalarKeyframe[]): ScalarChannel => ({ keys });

test.each([
  ['transform.rotate', true],
  ['transform.flipX', false],
  ['fontSize', false],
  ['params.sides', true],
  ['effects.a.params.intensity', true],
  ['effects.a', false],
])('%s is offered to keyframes: %s', (path, isOffered) => {
  expect(isAnimationPath(path)).toBe(isOffered);
});

test('paths come apart at the first separator', () => {
  const effect = (propertyPath: string) => parseEffectParamPath({ propertyPath });
  expect(effect('effects.abc.params.x.params.y')).toEqual({ effectId: 'abc', paramKey: 'x.params.y' });
  expect([effect('effects..params.x'), effect('effects.a.params.'), effect('opacity')]).toEqual([
    null,
    null,
    null,
  ]);
  expect(parseGraphicParamPath({ propertyPath: 'params.' })).toBeNull();
});

describe('values at a time', () => {
  const color: ElementAnimations = {
    color: { r: scalar(key(0, 1)), g: scalar(key(0, 0)), b: scalar(key(0, 0)), a: scalar(key(0, 1)) },
    opacity: scalar(key(0, 0), key(100, 1)),
  };
  const at = (propertyPath: string, fallbackValue: string | number, animations = color) =>
    resolveAnimationPathValueAtTime({ animations, propertyPath, localTime: 50, fallbackValue });

  test('a value without fitting keys is the base value', () => {
    expect([at('opacity', 1), at('opacity', 'text'), at('volume', 3)]).toEqual([0.5, 'text', 3]);
    expect([at('color', 'blue'), at('color', 'no colour')]).toEqual(['#ff0000', 'no colour']);
    const { r, g, b } = color.color as unknown as Record<'r' | 'g' | 'b', ScalarChannel>;
    expect(at('color', 'blue', { color: { r, g, b } })).toBe('blue');
  });

  test('time stays within the element', () => {
    const local = (timelineTime: number) =>
      getElementLocalTime({ timelineTime, elementStartTime: 100, elementDuration: 50 });
    expect([0, 120, 500].map(local)).toEqual([0, 20, 50]);
    const early = { animations: { opacity: scalar(key(-100, 0), key(0, 1)) }, localTime: -50 };
    expect(resolveNumberAtTime({ ...early, baseValue: 0, propertyPath: 'opacity' })).toBe(1);
  });

  test('a transform moves, and never flips', () => {
    const baseTransform = {
      position: { x: 5, y: 6 },
      scaleX: 1,
      scaleY: 1,
      rotate: 0,
      flipX: true,
      flipY: false,
    };
    const animations = { 'transform.positionX': scalar(key(0, 0), key(100, 10)) };
    const transform = resolveTransformAtTime({ baseTransform, animations, localTime: 20 });
    expect(transform).toEqual({ ...baseTransform, position: { x: 2, y: 6 } });
  });

  test('an effect keeps the values that are not animated', () => {
    const animations = { 'effects.a.params.x': scalar(key(0, 7)) };
    const resolve = (effectId: string) =>
      resolveEffectParamsAtTime({ effectId, params: { x: 1, y: 2 }, animations, localTime: 0 });
    expect([resolve('a'), resolve('b')]).toEqual([
      { x: 7, y: 2 },
      { x: 1, y: 2 },
    ]);
  });
});

test('the timeline lists one key for each time of a path', () => {
  const animations: ElementAnimations = {
    fontSize: scalar(key(0, 1)),
    color: {
      r: scalar(key(0, 1, { id: 'red' })),
      g: scalar(key(0, 0, { id: 'red' })),
      b: scalar(key(0, 0, { id: 'other' }), key(10, 0, { id: 'late' })),
      a: scalar(key(0, 1, { id: 'red' })),
    },
    opacity: scalar(key(0, 0.5, { segmentToNext: 'step' })),
  };
  expect(getElementKeyframes({ animations })).toEqual([
    { propertyPath: 'color', id: 'red', time: 0, value: '#ff0000', interpolation: 'linear' },
    { propertyPath: 'color', id: 'late', time: 10, value: '#ff0000', interpolation: 'linear' },
    { propertyPath: 'opacity', id: '0', time: 0, value: 0.5, interpolation: 'hold' },
  ]);
  expect(getKeyframeById({ animations, propertyPath: 'color', keyframeId: 'none' })).toBeNull();
  expect(getElementKeyframes({})).toEqual([]);
});

describe('what can be animated', () => {
  registerDefaultEffects();
  const blur = buildDefaultEffectInstance({ effectType: 'blur' });
  const intensity = `effects.${blur.id}.params.intensity`;
  const withId = <Element>(element: Element) => ({ ...element, id: 'a' });
  const text: TextElement = { ...withId(buildTextElement({ raw: {}, startTime: 0 })), effects: [blur] };
  const polygon: GraphicElement = withId(buildGraphicElement({ definitionId: 'polygon', startTime: 0 }));
  const sound = withId(
    buildElementFromMedia({ mediaId: 'm', mediaType: 'audio', name: '', duration: 1, startTime: 0 }),
  ) as TrackElement;
  const layer: TrackElement = withId(buildEffectElement({ effectType: 'blur', startTime: 0 }));

  test.each([
    ['a value of a text', text, 'fontSize', true],
    ['the blend mode', text, 'blendMode', false],
    ['a value of its effect', text, intensity, true],
    ['an effect it does not have', text, 'effects.none.params.intensity', false],
    ['a value of a graphic', polygon, 'params.sides', true],
    ['a graphic value of a text', text, 'params.sides', false],
    ['the opacity of a sound', sound, 'opacity', false],
    ['the value of an effect layer', layer, 'intensity', false],
  ])('%s', (_, element, path, isAnimatable) => {
    expect(resolveAnimationTarget({ element, path }) !== null).toBe(isAnimatable);
  });

  test('base values are read and written where they are kept', () => {
    const target = resolveAnimationTarget({ element: text, path: intensity });
    expect(target?.getBaseValue()).toBe(15);
    const changed = target?.setBaseValue({ value: 1000 }) as TextElement;
    expect(changed.effects?.[0]?.params.intensity).toBe(100);
    expect(target?.setBaseValue({ value: 'much' })).toBe(text);
    const sides = resolveAnimationTarget({ element: polygon, path: 'params.sides' });
    expect(sides?.setBaseValue({ value: 7 }).params.sides).toBe(7);
  });
});

describe('the curve editor', () => {
  const leftKey = key(0, 0);
  const rightKey = key(300, 6);
  const flatKey = key(300, 0);
  const normalized = getNormalizedCubicBezierForScalarSegment;

  test('a segment without handles is the straight line', () => {
    const thirds = [1 / 3, 1 / 3, 2 / 3, 2 / 3].map((value) => expect.closeTo(value));
    expect(normalized({ leftKey, rightKey })).toEqual(thirds);
    expect(normalized({ leftKey, rightKey: flatKey })).toBeNull();
    const flat = normalized({ leftKey, rightKey: flatKey, referenceSpanValue: 2 });
    expect(flat).toEqual([1 / 3, 0, 2 / 3, 1].map((value) => expect.closeTo(value)));
  });

  test('handles go there and back, within the segment', () => {
    const handles = getCurveHandlesForNormalizedCubicBezier({
      leftKey,
      rightKey,
      cubicBezier: [1.5, -0.5, 0.5, 1],
    });
    expect(handles).toEqual({ rightHandle: { dt: 300, dv: -3 }, leftHandle: { dt: -150, dv: 0 } });
    const shaped = { leftKey: { ...leftKey, ...handles }, rightKey: { ...rightKey, ...handles } };
    expect(normalized(shaped)).toEqual([1, -0.5, 0.5, 1]);
  });

  test('the channels of a colour are shaped together', () => {
    const channel = scalar(leftKey, rightKey);
    const animations = { color: { r: channel, g: channel, b: channel, a: channel }, opacity: channel };
    const editable = (propertyPath: string) => getEditableScalarChannels({ animations, propertyPath });
    expect([editable('color')?.easingMode, editable('opacity')?.easingMode]).toEqual([
      'shared',
      'independent',
    ]);
    expect(editable('volume')).toBeNull();
    const context = { animations, propertyPath: 'color', componentKey: 'g', keyframeId: '300' };
    expect(getScalarKeyframeContext(context)).toMatchObject({
      keyframeIndex: 1,
      previousKey: leftKey,
      nextKey: null,
    });
  });
});
