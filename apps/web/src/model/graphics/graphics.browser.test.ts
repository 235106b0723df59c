import { describe, expect, it } from 'vitest';
import type { ElementParams } from '../params/types.ts';
import { buildGraphicPreviewUrl } from './preview.ts';
import { buildDefaultGraphicInstance, getGraphicDefinition } from './registry.ts';

const SIZE = 100;

/** A picture of the shape; `at` reads a point as "red", "blue" or "" (nothing there). */
function draw(definitionId: string, params: ElementParams) {
  const context = new OffscreenCanvas(SIZE, SIZE).getContext('2d');
  if (!context) throw new Error('no context');
  context.fillRect(0, 0, SIZE, SIZE);
  const { params: defaults } = buildDefaultGraphicInstance({ definitionId });
  getGraphicDefinition({ definitionId }).render({
    ctx: context,
    params: { ...defaults, fill: '#ff0000', stroke: '#0000ff', ...params },
    width: SIZE,
    height: SIZE,
  });
  return (x: number, y: number) => {
    const [red = 0, , blue = 0, alpha = 0] = context.getImageData(x, y, 1, 1).data;
    if (alpha < 128) return '';
    return red > blue ? 'red' : 'blue';
  };
}

describe('shapes', () => {
  it.each([
    ['fills its square', {}, ['red', 'red', 'red']],
    ['is a circle at full roundness', { cornerRadius: 80 }, ['', 'red', 'red']],
    ['keeps a centred stroke inside the square', { strokeWidth: 20 }, ['blue', 'blue', 'red']],
    ['has its inner stroke at the edge', { strokeWidth: 10, strokeAlign: 'inside' }, ['blue', 'blue', 'red']],
    ['has its outer stroke cut off', { strokeWidth: 20, strokeAlign: 'outside' }, ['red', 'red', 'red']],
    ['has no stroke below 0', { strokeWidth: -5 }, ['red', 'red', 'red']],
  ])('a rectangle %s', (_name, params, expected) => {
    const at = draw('rectangle', params);
    expect([at(2, 2), at(50, 2), at(50, 25)]).toEqual(expected);
  });

  it('an ellipse leaves the corners free and shows an outer stroke there', () => {
    expect(draw('ellipse', {})(8, 8)).toBe('');
    expect(draw('ellipse', { strokeWidth: 40, strokeAlign: 'outside' })(8, 8)).toBe('blue');
  });

  it('a polygon stands on its base, with at least three sides', () => {
    const triangle = draw('polygon', { sides: 2 });
    expect([triangle(50, 10), triangle(20, 70), triangle(20, 30), triangle(50, 90)]).toEqual([
      'red',
      'red',
      '',
      '',
    ]);
    const rounded = draw('polygon', { sides: 4, cornerRadius: 50 });
    expect([rounded(50, 3), rounded(50, 50), draw('polygon', { sides: 4 })(50, 3)]).toEqual([
      '',
      'red',
      'red',
    ]);
  });

  it('a star is needles at little depth and full at much', () => {
    expect(draw('star', { depth: 1 })(38, 30)).toBe('');
    expect(draw('star', { depth: 99 })(38, 30)).toBe('red');
  });
});

it('draws equal previews once', () => {
  const small = buildGraphicPreviewUrl({ definitionId: 'star', size: 20 });
  expect(small).toMatch(/^data:image\/png/);
  const moved = { points: 5, 'transform.positionX': 30 };
  expect(buildGraphicPreviewUrl({ definitionId: 'star', size: 20, params: moved })).toBe(small);
  expect(buildGraphicPreviewUrl({ definitionId: 'star' })).not.toBe(small);
  expect(() => buildGraphicPreviewUrl({ definitionId: 'blob' })).toThrow('Unknown graphic: blob');
});
