import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { request } from 'node:http';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { formOf, pdf } from '../../testing/media.ts';
import { emptyService, PASSWORD, school } from '../../testing/service.ts';

afterEach(() => vi.useRealTimers());
const minutesLater = (minutes: number) =>
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + minutes * 60_000 });
const person = (user_id: string, more: object = {}) => ({ user_id, password: PASSWORD, ...more });

test('an empty service makes one first account, which lasts over restarts', async () => {
  const first = await emptyService();
  const visitor = first.stranger();
  expect(await visitor.does('GET /auth/needs-bootstrap')).toEqual({ needs_bootstrap: true });
  expect(await (await visitor.ask('GET /auth/me')).json()).toEqual({ detail: '로그인이 필요해요.' });
  const both = await Promise.all(
    ['kim', 'lee'].map((name) => visitor.status('POST /auth/bootstrap', person(name))),
  );
  expect(both.toSorted()).toEqual([200, 409]);
  await first.close();

  const later = (await emptyService({ dataFolder: first.dataFolder })).stranger();
  const user_id = both[0] === 200 ? 'kim' : 'lee';
  expect(await later.status('POST /auth/login', { user_id, password: 'wrong' })).toBe(401);
  const signedIn = await later.ask('POST /auth/login', person(user_id));
  expect(signedIn.headers.get('set-cookie')).toMatch(
    /^tavo_session=[\w-]{43}; HttpOnly; SameSite=Lax; Path=\/; Max-Age=2592000$/,
  );
  expect(await later.does('GET /auth/me')).toEqual({ user_id, nickname: '', role: 'admin', email: '' });
  const { cookie } = later;
  await later.does('POST /auth/logout');
  expect(await Object.assign(later, { cookie }).status('GET /auth/me')).toBe(401);
});

test('an invite makes one account, and sign-up is open while one is left', async () => {
  const { boss, stranger } = await school();
  const isOpen = async () => (await stranger().does('GET /auth/signup-open')).open;
  const signUp = (name: string, code: string) =>
    stranger().status('POST /auth/signup', person(name, { code }));
  expect([await isOpen(), await signUp('lee', '')]).toEqual([false, 403]);
  expect(await boss.status('POST /auth/invites', { count: 51 })).toBe(400);
  const [code, revoked] = (await boss.does('POST /auth/invites', { count: 2, note: '1반' })).codes;
  await boss.does(`DELETE /auth/invites/${revoked}`);
  expect([await isOpen(), await signUp('lee', revoked), await signUp('kim', code)]).toEqual([true, 403, 409]);
  expect((await Promise.all([signUp('lee', code), signUp('park', code.toLowerCase())])).toSorted()).toEqual([
    200, 403,
  ]);
  expect(await isOpen()).toBe(false);
  expect((await boss.does('GET /auth/invites')).invites).toEqual([
    { code, note: '1반', used_by: expect.any(String), used_at: expect.any(String) },
  ]);
});

test('the standing code is never used up', async () => {
  const { stranger } = await emptyService({ signupCode: '봄학기' });
  expect(await stranger().status('POST /auth/signup', person('kim', { code: '여름' }))).toBe(403);
  for (const name of ['kim', 'lee'])
    expect(await stranger().does('POST /auth/signup', person(name, { code: '봄학기' }))).toMatchObject({
      role: 'user',
    });
});

test('guessing ends after ten attempts, also when they come at once, and only for a minute', async () => {
  const { stranger } = await school();
  // The clock stands still: a slow machine must not let the minute pass.
  minutesLater(0);
  for (const [call, guess, refused] of [
    ['POST /auth/login', { user_id: 'kim', password: 'guess' }, 401],
    ['POST /auth/signup', person('lee', { code: 'guess' }), 403],
  ] as const) {
    const answers = await Promise.all(Array.from({ length: 13 }, () => stranger().status(call, guess)));
    expect(answers.toSorted()).toEqual([...Array(10).fill(refused), 429, 429, 429]);
  }
  expect(await stranger().status('POST /auth/login', person('kim'))).toBe(429);
  expect(await stranger().status('POST /auth/login', person('boss'))).toBe(200);
  minutesLater(1.1);
  expect(await stranger().status('POST /auth/login', person('kim'))).toBe(200);
});

test('the application gets a session only with the secret behind its challenge', async () => {
  const { kim, stranger } = await school();
  const verifier = 'v'.repeat(43);
  const { code } = await kim.does('POST /auth/app-code', {
    challenge: createHash('sha256').update(verifier).digest('base64url'),
  });
  const exchange = (secret: string) =>
    stranger().status('POST /auth/app-exchange', { code, verifier: secret });
  expect([await exchange('w'.repeat(43)), await exchange(verifier), await exchange(verifier)]).toEqual([
    401, 200, 401,
  ]);
});

test('a reset link is good once, for half an hour and for the address it was sent to, and ends all sessions', async () => {
  const { boss, kim, stranger, dataFolder } = await school();
  await boss.does('PUT /users/kim', { email: 'Kim@school.test' });
  const request = (account: string) => stranger().does('POST /auth/reset/request', { account });
  const confirm = (token: string | undefined) =>
    stranger().status('POST /auth/reset/confirm', { token, new_password: 'a new password' });
  const letters = () =>
    readdirSync(join(dataFolder, 'outbox')).map((name) =>
      readFileSync(join(dataFolder, 'outbox', name), 'utf8'),
    );
  const token = () => /\/reset\?token=(\S+)/.exec(letters().join())?.[1];

  const reply = await request('kim');
  expect([await request('nobody'), await request('boss'), await request('')]).toEqual([reply, reply, reply]);
  expect(letters()).toHaveLength(1);
  minutesLater(31);
  expect(await confirm(token())).toBe(400);

  await request('kim');
  await boss.does('PUT /users/kim', { email: 'kim@home.test' });
  expect(await confirm(token())).toBe(400);

  await request('kim@home.test');
  expect([await confirm(token()), await confirm(token()), await kim.status('GET /auth/me')]).toEqual([
    200, 400, 401,
  ]);
  await kim.does('POST /auth/login', { user_id: 'kim', password: 'a new password' });

  await boss.does('PUT /users/boss', { email: 'boss@school.test' });
  await boss.does('POST /auth/impersonate', { user_id: 'kim' });
  await request('boss');
  expect([await confirm(token()), await boss.status('GET /auth/me')]).toEqual([200, 401]);
});

test("an operator looks through a user's account for half an hour, and changes nothing", async () => {
  const { boss, enrol } = await school();
  await enrol('teacher', { role: 'teacher' });
  expect(await boss.status('POST /auth/impersonate', { user_id: 'teacher' })).toBe(403);
  await boss.does('POST /auth/impersonate', { user_id: 'kim' });
  expect((await boss.does('GET /auth/me')).user_id).toBe('kim');
  for (const call of ['POST /generations/note', 'POST /auth/app-code', 'GET /users'])
    expect(await boss.status(call)).toBe(403);
  const { cookie } = boss;
  minutesLater(31);
  expect(await boss.status('GET /auth/me')).toBe(401);
  vi.useRealTimers();
  await Object.assign(boss, { cookie }).does('POST /auth/logout');
});

test("an operator's view of a user ends with their account, and so does a request whose body is arriving", async () => {
  const { boss, enrol, stranger, origin } = await school();
  const lee = await enrol('lee', { role: 'admin' });
  const viewing = stranger();
  await viewing.does('POST /auth/login', person('lee'));
  await viewing.does('POST /auth/impersonate', { user_id: 'kim' });

  /** Gives what sends the body, once the service has the head. */
  async function begin(path: string, body: BodyInit) {
    const whole = new Request(origin, { method: 'POST', body });
    const headers = Object.fromEntries(whole.headers);
    const bytes = Buffer.from(await whole.arrayBuffer());
    const sending = request(`${origin}/api${path}`, {
      method: 'POST',
      headers: {
        ...headers,
        cookie: lee.cookie,
        'Content-Length': bytes.length,
        Expect: '100-continue',
      },
    });
    await once(sending, 'continue');
    return async () => {
      sending.end(bytes);
      const [reply] = await once(sending, 'response');
      return reply.resume().statusCode;
    };
  }
  const finish = [
    await begin('/users', new Blob([JSON.stringify(person('park'))], { type: 'application/json' })),
    await begin('/tools/pdf/extract-text', formOf({ 'a.pdf': pdf('a') })),
  ];
  await boss.does('DELETE /users/lee');
  expect([await finish[0]?.(), await finish[1]?.(), await viewing.status('GET /auth/me')]).toEqual([
    401, 401, 401,
  ]);
});

test('names and addresses are taken once, and a name made anew inherits nothing', async () => {
  const { boss, kim, enrol, filesOnDisk } = await school();
  await boss.does('PUT /users/kim', { email: 'kim@school.test' });
  for (const [call, body, status] of [
    ['POST /users', person('kim'), 409],
    ['POST /users', person('lee', { email: 'KIM@school.test' }), 409],
    ['POST /users', person(''), 400],
    ['POST /users', person('..'), 400],
    ['POST /users', person('lee', { role: 'king' }), 400],
    ['PUT /users/boss', { email: 'kim@school.test' }, 409],
    ['DELETE /users/boss', undefined, 409],
    ['DELETE /users/nobody', undefined, 404],
  ] as const)
    expect([call, body, await boss.status(call, body)]).toEqual([call, body, status]);

  await kim.generate('sample-image', { prompt: '고양이' });
  await boss.does('DELETE /users/kim');
  const successor = await enrol('kim');
  expect([
    await kim.status('GET /auth/me'),
    await successor.items(),
    await successor.balance(),
    filesOnDisk(),
  ]).toEqual([401, [], 1000, []]);
});
