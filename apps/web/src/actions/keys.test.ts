/*
 * Passes partial key events to `getKeybindingString` and compares the resulting text, without a
 * page or real key presses. The table covers other platforms than Apple's; the last test replaces
 * `navigator` to reach the Apple branch.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { getKeybindingString } from './keys.ts';

/**
 * Fields left out are undefined: modifiers then count as not held, and `key` and `code` as empty.
 */
const press = (event: Partial<KeyboardEvent>) => getKeybindingString(event as KeyboardEvent);
/**
 * A plain object will do, because the code looks for `tagName` rather than for a real element.
 */
const field = { tagName: 'INPUT' } as unknown as EventTarget;

afterEach(() => vi.unstubAllGlobals());

// `KeyS` yields `s` before the typed `ㄴ` is tried. `Slash` has no such physical name, so the typed
// `?` is used and gives `shift+?`.
test.each<[string, Partial<KeyboardEvent>, string | null]>([
  ['a Korean input method on the S key', { key: 'ㄴ', code: 'KeyS' }, 's'],
  ['Shift with a digit', { key: '!', code: 'Digit1', shiftKey: true }, 'shift+1'],
  ['the number pad', { key: '1', code: 'Numpad1' }, '1'],
  ['Shift with the slash key', { key: '?', code: 'Slash', shiftKey: true }, 'shift+?'],
  ['an arrow', { key: 'ArrowRight', code: 'ArrowRight', shiftKey: true }, 'shift+right'],
  ['the space bar', { key: ' ', code: 'Space' }, 'space'],
  ['a function key', { key: 'F5', code: 'F5' }, null],
  ['a bracket', { key: '[', code: 'BracketLeft', ctrlKey: true }, null],
  ['a lone modifier', { key: 'Shift', code: 'ShiftLeft', shiftKey: true }, null],
  [
    'all modifiers',
    { key: 'z', code: 'KeyZ', ctrlKey: true, altKey: true, shiftKey: true },
    'ctrl+alt+shift+z',
  ],
  ['the system key', { key: 'z', code: 'KeyZ', metaKey: true }, 'z'],
  ['typing in a field', { key: 'A', code: 'KeyA', shiftKey: true, target: field }, null],
  ['a command in a field', { key: 'a', code: 'KeyA', ctrlKey: true, target: field }, 'ctrl+a'],
])('%s', (_what, event, expected) => {
  expect(press(event)).toBe(expected);
});

test('on Apple devices "ctrl" is the Command key and the Control key counts for nothing', () => {
  vi.stubGlobal('navigator', { platform: 'MacIntel' });
  // No `key` is given, so the name `z` comes from `code` alone.
  expect(press({ code: 'KeyZ', metaKey: true, shiftKey: true })).toBe('ctrl+shift+z');
  expect(press({ code: 'KeyZ', ctrlKey: true })).toBe('z');
});
