import { isTypableDOMElement } from '../lib/dom.ts';
import { isAppleDevice } from '../lib/platform.ts';

const KEY_NAMES = [
  ...'abcdefghijklmnopqrstuvwxyz0123456789/?.',
  ...['up', 'down', 'left', 'right', 'enter', 'tab', 'space', 'escape', 'esc'],
  ...['backspace', 'delete', 'home', 'end'],
];

type Modifiers = 'ctrl+alt+shift' | 'ctrl+alt' | 'ctrl+shift' | 'alt+shift' | 'ctrl' | 'alt' | 'shift';

type Letter =
  | ('a' | 'b' | 'c' | 'd' | 'e' | 'f' | 'g' | 'h' | 'i' | 'j' | 'k' | 'l' | 'm')
  | ('n' | 'o' | 'p' | 'q' | 'r' | 's' | 't' | 'u' | 'v' | 'w' | 'x' | 'y' | 'z');
type Digit = '0' | '1' | '2' | '3' | '4' | '5' | '6' | '7' | '8' | '9';
type NamedKey =
  | ('up' | 'down' | 'left' | 'right' | 'enter' | 'tab' | 'space' | 'escape' | 'esc')
  | ('backspace' | 'delete' | 'home' | 'end' | '/' | '?' | '.');
type KeyName = Letter | Digit | NamedKey;

/** A key press as text, such as "ctrl+shift+z"; "ctrl" is the Command key on Apple devices. */
export type KeyString = KeyName | `${Modifiers}+${KeyName}`;

type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey' | 'target'
>;

/** The key string of a press, or null for a key that cannot be bound and for plain typing in a field. */
export function getKeybindingString(event: KeyPress): KeyString | null {
  const name = keyName(event);
  if (!name) return null;
  const isCtrl = isAppleDevice() ? event.metaKey : event.ctrlKey;
  if (!isCtrl && !event.altKey && takesTyping(event.target)) return null;
  const parts = [isCtrl && 'ctrl', event.altKey && 'alt', event.shiftKey && 'shift', name];
  return parts.filter(Boolean).join('+') as KeyString;
}

const takesTyping = (target: EventTarget | null) =>
  Boolean(target && 'tagName' in target && isTypableDOMElement({ element: target as Element }));

function keyName({ key = '', code = '' }: Partial<KeyPress>): string | undefined {
  const text = key.toLowerCase();
  if (code === 'Space' || text === ' ' || text === 'spacebar') return 'space';
  // Letters and digits follow the physical key, so that they work while a Korean input method is on.
  const physical = /^(?:Key|Digit)(.+)$/.exec(code)?.[1]?.toLowerCase();
  return [/^arrow(.+)$/.exec(text)?.[1], physical, text].find((name) => name && KEY_NAMES.includes(name));
}
