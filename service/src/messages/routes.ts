/*
 * Declares the HTTP routes of the messenger: contacts, rooms, messages, sharing and saving. Each
 * handler runs for a signed-in caller, reads its input through a schema and hands the work to the
 * room and message functions. Routes that name a room pass its id through ownRoom, whose result
 * feeds the next call, so nothing is read or written for someone who isn't a member. Saving is the
 * exception, as it is addressed by message and checks membership on its own.
 */
import { z } from 'zod';
import { type Route, signedIn } from '../accounts/access.ts';
import { accountNamed } from '../accounts/accounts.ts';
import type { Contact } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import { ownItem } from '../library/items.ts';
import type { Store } from '../store/store.ts';
import { messagesAfter, saveAttachment, send } from './messages.ts';
import { listRooms, markRead, openRoom, ownRoom } from './rooms.ts';

/**
 * The name may be left out and is then ''. It matters for groups alone, since a room for two is
 * stored without one.
 */
const NewRoom = z.object({
  user_ids: z.array(z.string()).max(500),
  name: z.string().trim().max(60, '방 이름은 60자까지 쓸 수 있어요.').default(''),
});
/**
 * Trimming comes before the length checks, so a message of nothing but spaces is refused as empty.
 */
const NewMessage = z.object({
  body: z.string().trim().min(1, '메시지를 적어 주세요.').max(4000, '메시지는 4,000자까지 보낼 수 있어요.'),
});
/**
 * Query values arrive as text, so "17" is turned into 17. Without the parameter, 0 asks for the
 * room from its first message.
 */
const After = z.object({ after: z.coerce.number().int().default(0) });

export function messageRoutes(store: Store): Route[] {
  const { db } = store;
  // In the contact list an admin finds everyone but themselves; others find the admins and the
  // people they have added. The sort key role != 'admin' is 0 for admins, which puts them first,
  // and people without a nickname sort by their user_id.
  return [
    signedIn('GET /messages/contacts', ({ me }) =>
      db.all<Contact>(
        `SELECT user_id, nickname, role FROM accounts
         WHERE id != ? AND (? OR role = 'admin' OR id IN (SELECT contact FROM contacts WHERE account = ?))
         ORDER BY role != 'admin', iif(nickname = '', user_id, nickname)`,
        me.id,
        me.role === 'admin',
        me.id,
      ),
    ),

    signedIn('POST /messages/contacts', ({ me, body }): Contact => {
      const { id, user_id, nickname, role } = accountNamed(
        db,
        body(z.object({ user_id: z.string().trim() })).user_id,
      );
      if (id === me.id) refuse(400, '자기 자신은 추가할 수 없어요.');
      // Adding the same person again changes nothing and answers as the first time did.
      db.run('INSERT OR IGNORE INTO contacts VALUES (?, ?)', me.id, id);
      return { user_id, nickname, role };
    }),

    signedIn('GET /messages/rooms', ({ me }) => listRooms(db, me)),

    signedIn('POST /messages/rooms', ({ me, body }) => {
      const { user_ids, name } = body(NewRoom);
      // The caller always takes part, and the set folds repeated names together. Someone who names
      // just themselves ends with one person and is refused below, while [me, 'kim', 'kim'] gives
      // two and so a room for two.
      const people = new Set([me.id, ...user_ids.map((userId) => accountNamed(db, userId).id)]);
      if (people.size < 2) refuse(400, '대화할 상대를 골라 주세요.');
      return { room_id: openRoom(db, [...people], name) };
    }),

    signedIn('GET /messages/rooms/:id/messages', ({ me, id, query }) =>
      messagesAfter(store, ownRoom(db, me, id), query(After).after),
    ),
    signedIn('POST /messages/rooms/:id/messages', ({ me, id, body }) =>
      send(store, me, ownRoom(db, me, id), body(NewMessage).body),
    ),
    signedIn('POST /messages/rooms/:id/read', ({ me, id, body }) =>
      markRead(db, me, ownRoom(db, me, id), body(z.object({ last_id: z.int() })).last_id),
    ),

    signedIn('POST /messages/rooms/:id/leave', ({ me, id }) => {
      // Deletes the membership alone. The room and its messages stay for the others.
      db.run('DELETE FROM members WHERE room = ? AND account = ?', ownRoom(db, me, id), me.id);
    }),

    signedIn('POST /messages/rooms/:id/share', ({ me, id, body }) => {
      // Membership is settled before the item is looked up, so an outsider gets the same 404
      // whatever item they name.
      const room = ownRoom(db, me, id);
      const { modality, model_id, prompt, outputs } = ownItem(
        store,
        me.id,
        body(z.object({ generation_id: z.int() })).generation_id,
      );
      // The messenger takes every output for the address of a picture or a player.
      if (modality === 'text' || modality === 'document')
        refuse(400, '이미지·영상·오디오만 공유할 수 있어요.');
      // Passes on these four fields and no more, so other fields of the owner's item don't reach
      // the room.
      send(store, me, room, '생성물을 공유했어요.', { modality, model_id, prompt, outputs });
    }),

    signedIn('POST /messages/:id/save', ({ me, id }) => saveAttachment(store, me, id)),
  ];
}
