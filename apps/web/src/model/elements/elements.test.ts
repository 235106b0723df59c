import { expect, test } from 'vitest';
import { registerDefaultEffects } from '../effects/registry.ts';
import { buildEmptyTrack } from '../project/tracks.ts';
import {
  buildEffectElement,
  buildElementFromMedia,
  buildGraphicElement,
  buildStickerElement,
  buildTextElement,
  toElementDurationTicks,
} from './builders.ts';
import { getElementFontFamilies, getElementsAtTime } from './queries.ts';
import { clampRetimeRate, getTimelineDurationForSourceSpan } from './retime.ts';
import { readTextDecorFromParams, resolveTextDecorPx } from './text-decor.ts';

test.each([
  ['brands:brand-name', 'brand name'],
  ['brands:a:b-c', 'b c'],
  ['plain-id', 'plain-id'],
])('the sticker %s is called "%s"', (stickerId, name) => {
  expect(buildStickerElement({ stickerId, startTime: 0 }).name).toBe(name);
});

test('new clips start from the defaults of their kind', () => {
  const text = buildTextElement({ raw: { params: { content: 'Hi' } }, startTime: 5 });
  expect(text).toMatchObject({ name: 'Text', startTime: 5, duration: 600_000 });
  expect(text.params).toMatchObject({ content: 'Hi', fontFamily: 'Pretendard', opacity: 1 });

  const graphic = buildGraphicElement({
    definitionId: 'rectangle',
    startTime: 0,
    params: { cornerRadius: undefined, strokeWidth: 3 },
  });
  expect(graphic).toMatchObject({
    name: 'Rectangle',
    params: { cornerRadius: 0, strokeWidth: 3, opacity: 1 },
  });

  registerDefaultEffects();
  const effect = buildEffectElement({ effectType: 'blur', startTime: 0 });
  expect(effect).toMatchObject({ name: 'Blur', params: { intensity: 15 } });
  expect(() => buildEffectElement({ effectType: 'none', startTime: 0 })).toThrow('Unknown effect: none');
});

test('a film knows how long its source is, a picture has none', () => {
  const media = { mediaId: 'm', name: 'a', duration: 600_000, startTime: 0 };
  expect(buildElementFromMedia({ ...media, mediaType: 'video' })).toMatchObject({
    mediaId: 'm',
    sourceDuration: 600_000,
    trimEnd: 0,
    isSourceAudioEnabled: true,
  });
  expect(buildElementFromMedia({ ...media, mediaType: 'audio' })).toMatchObject({ sourceType: 'upload' });
  expect(buildElementFromMedia({ ...media, mediaType: 'image' })).not.toHaveProperty('sourceDuration');
  expect([null, 2.5].map((seconds) => toElementDurationTicks({ seconds }))).toEqual([600_000, 300_000]);
});

test('speeds stay possible', () => {
  expect([0, -2, Number.NaN, 0.001, 8].map((rate) => clampRetimeRate({ rate }))).toEqual([1, 1, 1, 0.01, 5]);
  const retime = { rate: 2, maintainPitch: false };
  expect([1000, -5].map((sourceSpan) => getTimelineDurationForSourceSpan({ sourceSpan, retime }))).toEqual([
    500, 0,
  ]);
});

test('a cut divides only the clips that run across it', () => {
  const element = { ...buildTextElement({ raw: { duration: 1000 }, startTime: 1000 }), id: 'a' };
  const masked = {
    ...buildElementFromMedia({ mediaId: 'm', mediaType: 'image', name: '', duration: 1000, startTime: 0 }),
    type: 'image' as const,
    mediaId: 'm',
    hidden: false,
    id: 'b',
    masks: [{ id: 'x', type: 'text', params: { fontFamily: 'Gothic' } }],
  };
  const tracks = {
    overlay: [{ ...buildEmptyTrack({ id: 't', type: 'text' }), elements: [element] }],
    main: { ...buildEmptyTrack({ id: 'main', type: 'video' }), elements: [masked] },
    audio: [],
  };
  const at = (time: number) => getElementsAtTime({ tracks, time }).map(({ elementId }) => elementId);
  expect([999, 1000, 1001, 2000].map(at)).toEqual([['b'], [], ['a'], []]);
  expect(getElementFontFamilies({ tracks })).toEqual(['Pretendard', 'Gothic']);
});

test('stroke and shadow are read within their limits', () => {
  const decor = readTextDecorFromParams({
    params: { 'shadow.opacity': 150, 'stroke.width': -3, 'stroke.color': '', 'shadow.enabled': 'yes' },
  });
  expect(decor).toMatchObject({
    stroke: { color: '#000000', width: 0 },
    shadow: { enabled: false, opacity: 100, angle: 135 },
  });
});

test.each([
  ['#000000', 75, 'rgba(0, 0, 0, 0.75)'],
  ['#f80', 100, 'rgba(255, 136, 0, 1)'],
  ['#00000088', 100, 'rgba(0, 0, 0, 0.533)'],
  ['#0008', 50, '#0008'],
  ['tomato', 50, 'tomato'],
])('a shadow of %s at %i % is drawn in %s', (color, opacity, css) => {
  const params = { 'shadow.enabled': true, 'shadow.color': color, 'shadow.opacity': opacity };
  const decor = readTextDecorFromParams({ params });
  expect(resolveTextDecorPx({ decor, canvasHeight: 1080 }).shadow?.color).toBe(css);
});

test('decoration grows with the canvas, and falls to the right below', () => {
  const decor = readTextDecorFromParams({ params: { 'shadow.enabled': true, 'stroke.enabled': true } });
  const { stroke, shadow } = resolveTextDecorPx({ decor, canvasHeight: 2160 });
  expect(stroke?.widthPx).toBe(8);
  expect(shadow?.offsetX).toBeCloseTo(14.14, 2);
  expect(shadow?.offsetY).toBeCloseTo(14.14, 2);
  expect(resolveTextDecorPx({ decor, canvasHeight: 0 }).stroke?.widthPx).toBe(4);
});
