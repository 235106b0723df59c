/*
 * Tests the service from outside at its edges: which addresses give a page, which requests are
 * refused, who may call what, and how an older data file is taken over. Services are started by
 * the shared helpers, with kim as an ordinary user and strangers without a session. The first
 * three tests each need one service. The last writes a data folder by hand and starts two services
 * on it in turn, so its steps depend on their order.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { emptyService, PASSWORD, PUBLIC_ORIGIN, school, scratchFolder } from '../testing/service.ts';
import { hashPassword } from './accounts/passwords.ts';

test('every address of the Studio is its page, but a missing file is missing', async () => {
  const visitor = (await emptyService()).stranger();
  // Unknown paths under the Studio still give the page, while missing assets and API addresses
  // give 404. The slashes are written as %2f because URL parsing would fold plain "../" away
  // before the request is sent.
  for (const [path, status] of [
    ['/', 200],
    ['/studio/', 200],
    ['/studio/image?rsid=s_a', 200],
    ['/assets/gone.js', 404],
    ['/..%2f..%2fetc/hosts.txt', 404],
    ['/api/nothing', 404],
  ] as const)
    expect([path, (await visitor.open(path)).status]).toEqual([path, status]);
  // A missing file must not be remembered by the browser, or it would stay missing after it
  // appears.
  expect((await visitor.open('/assets/gone.js')).headers.get('cache-control')).toBe('no-store');
});

test('other sites are refused, and so are bodies that are too large or no JSON', async () => {
  const { kim, origin } = await school();
  // Uses node:http because fetch doesn't let a caller set Host or a false Content-Length. The
  // headers passed in are spread last and so replace the defaults. An error is ignored, since the
  // connection may break once the early refusal has been sent.
  const raw = (headers: Record<string, string>) =>
    new Promise((resolve) =>
      request(
        `${origin}/api/generations/note`,
        { method: 'POST', headers: { cookie: kim.cookie, 'Content-Type': 'application/json', ...headers } },
        (reply) => resolve(reply.resume().statusCode),
      )
        .on('error', () => {})
        .end('{"text":"a"}'),
    );
  expect(await raw({ Host: 'other.test' })).toBe(403);
  expect(await raw({ Origin: 'http://other.test' })).toBe(403);
  // Both the public origin and the address the service listens on count as its own.
  expect(await raw({ Origin: PUBLIC_ORIGIN })).toBe(200);
  expect(await raw({ Origin: origin })).toBe(200);
  expect(await raw({ 'Content-Type': 'text/plain' })).toBe(415);
  // Claims 101 MiB, 105,906,176 bytes, but sends 12. The 413 must therefore come from the header,
  // without waiting for a body that never arrives in full.
  expect(await raw({ 'Content-Length': String(101 * 2 ** 20) })).toBe(413);
  expect(await (await kim.ask('POST /generations/note', { text: 5 })).json()).toEqual({
    detail: "'text' 값이 올바르지 않아요.",
  });
});

test("what is the operator's is closed to users, and all but signing in to strangers", async () => {
  const { kim, stranger } = await school();
  // The names and ids in these calls are mere fillers: the role has to be checked before anything
  // is looked up, so they needn't exist.
  const operators =
    `GET /auth/invites, POST /auth/invites, DELETE /auth/invites/a, POST /auth/impersonate, GET /users,
    POST /users, PUT /users/kim, DELETE /users/boss, POST /credits/adjust, POST /credits/bulk-adjust, GET /credits/report/raw,
    GET /credits/pricing, PUT /settings, POST /credits/exchange-refresh, GET /credits/cost-guard, PUT /credits/cost-guard,
    GET /credits/cost-report, GET /credits/cost-failures, GET /credits/api-calls, GET /notices, POST /notices,
    DELETE /notices/1, GET /maintenance/upcoming, POST /maintenance, PUT /maintenance/1/status, DELETE /maintenance/1,
    GET /chat/support/admin/tickets, POST /chat/support/admin/tickets/1/reply, DELETE /chat/support/admin/tickets/1`.split(
      /,\s+/,
    );
  // The call itself is part of both arrays, so a failure shows which route it was. Signed in
  // without the role gives 403; not signed in gives 401.
  for (const call of operators)
    expect([call, await kim.status(call), await stranger().status(call)]).toEqual([call, 403, 401]);
  for (const call of [
    'GET /models',
    'GET /generations',
    'POST /tools/pdf/split',
    'GET /workflows',
    'GET /notices/active',
  ])
    expect([call, await stranger().status(call)]).toEqual([call, 401]);
});

test('the records of the first service are taken over, once', async () => {
  const dataFolder = scratchFolder();
  // The file on disk and the "file:" entry in the record must bear the same name, or the film
  // couldn't be fetched below.
  const name = `${'a'.repeat(32)}.webm`;
  mkdirSync(join(dataFolder, 'files'));
  writeFileSync(join(dataFolder, 'files', name), 'film');
  const item = {
    id: 7,
    user_id: 'kim',
    modality: 'video',
    model_id: 'editor',
    prompt: '영화',
    session_id: '',
    created_at: '2026-01-01T00:00:00.000Z',
  };
  // The session is stored as the hash of "token", while the cookie below carries "token" itself.
  // The balance of 40 and the id 7 are chosen to be recognised after the takeover.
  const old = {
    accounts: [
      {
        user_id: 'kim',
        nickname: '김',
        role: 'user',
        email: '',
        password: await hashPassword(PASSWORD),
        credits: 40,
      },
    ],
    sessions: [
      {
        tokenHash: createHash('sha256').update('token').digest('base64url'),
        user_id: 'kim',
        expires: Date.now() + 3_600_000,
      },
    ],
    generations: [{ ...item, outputs: [`file:${name}`] }],
  };
  writeFileSync(join(dataFolder, 'data.json'), JSON.stringify(old));
  const first = await emptyService({ dataFolder });
  // No login here: the old cookie has to work, which shows that the sessions were taken over too.
  const kim = Object.assign(first.stranger(), { cookie: 'tavo_session=token' });
  const [film] = await kim.items();
  expect([await kim.balance(), film?.id, String(await kim.bytes(film?.outputs[0]))]).toEqual([40, 7, 'film']);
  // Deleting the one old item sets up the second start: were the old records taken over again, it
  // would come back.
  await kim.does('DELETE /generations/7');
  await first.close();

  kim.origin = (await emptyService({ dataFolder })).origin;
  // Signing in by password shows that the old hash still fits.
  await kim.does('POST /auth/login', { user_id: 'kim', password: PASSWORD });
  await kim.does('POST /generations/note', { text: '새 글' });
  // The single id 8 proves two things: item 7 hasn't returned, and its number isn't given out
  // again.
  expect((await kim.items()).map(({ id }) => id)).toEqual([8]);
});
