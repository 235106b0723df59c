/*
 * Checks the way from a stored number to the panel's text and back, with real definitions looked
 * up by key. One table formats stored values, the second parses typed text, and the last test uses
 * a definition that brings its own multiplier.
 */
import { expect, test } from 'vitest';
import { getElementParam } from '../../../model/params/element-params.ts';
import type { ParamDefinition } from '../../../model/params/types.ts';
import { displaySpecFor, formatDisplay, parseDisplay } from './display.ts';

/**
 * The first element type that knows the key wins, so a key without a video definition is taken
 * from text.
 */
const find = (key: string) =>
  (['video', 'text'] as const)
    .map((type) => getElementParam({ element: { type }, key }))
    .find(Boolean) as ParamDefinition;

// -0.04 becomes "-0.0" by rounding and then loses its minus sign.
test.each([
  ['transform.positionX', 12, '12', 1],
  ['transform.scaleX', 0.333, '33%', 1],
  ['opacity', 0.5, '50%', 1],
  ['crop.left', 0.125, '12.5%', 1],
  ['transform.rotate', 30, '30.0°', 1],
  ['volume', -0.04, '0.0dB', 0.5],
  ['lineHeight', 1.2, '1.2', 0.5],
  ['shadow.opacity', 75, '75', 1],
])('%s %d is shown as %s', (key, stored, shown, stepPerPixel) => {
  const spec = displaySpecFor({ param: find(key) });
  const text = formatDisplay({ value: stored * spec.multiplier, spec });
  expect([text + spec.suffix, spec.stepPerPixel]).toEqual([shown, stepPerPixel]);
});

// Results are in shown units. The minus in " -5px" starts the trimmed text, so it is a sign and
// not a subtraction.
test.each([
  ['opacity', '2*50', 100],
  ['opacity', '33.3', 33],
  ['opacity', '-20', 0],
  ['opacity', '250', 100],
  ['transform.positionX', '10-2', 8],
  ['transform.positionX', ' -5px', -5],
  ['transform.positionX', '1920/0', null],
  ['transform.positionX', '', null],
  ['transform.positionX', 'abc', null],
])('%s: "%s" is %s', (key, text, expected) => {
  const param = find(key);
  expect(parseDisplay({ text, param, spec: displaySpecFor({ param }) })).toBe(expected);
});

// The key is replaced because `opacity` would match the fraction pattern and ignore
// `displayMultiplier`.
test('the range of a definition with a multiplier is in shown units', () => {
  const param = { ...find('opacity'), key: 'centerX', displayMultiplier: 100, min: -100, max: 100, step: 1 };
  const spec = displaySpecFor({ param });
  expect([spec.stepPerPixel, parseDisplay({ text: '-150.4', param, spec })]).toEqual([1, -100]);
});
