/*
 * Keeps chat rooms, their members and how far each member has read. A row in members is what makes
 * a room visible: listing, the ownership check and the read mark all go through it. A room for two
 * carries a pair key by which it is found again, while larger groups have none. Unread counts
 * follow from the read mark, so listing and marking must agree on message ids.
 */
import type { Account } from '../accounts/accounts.ts';
import type { Room } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import { stamp } from '../base/time.ts';
import type { Database } from '../store/database.ts';

/** Gives the room's id. For all but its members, a room doesn't exist. */
export const ownRoom = (db: Database, me: Account, room: number): number =>
  db.value<number>('SELECT room FROM members WHERE room = ? AND account = ?', room, me.id) ??
  refuse(404, '그 대화방을 찾을 수 없어요.');

/**
 * Messages count as unread when their id is above the member's mark and the sender is someone
 * else. IS NOT also counts a null sender, which != would drop. An empty room shows '' and its own
 * creation time, so it still sorts among the others.
 */
export const listRooms = (db: Database, me: Account): Room[] =>
  db
    .all<Omit<Room, 'members'>>(
      `SELECT rooms.id AS room_id, iif(pair IS NULL, 'group', 'dm') AS kind, name,
         coalesce(latest.body, '') AS last_body, coalesce(latest.created_at, rooms.created_at) AS last_at,
         (SELECT count(*) FROM messages WHERE room = rooms.id AND id > last_read AND sender IS NOT account) AS unread
       FROM members JOIN rooms ON rooms.id = members.room
       LEFT JOIN messages AS latest ON latest.id = (SELECT max(id) FROM messages WHERE room = rooms.id)
       WHERE account = ? ORDER BY last_at DESC, latest.id DESC, rooms.id DESC`,
      me.id,
    )
    .map((room) => ({
      ...room,
      members: db.all(
        'SELECT user_id, nickname FROM members JOIN accounts ON id = account WHERE room = ? ORDER BY members.rowid',
        room.room_id,
      ),
    }));

/** Two people have one room, however often they start it. */
export function openRoom(db: Database, people: readonly number[], name: string): number {
  // The key doesn't depend on who starts: [12, 5] and [5, 12] both give "5,12". With three people
  // it is null, and since "pair = NULL" matches no row in SQL, a group is new each time.
  const pair = people.length === 2 ? people.toSorted((a, b) => a - b).join() : null;
  return db.transaction(() => {
    const room =
      db.value<number>('SELECT id FROM rooms WHERE pair = ?', pair) ??
      db.insert('rooms', { pair, name: pair ? '' : name, created_at: stamp() });
    // Runs for a found room too, so someone who left a room for two is a member again once either
    // of them opens it.
    for (const account of people)
      db.run('INSERT OR IGNORE INTO members (room, account) VALUES (?, ?)', room, account);
    return room;
  });
}

/** Never backwards, and never beyond what has been written. */
export function markRead(db: Database, me: Account, room: number, lastId: number): void {
  // max(id) is null in a room without messages, hence the 0.
  const written = db.value<number | null>('SELECT max(id) FROM messages WHERE room = ?', room) ?? 0;
  // With a mark of 5 and 8 as the newest message, a lastId of 99 sets 8, and a lastId of 3 leaves
  // 5.
  db.run(
    'UPDATE members SET last_read = max(last_read, ?) WHERE room = ? AND account = ?',
    Math.min(lastId, written),
    room,
    me.id,
  );
}
