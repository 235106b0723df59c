import { createHash } from 'node:crypto';
import { existsSync, readFileSync, truncateSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { afterEach, expect, test, vi } from 'vitest';
import { MemoryRuntime } from './runtime/memory.ts';
import { ask, fakeService, listen } from './testing.ts';

const service = await fakeService();
vi.stubEnv('TAVO_SERVER', service.origin);
const { createSignIn } = await import('./sign-in.ts');

/** A sign-in on a fresh profile, with its finish address behind a server. */
async function fresh() {
  const runtime = new MemoryRuntime();
  const signIn = createSignIn(runtime);
  const server = createServer((req, res) => void signIn.authFinish(new URL(req.url ?? '', 'http://x'), res));
  const port = await listen(server);
  return {
    ...signIn,
    runtime,
    file: join(runtime.userDataPath, 'auth-flow.json'),
    finish: (code: string) => ask(port, `/desktop/auth/finish?code=${encodeURIComponent(code)}`),
    /** The queries of the pages that the browser was asked to open. */
    opened: () => runtime.opened.map((url) => Object.fromEntries(new URL(url).searchParams)),
  };
}

afterEach(() => vi.useRealTimers());

test('a code from the browser becomes a session in the window', async () => {
  const { authStart, readAuthFlow, finish, opened, file } = await fresh();
  await authStart('signup');
  const verifier = (await readAuthFlow())?.verifier ?? '';
  const challenge = createHash('sha256').update(verifier).digest('base64url');
  expect(opened()).toEqual([{ challenge, mode: 'signup' }]);
  expect(verifier).toMatch(/^[\w-]{43}$/);
  expect(readFileSync(file, 'latin1')).not.toContain(verifier);

  let received: unknown;
  service.answer = async (req, res) => {
    received = [req.method, req.url, req.headers['content-type'], await json(req)];
    res.writeHead(200, { 'Set-Cookie': ['session=1; HttpOnly', 'hint=2'] }).end('{}');
  };
  const answer = await finish('a+b');
  expect(received).toEqual(['POST', '/api/auth/app-exchange', 'application/json', { code: 'a+b', verifier }]);
  expect([answer.status, answer.headers.location]).toEqual([302, '/studio/']);
  expect(answer.headers['set-cookie']).toEqual(['session=1; HttpOnly', 'hint=2']);
  expect(existsSync(file)).toBe(false);

  const again = await finish('a+b');
  expect([again.status, again.headers.location, again.headers['set-cookie']]).toEqual([
    302,
    '/studio/',
    undefined,
  ]);
});

test('starts within ten minutes share one proof key, so that either page can finish', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { authStart, opened } = await fresh();
  await authStart(null);
  vi.advanceTimersByTime(599_999);
  await authStart('SignUp');
  vi.advanceTimersByTime(600_000);
  await authStart(null);
  const [first, second, third] = opened();
  expect(second).toEqual(first);
  expect(third?.challenge).not.toBe(first?.challenge);
});

test('two starts at once share one proof key too', async () => {
  const { authStart, opened } = await fresh();
  await Promise.all([authStart(null), authStart(null)]);
  const [first, second] = opened();
  expect(second).toEqual(first);
});

test.each([
  [401, '{"detail":"<b>\\"끝난\\" & 코드</b>"}', [], '로그인하지 못했어요 — b끝난  코드/b'],
  [200, '{}', [], '로그인하지 못했어요 — 서버 응답 200'],
  [500, 'oops', [], '로그인하지 못했어요 — 서버 응답 500'],
  [401, '{"detail":"no"}', ['session=1'], '로그인하지 못했어요 — no'],
])('the answer %i %s leaves the sign-in pending and says why', async (status, body, cookies, notice) => {
  const { authStart, readAuthFlow, finish } = await fresh();
  await authStart(null);
  service.answer = (_req, res) => res.writeHead(status, { 'Set-Cookie': cookies }).end(body);
  const answer = await finish('c');
  expect(answer.status).toBe(200);
  expect(answer.headers['set-cookie']).toBeUndefined();
  expect(answer.body).toContain(`<p>${notice}</p>`);
  expect(await readAuthFlow()).not.toBeNull();
});

test('a link that is pressed again leads no window away while it signs the user in, only once that has failed', async () => {
  const { authStart, authReturn, takeReturn, finish } = await fresh();
  await authStart(null);
  const path = '/desktop/auth/finish?code=c';
  const waiting = createServer((_, res) => authReturn(res));
  const page = ask(await listen(waiting), '/');
  await expect.poll(() => takeReturn(path)).toBe(true);
  expect(JSON.parse((await page).body)).toEqual({ path });

  const taken = [takeReturn(path)];
  service.answer = (req) => {
    taken.push(takeReturn(path));
    req.socket.destroy();
  };
  for (let times = 0; times < 2; times++) {
    await finish('c'); // the second time, as a window that was led there does
    taken.push(takeReturn(path));
  }
  expect(taken).toEqual([true, true, false, true, false]);
});

test('without a code, or too late, the user is asked to start again', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { authStart, finish, readAuthFlow } = await fresh();
  await authStart(null);
  expect((await finish('')).body).toContain('로그인 요청이 만료됐어요');
  vi.advanceTimersByTime(600_000);
  expect((await finish('c')).body).toContain('로그인 요청이 만료됐어요');
  expect(await readAuthFlow()).not.toBeNull();
});

test('a lost connection is told by its code', async () => {
  const { authStart, finish } = await fresh();
  await authStart(null);
  service.answer = (req) => req.socket.destroy();
  expect((await finish('c')).body).toContain(
    '서버에 연결하지 못했어요 — 네트워크를 확인해 주세요. (ECONNRESET)',
  );
});

test('a pending sign-in that another user has written cannot be read', async () => {
  const { authStart, file } = await fresh();
  const other = await fresh();
  await authStart(null);
  const stolen = readFileSync(file);
  await expect(other.runtime.protection.decrypt(stolen)).rejects.toThrow();
});

test('signing in still works after a crash has left the file of the protection empty', async () => {
  const { authStart, readAuthFlow, runtime } = await fresh();
  await authStart(null);
  truncateSync(join(runtime.userDataPath, 'protection-key'));
  expect(await readAuthFlow()).toBeNull();
  await authStart(null);
  expect(await readAuthFlow()).not.toBeNull();
});
