import { createHash } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { startService } from './server.ts';

const cleanUp: (() => unknown)[] = [];
afterEach(async () => {
  for (const step of cleanUp.splice(0).reverse()) await step();
});

function folder() {
  const made = mkdtempSync(join(tmpdir(), 'tavo-service-'));
  cleanUp.push(() => rmSync(made, { recursive: true }));
  return made;
}

/** A browser with cookies, in front of a service of its own. */
async function visit(dataFolder = folder(), signupCode?: string) {
  const pagesFolder = folder();
  writeFileSync(join(pagesFolder, 'index.html'), 'studio');
  const service = await startService({
    port: 0,
    dataFolder,
    pagesFolder,
    publicOrigin: 'http://127.0.0.1:42117',
    signupCode,
  });
  cleanUp.push(service.close);
  let cookie = '';
  const ask = async (method: string, path: string, body?: object, headers: Record<string, string> = {}) => {
    const response = await fetch(service.origin + path, {
      method,
      headers: { cookie, ...(body && { 'Content-Type': 'application/json' }), ...headers },
      ...(body && { body: JSON.stringify(body) }),
    });
    cookie = response.headers.get('set-cookie')?.split(';')[0] ?? cookie;
    return response;
  };
  const json = async (...args: Parameters<typeof ask>) => {
    const response = await ask(...args);
    return [response.status, await response.json()];
  };
  return { ask, json, close: service.close };
}

const FIRST = { user_id: 'kim', password: '12345678', nickname: '김' };

test('an empty service makes one first account, which lasts over restarts', async () => {
  const data = folder();
  const first = await visit(data);
  expect(await first.json('GET', '/api/auth/needs-bootstrap')).toEqual([200, { needs_bootstrap: true }]);
  expect(await first.json('GET', '/api/auth/me')).toEqual([401, { detail: '로그인이 필요해요.' }]);
  const both = await Promise.all([
    first.json('POST', '/api/auth/bootstrap', FIRST),
    first.json('POST', '/api/auth/bootstrap', { ...FIRST, user_id: 'lee' }),
  ]);
  expect(both.map(([status]) => status).toSorted()).toEqual([200, 409]);
  await first.close();

  const later = await visit(data);
  const [user_id] = both[0]?.[0] === 200 ? ['kim'] : ['lee'];
  expect((await later.json('POST', '/api/auth/login', { user_id, password: 'wrong' }))[0]).toBe(401);
  const signedIn = await later.ask('POST', '/api/auth/login', { user_id, password: FIRST.password });
  expect(signedIn.headers.get('set-cookie')).toMatch(
    /^tavo_session=[\w-]{43}; HttpOnly; SameSite=Lax; Path=\/; Max-Age=2592000$/,
  );
  expect((await later.json('GET', '/api/auth/me'))[1]).toMatchObject({ user_id, role: 'admin' });
  await later.ask('POST', '/api/auth/logout');
  expect((await later.json('GET', '/api/auth/me'))[0]).toBe(401);
});

test('others join with the code that they were given', async () => {
  const closed = await visit();
  expect((await closed.json('POST', '/api/auth/signup', { ...FIRST, code: '' }))[0]).toBe(403);
  const open = await visit(undefined, '봄학기');
  expect((await open.json('POST', '/api/auth/signup', { ...FIRST, code: '여름' }))[0]).toBe(403);
  expect((await open.json('POST', '/api/auth/signup', { ...FIRST, code: '봄학기' }))[1]).toMatchObject({
    role: 'user',
  });
});

test('a film from the editor is in the library, whole and in parts, for its owner alone', async () => {
  const { ask, json } = await visit();
  await ask('POST', '/api/auth/bootstrap', FIRST);
  const film = { data_url: `data:video/webm;codecs=vp9;base64,${btoa('0123456789')}`, name: '내 영화' };
  expect((await json('POST', '/api/uploads/editor', film))[0]).toBe(200);
  await json('POST', '/api/uploads/editor', { ...film, name: '둘째' });
  const html = { data_url: `data:text/html;base64,${btoa('<script>')}`, name: 'x' };
  expect((await json('POST', '/api/uploads/editor', html))[0]).toBe(400);

  const [, items] = await json('GET', '/api/generations?modality=video&limit=10');
  expect(items.map((item: { prompt: string }) => item.prompt)).toEqual(['둘째', '내 영화']);
  const address = new URL(items[1].outputs[0]);
  expect(address.origin).toBe('http://127.0.0.1:42117');
  const part = await ask('GET', address.pathname, undefined, { range: 'bytes=2-4' });
  expect([part.status, await part.text()]).toEqual([206, '234']);
  expect((await fetch(part.url)).status).toBe(401);
});

test('the application gets a session only with the secret behind its challenge', async () => {
  const { ask, json } = await visit();
  await ask('POST', '/api/auth/bootstrap', FIRST);
  const verifier = 'v'.repeat(43);
  const challenge = createHash('sha256').update(verifier).digest('base64url');
  const [, { code }] = await json('POST', '/api/auth/app-code', { challenge });
  const exchange = async (with_: object) =>
    (await json('POST', '/api/auth/app-exchange', { code, ...with_ }))[0];
  expect(await exchange({ verifier: 'w'.repeat(43) })).toBe(401);
  expect(await exchange({ verifier })).toBe(200);
  expect(await exchange({ verifier })).toBe(401);
});

test('every address of the Studio is its page, but a missing file is missing', async () => {
  const { ask } = await visit();
  for (const [path, status] of [
    ['/studio/', 200],
    ['/studio/image?rsid=s_a', 200],
    ['/assets/gone.js', 404],
  ] as const)
    expect([path, (await ask('GET', path)).status]).toEqual([path, status]);
});
