import type { Contact, Room } from '../../lib/api/index.ts';
import { twoDigits } from '../../lib/base/times.ts';

const AVATAR_COLORS = [
  '#F6C344',
  '#7FB3F5',
  '#F1937E',
  '#8BD3A5',
  '#C79BE0',
  '#F5A9C4',
  '#9AD0CF',
  '#B8B3F0',
];
const AVATAR_EMOJI = [...'🐶🐱🐭🐹🐰🦊🐻🐼🐨🐯🦁🐮🐷🐸🐵🐔🐧🦉🦄🐢🐙🦋🌻🍪'];

const unitsOf = (key: string | number) => [...String(key)].map((sign) => sign.charCodeAt(0));

export const avatarColor = (key: string | number) =>
  AVATAR_COLORS[unitsOf(key).reduce((sum, unit) => sum + unit, 0) % AVATAR_COLORS.length];

export const avatarEmoji = (key: string | number) =>
  AVATAR_EMOJI[unitsOf(key).reduce((hash, unit) => (31 * hash + unit) >>> 0, 7) % AVATAR_EMOJI.length];

export const nameOf = ({ nickname, user_id }: Room['members'][number]): string => nickname || user_id;

const othersIn = (room: Room, myId: string) => room.members.filter(({ user_id }) => user_id !== myId);

export function roomTitle(room: Room, myId: string): string {
  const others = othersIn(room, myId).map(nameOf);
  return room.kind === 'group'
    ? room.name || others.join(', ').slice(0, 40) || '단톡방'
    : (others[0] ?? '나');
}

export const avatarKeyOf = (room: Room, myId: string): string =>
  room.kind === 'group' ? `g${room.room_id}` : (othersIn(room, myId)[0]?.user_id ?? roomTitle(room, myId));

/** "14:05" today, "3/7" on any other day. */
export function formatMessageTime(time: string | undefined, now = new Date()): string {
  const date = new Date(time || Number.NaN);
  if (Number.isNaN(date.getTime())) return '';
  const isToday =
    date.getDate() === now.getDate() &&
    date.getMonth() === now.getMonth() &&
    date.getFullYear() === now.getFullYear();
  return isToday
    ? `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
    : `${date.getMonth() + 1}/${date.getDate()}`;
}

export const searchContacts = (contacts: readonly Contact[], text: string): Contact[] =>
  contacts.filter(({ nickname, user_id }) =>
    `${nickname ?? ''}${user_id}`.toLowerCase().includes(text.toLowerCase()),
  );
