/*
 * Ties a browser to an account through a random token in a cookie, of which the database keeps the
 * hash. Opening stores the row and sets the cookie, each later request is matched by hashing its
 * cookie again, and closing removes both. A session that has a viewer lasts 30 minutes instead of
 * 30 days.
 */
import { createHash, randomBytes } from 'node:crypto';
import type { Context } from 'hono';
import { getCookie } from 'hono/cookie';
import { DAY, MINUTE, stamp } from '../base/time.ts';
import type { Database } from '../store/database.ts';
import type { Account } from './accounts.ts';

const COOKIE = 'tavo_session';

/** `viewer` is the operator who looks through this account, and may change nothing. */
export type Caller = Account & { readonly viewer: number | null };

export const newToken = (): string => randomBytes(32).toString('base64url');

/** Only hashes are stored: a copied database signs nobody in. */
export const hashOf = (token: string): string => createHash('sha256').update(token).digest('base64url');

const sentHash = (http: Context) => hashOf(getCookie(http, COOKIE) ?? '');

/**
 * Lifetimes are in milliseconds but Max-Age counts seconds, so 30 minutes become 1800; zero makes
 * the browser drop the cookie.
 */
const setCookie = (http: Context, value: string, lifetime: number) =>
  http.header('Set-Cookie', `${COOKIE}=${value}; HttpOnly; SameSite=Lax; Path=/; Max-Age=${lifetime / 1000}`);

export function openSession(db: Database, http: Context, account: Account, viewer?: Account): void {
  const token = newToken();
  const lifetime = viewer ? 30 * MINUTE : 30 * DAY;
  db.transaction(() => {
    // Expired rows are cleared whenever someone signs in; `callerOf` tests the expiry itself and
    // does not depend on this.
    db.run('DELETE FROM sessions WHERE expires_at <= ?', stamp());
    db.insert('sessions', {
      token_hash: hashOf(token),
      account: account.id,
      expires_at: stamp(lifetime),
      viewer: viewer?.id ?? null,
    });
  });
  setCookie(http, token, lifetime);
}

export function closeSession(db: Database, http: Context): void {
  db.run('DELETE FROM sessions WHERE token_hash = ?', sentHash(http));
  setCookie(http, '', 0);
}

/**
 * The account is read afresh through the join, so a changed role counts from the next request.
 */
export const callerOf = (db: Database, http: Context) =>
  db.get<Caller>(
    'SELECT accounts.*, viewer FROM sessions JOIN accounts ON id = account WHERE token_hash = ? AND expires_at > ?',
    sentHash(http),
    stamp(),
  );
