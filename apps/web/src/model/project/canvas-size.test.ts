/*
 * Checks how choosing a preset or a custom size changes the project settings, and how sizes become
 * ratios and typed text becomes pixels. Each change is spread over the settings it was worked out
 * from, so the next choice sees its result.
 */
import { expect, test } from 'vitest';
import { chooseCustom, choosePreset, dimensionToAspectRatio, parsePixels } from './canvas-size.ts';
import { buildNewProject } from './project.ts';

const { settings } = buildNewProject({ name: '', version: 0 });
const hd = settings.canvasSize;
const small = { width: 1280, height: 720 };
const square = { width: 1080, height: 1080 };

test("one's own size comes back after a preset; a choice in force changes nothing", () => {
  const custom = { ...settings, ...chooseCustom(settings, small) };
  expect(custom).toMatchObject({ canvasSize: small, canvasSizeMode: 'custom', lastCustomCanvasSize: small });
  expect(chooseCustom(custom, small)).toBeNull();
  const preset = { ...custom, ...choosePreset(custom, square) };
  expect(preset).toMatchObject({ canvasSize: square, canvasSizeMode: 'preset', lastCustomCanvasSize: small });
  expect(choosePreset(settings, hd)).toBeNull();
});

test('ratios and typed pixels', () => {
  expect([hd, square, { width: 1366, height: 768 }].map(dimensionToAspectRatio)).toEqual([
    '16:9',
    '1:1',
    '683:384',
  ]);
  // '720.6' is rounded up and '1e3' is read by Number; the rest are not above 0, not numbers,
  // blank, or one above MAX_CANVAS_SIDE.
  expect(['720.6', '1e3', '0', '-100', 'abc', ' ', '8193'].map(parsePixels)).toEqual([
    721,
    1000,
    null,
    null,
    null,
    null,
    null,
  ]);
});
