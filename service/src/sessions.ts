/*
 * Signs browsers in and out with a random token that lives in a cookie, while the store keeps its
 * SHA-256 hash. Signing in records the hash with a user and an end time; a later request is
 * matched by hashing its cookie again, and signing out removes that record and ends the cookie.
 */
import { createHash, randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { Refusal } from './http.ts';
import type { Account, Store } from './store.ts';

const COOKIE = 'tavo_session';
/**
 * 2,592,000 seconds. The cookie takes it as it is; the stored end time is in milliseconds, hence
 * the factor of 1000 below.
 */
const LIFETIME_SECONDS = 30 * 24 * 60 * 60;

const hashOf = (token: string) => createHash('sha256').update(token).digest('base64url');

function tokenOf(request: IncomingMessage): string | undefined {
  // Splitting at each '=' can't cut the token short, as base64url text from Node has no padding.
  const pairs = (request.headers.cookie ?? '').split(';').map((pair) => pair.trim().split('='));
  return pairs.find(([name]) => name === COOKIE)?.[1];
}

const cookie = (value: string, maxAge: number) =>
  `${COOKIE}=${value}; HttpOnly; SameSite=Lax; Path=/; Max-Age=${maxAge}`;

export function openSession(store: Store, response: ServerResponse, account: Account): void {
  const token = randomBytes(32).toString('base64url');
  const now = Date.now();
  const session = {
    tokenHash: hashOf(token),
    user_id: account.user_id,
    expires: now + LIFETIME_SECONDS * 1000,
  };
  // Ended sessions are cleared out here, at a sign-in, so accountOf has to check the time itself.
  // Other live sessions of the account stay. If the write fails, no cookie is sent.
  store.change({ sessions: [...store.data.sessions.filter((one) => one.expires > now), session] });
  response.setHeader('Set-Cookie', cookie(token, LIFETIME_SECONDS));
}

export function closeSession(store: Store, request: IncomingMessage, response: ServerResponse): void {
  const tokenHash = hashOf(tokenOf(request) ?? '');
  store.change({ sessions: store.data.sessions.filter((one) => one.tokenHash !== tokenHash) });
  response.setHeader('Set-Cookie', cookie('', 0));
}

/** The signed-in account; without one the request is refused. */
export function accountOf(store: Store, request: IncomingMessage): Account {
  const token = tokenOf(request);
  const tokenHash = token && hashOf(token);
  const session = store.data.sessions.find((one) => one.tokenHash === tokenHash && one.expires > Date.now());
  const account = session && store.data.accounts.find((one) => one.user_id === session.user_id);
  if (!account) throw new Refusal(401, '로그인이 필요해요.');
  return account;
}
