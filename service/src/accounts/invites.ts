/*
 * Lets operators list, issue and withdraw the codes that open a sign-up. A code stays a row of
 * `invites` from its issue on, and a set `used_by` marks it as spent, after which it can no longer
 * be withdrawn.
 */
import { randomInt } from 'node:crypto';
import { z } from 'zod';
import type { InviteCode } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import type { Database } from '../store/database.ts';
import { operator, type Route } from './access.ts';

/** Codes are read aloud and copied from a board: no 0 and O, no 1, I and L. */
const SIGNS = '23456789ABCDEFGHJKMNPQRSTUVWXYZ';
const COUNT = '한 번에 1~50개를 발급할 수 있어요.';

const Order = z.object({
  count: z.int(COUNT).min(1, COUNT).max(50, COUNT).default(1),
  note: z.string().trim().max(200, '메모는 200자까지 쓸 수 있어요.').default(''),
});

/**
 * Each x is drawn on its own from the 31 signs; `randomInt` leaves out its upper bound, so the
 * index always falls inside the string.
 */
const newCode = () => 'xxxx-xxxx-xxxx'.replace(/x/g, () => SIGNS.charAt(randomInt(SIGNS.length)));

export const inviteRoutes = (db: Database): Route[] => [
  operator('GET /auth/invites', () => ({
    invites: db
      .all<Required<InviteCode>>('SELECT * FROM invites ORDER BY rowid DESC')
      .map((invite): InviteCode => (invite.used_by ? invite : { code: invite.code, note: invite.note })),
  })),

  operator('POST /auth/invites', ({ body }) => {
    const { count, note } = body(Order);
    const codes = Array.from({ length: count }, newCode);
    // An order of many codes is stored whole or not at all, so a failed insert leaves no codes
    // that nobody was told.
    db.transaction(() => {
      for (const code of codes) db.insert('invites', { code, note });
    });
    return { codes };
  }),

  operator('DELETE /auth/invites/:code', ({ param }) => {
    const invite =
      db.get<InviteCode>('SELECT * FROM invites WHERE code = ?', param('code')) ??
      refuse(404, '그런 코드가 없어요.');
    if (invite.used_by) refuse(409, '이미 가입에 쓰인 코드예요.');
    db.run('DELETE FROM invites WHERE code = ?', invite.code);
  }),
];
