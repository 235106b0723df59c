import { expect, test } from 'vitest';
import { isMadeFor, newMark, withNumber } from './marks.ts';

const item = { id: 8, created_at: '2030-01-01T00:00:00.000Z' };
const noon = Date.parse('2030-01-01T12:00:00.000Z');

test.each([
  ['a node that was never edited', undefined, true],
  ['an edit after which nothing can have been made', newMark(), false],
  ['an edit when the item was there', withNumber({ since: newMark() }, 8).since, false],
  ['an edit before it came', withNumber({ since: newMark() }, 7).since, true],
  ['a number given for good', withNumber(withNumber({ since: newMark() }, 7), 8).since, true],
  ['an earlier version, edited later', noon, false],
  ['an earlier version, edited before', 1, true],
])('%s', (_, since, counts) => expect(isMadeFor({ since }, item)).toBe(counts));
