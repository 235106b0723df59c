/*
 * Checks the selection rules as pure functions, without a page. Click sequences are written as
 * short strings and folded into a final selection; rubber bands and shrinking lists are checked on
 * hand-made selections.
 */
import { expect, test } from 'vitest';
import {
  EMPTY_SELECTION,
  keepListed,
  type ListSelection,
  select,
  selectByBox,
  selectByClick,
} from './selection.ts';

const list = ['a', 'b', 'c', 'd', 'e'];

/** "c" clicks, "+c" with Ctrl, "-c" with Shift, "±c" with both. */
function after(clicks: string, selection: ListSelection = EMPTY_SELECTION) {
  // The last character of each click is the id, so ids must be one character long. "a +d ±e" gives
  // [a], then [a, d] with anchor d, then adds the range d to e; the repeated d is dropped, leaving
  // [a, d, e].
  return clicks.split(' ').reduce((current, click) => {
    const keys = { ctrlKey: /[+±]/.test(click), shiftKey: /[-±]/.test(click), metaKey: false };
    return selectByClick(current, click.at(-1) ?? '', keys, list);
  }, selection);
}

test.each([
  ['a b', ['b'], 'b'],
  ['-c', ['c'], 'c'],
  ['b -d', ['b', 'c', 'd'], 'b'],
  ['d -b', ['b', 'c', 'd'], 'd'],
  ['a -c -b', ['a', 'b'], 'a'],
  ['a +d ±e', ['a', 'd', 'e'], 'd'],
  ['a +b +c +c', ['a', 'b'], 'b'],
  ['a +b +c +a', ['b', 'c'], 'c'],
  ['a +a', [], null],
])('clicks %s select %o from %s', (clicks, selectedIds, anchorId) => {
  expect(after(clicks)).toEqual({ selectedIds, anchorId });
});

test('a rubber band replaces the selection, or adds to the one it began with', () => {
  const band = { intersectedIds: ['b', 'c'], initialSelectedIds: ['a', 'b'], initialAnchorId: 'a' };
  expect(selectByBox({ ...band, isAdditive: false })).toEqual(select(['b', 'c']));
  expect(selectByBox({ ...band, isAdditive: true })).toEqual(select(['a', 'b', 'c'], 'a'));
  expect(selectByBox({ ...band, intersectedIds: [], isAdditive: true })).toEqual(select(['a', 'b'], 'a'));
});

test('items that leave the list leave the selection, and the anchor moves to the last that stays', () => {
  const selection = select(['a', 'b', 'c'], 'c');
  expect(keepListed(selection, ['a', 'b', 'd'])).toEqual({ selectedIds: ['a', 'b'], anchorId: 'b' });
  // `toBe` checks identity: an unchanged selection must remain the same object, not an equal copy.
  expect(keepListed(selection, list)).toBe(selection);
});
