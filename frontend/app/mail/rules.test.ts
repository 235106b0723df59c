import { expect, test } from 'vitest';
import type { Room } from '../../lib/api/index.ts';
import { avatarColor, avatarEmoji, formatMessageTime, roomTitle } from './rules.ts';

const [me, a, b] = [
  { user_id: 'me', nickname: '' },
  { user_id: 'a', nickname: '가' },
  { user_id: 'b', nickname: '' },
];

test.each([
  ['group', '1반', [me, a], '1반'],
  ['group', '', [a, me, b], '가, b'],
  ['group', '', [me], '단톡방'],
  ['dm', '1반', [me, a], '가'],
  ['dm', '', [me], '나'],
])('a %s named "%s" has its title', (kind, name, members, title) => {
  expect(roomTitle({ kind, name, members } as Room, 'me')).toBe(title);
});

test('an avatar follows from its key, of whose signs the first unit counts', () => {
  expect([avatarColor('a'), avatarEmoji('a')]).toEqual(['#7FB3F5', '🐭']);
  expect([avatarColor('😀'), avatarEmoji('😀')]).toEqual([avatarColor('😁'), avatarEmoji('😁')]);
});

test('a time shows its hour today, else its day', () => {
  const times = [new Date(2026, 2, 8, 9, 5).toISOString(), new Date(2026, 2, 7, 23).toISOString(), '', 'x'];
  expect(times.map((time) => formatMessageTime(time, new Date(2026, 2, 8, 12)))).toEqual([
    '09:05',
    '3/7',
    '',
    '',
  ]);
});
