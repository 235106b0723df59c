/*
 * Replaces a forgotten password through a link that works for 30 minutes. A request stores the
 * hash of a new token and writes the token itself into a letter in the data folder; the
 * confirmation finds the account by that hash, stores the new password and ends the sessions.
 * Everything hangs on the token, since neither route needs a sign-in.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { z } from 'zod';
import { refuse } from '../base/refusal.ts';
import type { ServiceSettings } from '../base/settings.ts';
import { MINUTE, stamp } from '../base/time.ts';
import type { Database } from '../store/database.ts';
import { anyone, type Route } from './access.ts';
import { type Account, Password } from './accounts.ts';
import { Attempts } from './attempts.ts';
import { hashPassword } from './passwords.ts';
import { hashOf, newToken } from './sessions.ts';

const REQUESTED =
  '이 서비스는 메일을 보내지 않아요 — 이메일이 등록된 계정이면 재설정 링크를 서비스 데이터 폴더의 outbox/ 에 적어 두었으니 관리자에게 받아 주세요.';

export function resetRoutes(db: Database, { dataFolder, publicOrigin }: ServiceSettings): Route[] {
  const attempts = new Attempts();

  /** An account has one link and one letter at a time, so that strangers cannot fill the disk. */
  function writeLetter({ id, user_id, email }: Account): void {
    const token = newToken();
    const outbox = join(dataFolder, 'outbox');
    db.run('INSERT OR REPLACE INTO reset_tokens VALUES (?, ?, ?)', hashOf(token), id, stamp(30 * MINUTE));
    mkdirSync(outbox, { recursive: true, mode: 0o700 });
    const letter = `받는 사람: ${email} (${user_id})\n\n아래 링크에서 새 비밀번호를 정해 주세요. 30분 동안 한 번만 쓸 수 있어요.\n\n${publicOrigin}/reset?token=${token}\n`;
    // Named after the account's id, so a later request overwrites the earlier letter.
    writeFileSync(join(outbox, `reset-${id}.txt`), letter, { mode: 0o600 });
  }

  return [
    anyone('POST /auth/reset/request', ({ body }) => {
      const { account } = body(z.object({ account: z.string().trim().max(254) }));
      for (const found of db.all<Account>(
        "SELECT * FROM accounts WHERE email != '' AND (user_id = ? OR email = ?)",
        account,
        account,
      ))
        writeLetter(found);
      // The reply is the same whether or not an account matched, and so does not tell which names
      // or emails exist.
      return { message: REQUESTED };
    }),

    anyone('POST /auth/reset/confirm', async ({ body }) => {
      const { token, new_password } = body(z.object({ token: z.string(), new_password: Password }));
      // Asked twice below: before the slow hashing, to turn away a bad token cheaply, and again
      // when the password is written.
      const owner = () =>
        db.value<number>(
          'SELECT account FROM reset_tokens WHERE token_hash = ? AND expires_at > ?',
          hashOf(token),
          stamp(),
        );
      const spent = () => refuse(400, '링크가 만료됐거나 이미 쓰였어요 — 재설정을 다시 요청해 주세요.');
      if (!(await attempts.make('reset token', owner))) spent();
      const password = await hashPassword(new_password);
      db.transaction(() => {
        // Another confirmation may have used the token while this one was hashing; the second
        // look, in the same transaction as the delete, lets only one succeed.
        const account = owner() ?? spent();
        db.run('UPDATE accounts SET password = ? WHERE id = ?', password, account);
        db.run('DELETE FROM reset_tokens WHERE account = ?', account);
        // Whoever knew the old password is signed out everywhere, also from sessions in which this
        // account looks through another.
        db.run('DELETE FROM sessions WHERE account = ? OR viewer = ?', account, account);
      });
    }),
  ];
}
