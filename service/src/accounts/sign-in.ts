import type { Context } from 'hono';
import { z } from 'zod';
import { refuse } from '../base/refusal.ts';
import type { ServiceSettings } from '../base/settings.ts';
import { MINUTE, stamp } from '../base/time.ts';
import type { Database } from '../store/database.ts';
import { anyone, type Route, signedIn } from './access.ts';
import { type Account, addAccount, findAccount, hasAccounts, NewAccount, userOf } from './accounts.ts';
import { Attempts } from './attempts.ts';
import { hashPassword, passwordFits } from './passwords.ts';
import { closeSession, hashOf, newToken, openSession } from './sessions.ts';

const Text = z.string().max(1000).default('');

export function signInRoutes(db: Database, { signupCode }: ServiceSettings): Route[] {
  const attempts = new Attempts();
  /** One-time codes that carry a browser's sign-in to the application; they outlive no restart. */
  const appCodes = new Map<string, { account: Account; challenge: string; expires: number }>();

  function signIn(http: Context, account: Account) {
    openSession(db, http, account);
    return userOf(account);
  }
  /** The account as it is now, unless it has gone or got a new password since it was read. */
  function unchanged(account: Account) {
    const now = findAccount(db, account.user_id);
    return now?.password === account.password ? now : undefined;
  }
  const isOpen = () => Boolean(signupCode || db.get('SELECT 1 FROM invites WHERE used_by IS NULL'));
  const isStandingCode = (code: string) => Boolean(signupCode) && code === signupCode;
  const wrongCode = () => refuse(403, isOpen() ? '가입 코드가 맞지 않아요.' : '지금은 가입을 받지 않아요.');

  return [
    signedIn('GET /auth/me', ({ me }) => userOf(me)),
    anyone('GET /auth/needs-bootstrap', () => ({ needs_bootstrap: !hasAccounts(db) })),
    anyone('GET /auth/signup-open', () => ({ open: isOpen() })),
    // Without a client there is no button, and nobody calls the other Google routes.
    anyone('GET /auth/google-client-id', () => ({ client_id: '' })),

    anyone('POST /auth/bootstrap', async ({ http, body }) => {
      const account = body(NewAccount);
      const password = await hashPassword(account.password);
      // Looked up after the hashing: two at once would otherwise both be the first.
      return db.transaction(() => {
        if (hasAccounts(db)) refuse(409, '관리자 계정이 이미 있어요.');
        return signIn(http, addAccount(db, { ...account, password, role: 'admin', email: '' }));
      });
    }),

    anyone('POST /auth/signup', async ({ http, body }) => {
      const code = body(z.object({ code: Text })).code.trim();
      const invite = code.toUpperCase();
      const fits = () =>
        isStandingCode(code) || db.get('SELECT 1 FROM invites WHERE code = ? AND used_by IS NULL', invite);
      if (!(await attempts.make('sign-up code', fits))) wrongCode();
      const account = body(NewAccount);
      const password = await hashPassword(account.password);
      return db.transaction(() => {
        if (!fits()) wrongCode();
        db.run(
          'UPDATE invites SET used_by = ?, used_at = ? WHERE code = ?',
          account.user_id,
          stamp(),
          invite,
        );
        return signIn(http, addAccount(db, { ...account, password, role: 'user', email: '' }));
      });
    }),

    anyone('POST /auth/login', async ({ http, body }) => {
      const { user_id, password } = body(z.object({ user_id: Text, password: Text }));
      const account = await attempts.make(`password of ${user_id.trim()}`, async () => {
        const found = findAccount(db, user_id.trim());
        // Hashed for an unknown name too, which so takes as long as a wrong password.
        return (await passwordFits(password, found?.password ?? '')) && found ? unchanged(found) : undefined;
      });
      return signIn(http, account ?? refuse(401, '아이디나 비밀번호가 맞지 않아요.'));
    }),

    anyone('POST /auth/logout', ({ http }) => closeSession(db, http)),

    // The sign-in page in the browser asks for a code that only the application's secret redeems.
    signedIn('POST /auth/app-code', ({ me, body }) => {
      const { challenge } = body(z.object({ challenge: Text }));
      if (!/^[\w-]{43}$/.test(challenge)) refuse(400, '앱에서 [브라우저에서 로그인]을 다시 눌러 주세요.');
      for (const [code, { expires }] of appCodes) if (expires < Date.now()) appCodes.delete(code);
      const code = newToken().slice(0, 32);
      appCodes.set(code, { account: me, challenge, expires: Date.now() + 5 * MINUTE });
      return { code };
    }),

    anyone('POST /auth/app-exchange', async ({ http, body }) => {
      const { code, verifier } = body(z.object({ code: Text, verifier: Text }));
      const account = await attempts.make('application code', () => {
        const pending = appCodes.get(code);
        if (!pending || pending.expires < Date.now() || pending.challenge !== hashOf(verifier))
          return undefined;
        appCodes.delete(code);
        return unchanged(pending.account);
      });
      return signIn(http, account ?? refuse(401, '로그인 코드가 맞지 않거나 만료됐어요.'));
    }),
  ];
}
