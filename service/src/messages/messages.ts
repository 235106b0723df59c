/*
 * Reads, sends and saves chat messages. Sending inserts a row and reads it back through the query
 * that lists a room, so the reply and a later reading have the same shape. Attachments lie in the
 * row as JSON text and get their addresses when read. Listing and sending trust the room number
 * they are given, so callers must check membership first; saving joins the members table itself.
 */
import type { Account } from '../accounts/accounts.ts';
import type { RoomMessage } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import { stamp } from '../base/time.ts';
import { addItem, type Content, withAddresses } from '../library/items.ts';
import type { Store } from '../store/store.ts';

/**
 * The left join keeps messages whose sender has no account row; their nickname reads as ''. A
 * message without an attachment comes out with no such key rather than with null.
 */
export const messagesAfter = ({ db, files }: Store, room: number, after: number): RoomMessage[] =>
  db
    .all<Omit<RoomMessage, 'attachment'> & { attachment: string | null }>(
      `SELECT messages.id AS msg_id, sender_id, coalesce(nickname, '') AS sender_nickname, body, created_at, attachment
       FROM messages LEFT JOIN accounts ON accounts.id = sender WHERE room = ? AND messages.id > ? ORDER BY messages.id`,
      room,
      after,
    )
    .map(({ attachment, ...message }) =>
      attachment
        ? {
            ...message,
            attachment: { type: 'generation', ...withAddresses<Content>(files, JSON.parse(attachment)) },
          }
        : message,
    );

/** An attachment is a copy: it outlives the item that was shared. */
export function send(
  store: Store,
  me: Account,
  room: number,
  body: string,
  shared?: Content,
): RoomMessage | undefined {
  const { db, files } = store;
  const attachment = shared ? JSON.stringify(shared) : null;
  return db.transaction(() => {
    const id = db.insert('messages', {
      room,
      sender: me.id,
      sender_id: me.user_id,
      body,
      attachment,
      created_at: stamp(),
    });
    files.hold('messages', id, `${attachment} ${body}`);
    // Asks for what follows id - 1: for a new id of 12 that is everything after 11, and the first
    // row is the message just written.
    return messagesAfter(store, room, id - 1)[0];
  });
}

export function saveAttachment(store: Store, me: Account, message: number): void {
  const { db } = store;
  // One 404 covers a missing message, a message without an attachment and a room the caller isn't
  // in.
  const attachment =
    db.value<string | null>(
      'SELECT attachment FROM messages JOIN members USING (room) WHERE id = ? AND account = ?',
      message,
      me.id,
    ) ?? refuse(404, '저장할 생성물을 찾을 수 없어요.');
  if (db.get('SELECT 1 FROM saved_attachments WHERE account = ? AND message = ?', me.id, message))
    refuse(409, '이미 보관함에 저장했어요.');
  // The copied item and the record of saving it belong together: if the second insert fails, no
  // stray item may stay behind.
  db.transaction(() =>
    db.insert('saved_attachments', {
      item: addItem(store, me.id, JSON.parse(attachment)),
      account: me.id,
      message,
    }),
  );
}
