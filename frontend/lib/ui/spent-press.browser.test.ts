import { expect, test } from 'vitest';
import './spent-press.ts';

test('Enter that is still held from another frame presses nothing here', () => {
  const press = (repeat: boolean) =>
    !document.body.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Enter', repeat, bubbles: true, cancelable: true }),
    );
  expect([press(true), press(false), press(true)]).toEqual([true, false, false]);
});
