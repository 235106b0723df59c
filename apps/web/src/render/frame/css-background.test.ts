import { describe, expect, it } from 'vitest';
import { layoutCssBackground, resolveColorStops } from './css-background.ts';
import { parseCssGradient } from './css-gradient.ts';

const layers = (css: string, width = 100, height = 50) => layoutCssBackground({ css, width, height });
const near = (...numbers: number[]) => numbers.map((number) => expect.closeTo(number, 1));

describe('a CSS background', () => {
  it.each([
    ['linear-gradient(to right, #fff, #000)', 100, 50, [0, 25, 100, 25]],
    ['linear-gradient(45deg, red, blue)', 200, 100, [25, 125, 175, -25]],
    ['linear-gradient(red, blue)', 100, 50, [50, 0, 50, 50]],
    ['-webkit-linear-gradient(left, red, blue)', 100, 50, [0, 25, 100, 25]],
    ['repeating-linear-gradient(3.14159rad, red, blue);', 100, 50, [50, 0, 50, 50]],
  ])('%s runs along its line', (css, width, height, line) => {
    expect(layers(css, width, height)).toMatchObject([{ kind: 'linear', line: near(...line) }]);
  });

  it.each([
    ['circle at top right', 1920, 1080, [1920, 0], 2202.9, 2202.9],
    ['70% 55% at 50% 50%', 1920, 1080, [960, 540], 1344, 594],
    ['ellipse at 20% 30%', 1000, 1000, [200, 300], 800, 700],
    ['at top', 1000, 500, [500, 0], 500, 500],
    ['circle closest-side at 30px bottom', 1000, 500, [30, 500], 0, 0],
    ['circle 2em', 1000, 500, [500, 250], 32, 32],
    ['center, ellipse cover', 1000, 500, [500, 250], 500, 250],
  ])('radial-gradient(%s, …) has its centre and size', (shape, width, height, center, rx, ry) => {
    const css = `radial-gradient(${shape}, red, blue)`;
    expect(layers(css, width, height)).toMatchObject([
      { kind: 'radial', center: near(...center), rx: expect.closeTo(rx, 1), ry: expect.closeTo(ry, 1) },
    ]);
  });

  it('paints the last layer first and fades through the neighbour’s colour', () => {
    const css = 'radial-gradient(circle at top right, rgba(173, 109, 244, 0.5), transparent 70%), white';
    expect(layers(css)).toMatchObject([
      { kind: 'color', color: 'white' },
      {
        stops: [
          { color: 'rgba(173, 109, 244, 0.5)', offset: 0 },
          { color: 'rgba(173,109,244,0)', offset: 0.7 },
        ],
      },
    ]);
  });

  it.each([
    ['red, green, blue', [0, 0.5, 1]],
    ['red 20%, green, blue', [0.2, 0.6, 1]],
    ['red, green, blue 40%', [0, 0.2, 0.4]],
    ['red 50px, blue 200px', [0.5, 1]],
    ['red', [0]],
  ])('spreads the stops %s', (text, offsets) => {
    const stops = parseCssGradient(`linear-gradient(${text})`)?.stops ?? [];
    expect(resolveColorStops(stops, 100).map(({ offset }) => offset)).toEqual(near(...offsets));
  });

  it.each([
    ['transparent, #f00', 'rgba(255,0,0,0)'],
    ['transparent, red', 'transparent'],
    ['rgba(0,0,0,0), #102030', 'rgba(16,32,48,0)'],
  ])('reads the first colour of %s', (text, color) => {
    expect(layers(`linear-gradient(${text})`)).toMatchObject([{ stops: [{ color }, {}] }]);
  });

  it.each([
    'linear-gradient(1turn, red, blue)',
    'linear-gradient(red blue)',
    'linear-gradient(red, blue',
    'conic-gradient(red, blue)',
    'var(--paper)',
  ])('takes %s as a colour', (css) => {
    expect(layers(css)).toEqual([{ kind: 'color', color: css }]);
  });
});
