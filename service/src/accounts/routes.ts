/*
 * Gathers the sign-in, reset and invite routes and adds those that manage accounts. A user changes
 * just the own nickname here; the operator routes list, create, edit and delete accounts or look
 * through one. Checks on the body and the target come before the write, and steps that must hold
 * together share a transaction.
 */
import { z } from 'zod';
import { refuse } from '../base/refusal.ts';
import type { ServiceSettings } from '../base/settings.ts';
import { stamp } from '../base/time.ts';
import type { Database } from '../store/database.ts';
import { operator, type Route, signedIn } from './access.ts';
import {
  type Account,
  accountNamed,
  addAccount,
  Email,
  NewAccount,
  Nickname,
  refuseTakenEmail,
  userOf,
} from './accounts.ts';
import { inviteRoutes } from './invites.ts';
import { hashPassword } from './passwords.ts';
import { resetRoutes } from './reset.ts';
import { closeSession, openSession } from './sessions.ts';
import { signInRoutes } from './sign-in.ts';

/**
 * Role and email can be chosen only when an operator creates the account; the sign-up schema has
 * neither field.
 */
const OrderedAccount = NewAccount.extend({
  role: z.enum(['user', 'admin', 'teacher', 'viewer']).default('user'),
  email: Email.default(''),
});

export const accountRoutes = (db: Database, settings: ServiceSettings): Route[] => [
  ...signInRoutes(db, settings),
  ...resetRoutes(db, settings),
  ...inviteRoutes(db),

  signedIn('PUT /users/me/nickname', ({ me, body }) => {
    db.run(
      'UPDATE accounts SET nickname = ? WHERE id = ?',
      body(z.object({ nickname: Nickname })).nickname,
      me.id,
    );
  }),

  operator('GET /users', () => db.all<Account>('SELECT * FROM accounts ORDER BY id').map(userOf)),

  operator('POST /users', async ({ body }) => {
    const account = body(OrderedAccount);
    // The hash comes after the spread and so replaces the plain password.
    addAccount(db, { ...account, password: await hashPassword(account.password) });
  }),

  operator('PUT /users/:name', ({ param, body }) => {
    const { id } = accountNamed(db, param('name'));
    const { email } = body(z.object({ email: Email }));
    db.transaction(() => {
      // Passing `id` lets an account keep the address it already has.
      refuseTakenEmail(db, email, id);
      db.run('UPDATE accounts SET email = ? WHERE id = ?', email, id);
      // A link written to the former address must not open the account any more.
      db.run('DELETE FROM reset_tokens WHERE account = ?', id);
    });
  }),

  operator('DELETE /users/:name', ({ me, param }) => {
    const { id } = accountNamed(db, param('name'));
    if (id === me.id) refuse(409, '자기 계정은 삭제할 수 없어요.');
    db.run('DELETE FROM accounts WHERE id = ?', id);
  }),

  operator('POST /auth/impersonate', ({ http, me, body }) => {
    const viewed = accountNamed(db, body(z.object({ user_id: z.string() })).user_id);
    // Looking through an admin or teacher is refused, so the view never reaches a role other than
    // `user`.
    if (viewed.role !== 'user') refuse(403, '일반 사용자의 화면만 볼 수 있어요.');
    // The log entry and the change of session succeed or fail together. Closing comes first
    // because both calls set the same cookie header and the later one wins: the other way round,
    // the browser would be left with the emptied cookie.
    db.transaction(() => {
      db.insert('operator_views', { operator: me.user_id, viewed: viewed.user_id, created_at: stamp() });
      closeSession(db, http);
      openSession(db, http, viewed, me);
    });
  }),
];
