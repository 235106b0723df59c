import { expect, it } from 'vitest';
import { asset } from '../../../../testing/editor.ts';
import { findOriginalSize, parseCanvasSize } from './canvas-size.ts';

it.each([
  ['721', '481', [720, 480]],
  ['15.5', '16', [16, 16]],
  ['8192.5', '16', null],
  ['', '16', null],
  ['1e9', 'x', null],
])('reads %s × %s', (width, height, expected) => {
  const size = parseCanvasSize({ width, height });
  expect(size && [size.width, size.height]).toEqual(expected);
});

it('takes the original size from the first medium with a picture', () => {
  const sound = asset({ type: 'audio', width: 300, height: 300 });
  expect(findOriginalSize([sound])).toBeNull();
  const film = asset({ width: 3840, height: 2160 });
  expect(findOriginalSize([sound, film])).toEqual({ width: 3840, height: 2160 });
});
