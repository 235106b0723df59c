import { expect, test } from 'vitest';
import { readGenDrag } from './drag.ts';

test.each([
  ['{"id":3,"sessions":["s_a"],"wf":"u1"}', { id: 3, sessions: ['s_a'], wf: 'u1' }],
  ['{"id":"3","sessions":[1],"run":{},"modality":"image"}', { modality: 'image' }],
  ['[1]', undefined],
  ['{', undefined],
  ['', undefined],
])('of the drag %j only what is sound is taken', (text, data) => {
  expect(readGenDrag({ getData: () => text })).toEqual(data);
});
