/*
 * Handles sign-up, sign-in, sign-out and the caller's own account details. The ways in end in
 * signIn, which opens a session on the response and returns the public fields. Accounts live in
 * the store, whose arrays are replaced and not altered in place. Signing in the application takes
 * two calls: the browser, already signed in, trades a challenge for a short-lived code, and the
 * application then redeems that code with the verifier behind the challenge. Pending codes are
 * held in this module's memory between the two.
 */
import { createHash, randomBytes } from 'node:crypto';
import { Refusal, readJson, textOf } from '../http.ts';
import { hashPassword, passwordFits } from '../passwords.ts';
import { accountOf, closeSession, openSession } from '../sessions.ts';
import type { Account, Store } from '../store.ts';
import type { Call, Routes } from './route.ts';

const FIRST_CREDITS = 1000;
/**
 * Five minutes, 300,000 ms, to get from the browser back to the application.
 */
const CODE_LIFETIME_MS = 5 * 60 * 1000;

/** One-time codes that carry a browser's sign-in to the application; they outlive no restart. */
const appCodes = new Map<string, { user_id: string; challenge: string; expires: number }>();

/**
 * Names the fields that may leave the service. The password hash and the credits stay out, and a
 * field added to Account isn't sent until it is listed here.
 */
const publicUser = ({ user_id, nickname, role, email }: Account) => ({ user_id, nickname, role, email });

/**
 * Shared by the first admin and ordinary sign-ups. It throws a Refusal on bad input and stores the
 * account as its last step, so a refused call leaves the store as it was.
 */
async function addAccount(
  store: Store,
  body: Readonly<Record<string, unknown>>,
  role: Account['role'],
): Promise<Account> {
  // The name is trimmed and the password isn't: spaces at its ends count, here and at sign-in
  // alike.
  const user_id = textOf(body, 'user_id').trim();
  const password = textOf(body, 'password');
  // \p{L} and \p{N} take letters and digits of any script, so Hangul names pass. The anchors make
  // the 2 to 40 characters cover the whole name.
  if (!/^[\p{L}\p{N}._@-]{2,40}$/u.test(user_id))
    throw new Refusal(400, '아이디는 글자·숫자 2~40자로 지어 주세요.');
  if (password.length < 8) throw new Refusal(400, '비밀번호는 8자 이상이어야 해요.');
  const account: Account = {
    user_id,
    nickname: textOf(body, 'nickname').trim().slice(0, 20),
    role,
    email: '',
    password: await hashPassword(password),
    credits: FIRST_CREDITS,
  };
  // Looked up after the hashing: two sign-ups at once would otherwise both find the name free.
  if (store.data.accounts.some((one) => one.user_id === user_id))
    throw new Refusal(409, '이미 쓰고 있는 아이디예요.');
  // An admin can be made this way only while there are no accounts at all. This too must stay
  // after the hashing: from here to the change nothing is awaited, so two bootstraps at once can't
  // both pass.
  if (role === 'admin' && store.data.accounts.length > 0)
    throw new Refusal(409, '관리자 계정이 이미 있어요.');
  store.change({ accounts: [...store.data.accounts, account] });
  return account;
}

function signIn({ store, response }: Call, account: Account) {
  openSession(store, response, account);
  return publicUser(account);
}

export const authRoutes: Routes = {
  'GET /api/auth/me': ({ store, request }) => publicUser(accountOf(store, request)),
  'GET /api/auth/needs-bootstrap': ({ store }) => ({ needs_bootstrap: store.data.accounts.length === 0 }),
  'GET /api/auth/signup-open': ({ settings }) => ({ open: Boolean(settings.signupCode) }),
  // Without a client there is no button, and nobody calls the other Google routes.
  'GET /api/auth/google-client-id': () => ({ client_id: '' }),

  'POST /api/auth/bootstrap': async (call) =>
    signIn(call, await addAccount(call.store, await readJson(call.request), 'admin')),

  'POST /api/auth/signup': async (call) => {
    const body = await readJson(call.request);
    const code = call.settings.signupCode;
    // Without a configured code sign-up is closed. This has to come before the comparison, since
    // an empty code would otherwise match an empty setting.
    if (!code) throw new Refusal(403, '지금은 가입을 받지 않아요.');
    if (textOf(body, 'code').trim() !== code) throw new Refusal(403, '가입 코드가 맞지 않아요.');
    return signIn(call, await addAccount(call.store, body, 'user'));
  },

  'POST /api/auth/login': async (call) => {
    const body = await readJson(call.request);
    const user_id = textOf(body, 'user_id').trim();
    const account = call.store.data.accounts.find((one) => one.user_id === user_id);
    if (!account || !(await passwordFits(textOf(body, 'password'), account.password)))
      throw new Refusal(401, '아이디나 비밀번호가 맞지 않아요.');
    return signIn(call, account);
  },

  'POST /api/auth/logout': ({ store, request, response }) => {
    closeSession(store, request, response);
    return {};
  },

  'POST /api/auth/reset/request': () => {
    throw new Refusal(503, '이 서비스는 메일을 보낼 수 없어요. 관리자에게 문의해 주세요.');
  },

  /** The sign-in page in the browser asks for a code that only the application's secret redeems. */
  'POST /api/auth/app-code': async ({ store, request }) => {
    const { user_id } = accountOf(store, request);
    const challenge = textOf(await readJson(request), 'challenge');
    // A SHA-256 digest has 32 bytes, which make 43 characters in unpadded base64url. That is the
    // form in which the exchange works out its own side.
    if (!/^[\w-]{43}$/.test(challenge))
      throw new Refusal(400, '앱에서 [브라우저에서 로그인]을 다시 눌러 주세요.');
    const now = Date.now();
    // Codes nobody redeemed are dropped whenever a new one is made, which keeps the map from
    // growing without a timer. A Map allows deleting while it is being iterated.
    for (const [code, { expires }] of appCodes) if (expires < now) appCodes.delete(code);
    // 24 random bytes give 32 characters that need no escaping in an address.
    const code = randomBytes(24).toString('base64url');
    appCodes.set(code, { user_id, challenge, expires: now + CODE_LIFETIME_MS });
    return { code };
  },

  'POST /api/auth/app-exchange': async (call) => {
    const body = await readJson(call.request);
    const code = textOf(body, 'code');
    const pending = appCodes.get(code);
    // The application sends the verifier itself. Its digest must equal the challenge left with the
    // code, so knowing the code alone isn't enough.
    const challenge = createHash('sha256').update(textOf(body, 'verifier')).digest('base64url');
    // For an unknown code the name sought is undefined and no account matches. The account is
    // looked up anew, as it may have gone since the code was made.
    const account = call.store.data.accounts.find((one) => one.user_id === pending?.user_id);
    if (!pending || !account || pending.expires < Date.now() || pending.challenge !== challenge)
      throw new Refusal(401, '로그인 코드가 맞지 않거나 만료됐어요.');
    // Nothing is awaited between looking the code up and deleting it, so two exchanges at once
    // can't both use it. A wrong verifier doesn't get this far and leaves the code in place until
    // it expires.
    appCodes.delete(code);
    return signIn(call, account);
  },

  'PUT /api/users/me/nickname': async ({ store, request }) => {
    const { user_id } = accountOf(store, request);
    const nickname = textOf(await readJson(request), 'nickname')
      .trim()
      .slice(0, 20);
    // Builds a new array with one changed copy. The account is matched by name against the store
    // as it is now, after the body has been awaited, so changes made meanwhile aren't lost.
    store.change({
      accounts: store.data.accounts.map((one) => (one.user_id === user_id ? { ...one, nickname } : one)),
    });
    return {};
  },

  'GET /api/credits/balance': ({ store, request }) => ({ balance: accountOf(store, request).credits }),
};
