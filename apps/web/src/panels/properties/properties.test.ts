import { expect, test } from 'vitest';
import type { ParamDefinition } from '../../model/params/types.ts';
import { groupParamRows } from './param-rows.ts';
import { parsePercent, scaleTo } from './uniform-scale.ts';

const number = (key: string, label = key): ParamDefinition => ({ key, label, type: 'number', default: 0 });

test('a number and its twin for the other axis share a row', () => {
  const rows = groupParamRows({
    params: [
      number('positionX', '위치 X'),
      number('rotate'),
      number('positionY', '위치 Y'),
      number('skewY'),
      number('skewX'),
      { ...number('flipX'), type: 'boolean' },
      { ...number('flipY'), type: 'boolean' },
      number('sizex', 'size x '),
      number('sizey'),
    ],
  });
  expect(
    rows.map((row) => (row.kind === 'pair' ? `${row.label}: ${row.x.key} ${row.y.key}` : row.param.key)),
  ).toEqual(['위치: positionX positionY', 'rotate', 'skewY', 'skewX', 'flipX', 'flipY', 'size: sizex sizey']);
});

test.each([
  [{ x: 0.5, y: 2 }, 100, { x: 0.25, y: 1 }],
  [{ x: 0, y: 0 }, 50, { x: 0.5, y: 0.5 }],
  [{ x: 0.01, y: 1 }, 10, { x: 0.01, y: 0.1 }],
])('%o at %d percent is %o', (scales, percent, expected) => {
  expect(scaleTo(scales, percent)).toEqual(expected);
});

test('sizes can be typed from 1 to 400 percent', () => {
  expect(['0', '1000', '62.6%', 'abc'].map(parsePercent)).toEqual([1, 400, 63, null]);
});
