import { once } from 'node:events';
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { type IncomingMessage, request, Server, type ServerResponse } from 'node:http';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { buffer, text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { goAsBrowser } from '../system/network.ts';
import { ask, fakeService, freePort, listen, type Question } from '../testing.ts';
import { replyFreeSpace } from './free-space.ts';

const service = await fakeService();
const port = await freePort();
vi.stubEnv('TAVO_PORT', String(port));
vi.stubEnv('TAVO_SERVER', service.origin);

const resources = mkdtempSync(join(tmpdir(), 'tavo-'));
const files = ['index.html', 'projects/index.html', '404.html', 'Flag.PNG', 'core.bin', '한글 이름.txt'];
for (const name of files) {
  const file = join(resources, 'editor', name);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, name);
}
writeFileSync(join(resources, 'secret'), 'secret');

const routes = {
  authStart: vi.fn(),
  authReturn: vi.fn(),
  authFinish: vi.fn(),
  copyFile: vi.fn(),
  freeSpace: (res: ServerResponse) => replyFreeSpace(resources, res),
  models: vi.fn(),
};
const { startServer } = await import('./server.ts');
goAsBrowser(async () => ['']);
// Node gives up a request that takes five minutes: here it looks every 50 ms, and five minutes are 0.3 s.
vi.spyOn(Server.prototype, 'listen').mockImplementationOnce(function (this: Server, ...where: unknown[]) {
  const requestTimeout = this.requestTimeout / 1000;
  Object.assign(this, { connectionsCheckingInterval: 50, requestTimeout, headersTimeout: 0 });
  return this.listen(...(where as []));
});
await startServer(resources, routes);

const get = (target: string, question?: Question) => ask(port, target, question);
const foreign = { Origin: 'http://other.test' };

/** The service tells what reached it. */
beforeEach(() => {
  service.answer = async (req, res) => res.end(`${req.method} ${req.url} ${await text(req)}`.trim());
});

describe('the editor', () => {
  test.each([
    ['/editor', 200, 'index.html'],
    ['/editor/?p=1', 200, 'index.html'],
    ['/editor/projects', 200, 'projects/index.html'],
    ['/editor/projects/', 200, 'projects/index.html'],
    ['/editor/404', 200, '404.html'],
    [`/editor/${encodeURIComponent('한글 이름.txt')}`, 200, '한글 이름.txt'],
    ['/editor/none', 404, 'Not found'],
    ['/editor/index.html/x', 404, 'Not found'],
    ['/editor/..%2fsecret', 403, ''],
    ['/editor/%2e%2e%2fsecret', 403, ''],
    ['/editor/%E0%A4%A', 403, ''],
  ])('%s answers %i "%s"', async (target, status, body) => {
    expect(await get(target)).toMatchObject({ status, body });
  });

  test('files carry their type, whoever asks and how', async () => {
    const question = { method: 'POST', headers: { Host: 'other.test', ...foreign } };
    const flag = await get('/editor/Flag.PNG', question);
    expect([flag.status, flag.headers['content-type']]).toEqual([200, 'image/png']);
    expect((await get('/editor/core.bin')).headers['content-type']).toBe('application/octet-stream');
  });
});

test('the service may think for longer than a waiting connection is kept', async () => {
  service.answer = (_req, res) => setTimeout(() => res.end('at last'), 3000);
  expect(await get('/api/slow')).toMatchObject({ status: 200, body: 'at last' });
});

describe('who may ask for what', () => {
  const forbidden = { status: 403, body: '{"detail":"forbidden"}' };
  const refused = { status: 403, body: '' };
  const missing = { status: 404, body: '{"detail":"not found"}' };
  const passed = (path: string) => ({ status: 200, body: `GET ${path}` });

  test.each<[string, Question, object]>([
    ['/desktop/x', { headers: { Host: `localhost:${port}` } }, forbidden],
    ['/desktop/x', { headers: { Origin: 'null' } }, forbidden],
    ['/desktop/x', {}, missing],
    ['/desktop/free-space', {}, { body: expect.stringMatching(/^\{"freeBytes":\d+\}$/) }],
    ['/desktop/auth/start', {}, missing],
    ['/desktop/auth/start/', { method: 'POST' }, missing],
    ['/desktop/copy-file', {}, missing],
    ['/desktop', {}, passed('/desktop')],
    ['/api/x', { headers: foreign }, refused],
    ['/api/x', { headers: { Host: 'other.test' } }, refused],
    ['/%61pi/x', { headers: foreign }, refused],
    ['/a/../api/x', { headers: foreign }, refused],
    ['/a%2f..%2fapi/x', { headers: foreign }, refused],
    ['/.//api/x', { headers: foreign }, refused],
    ['/api/x', {}, passed('/api/x')],
    ['/studio/', { headers: foreign }, passed('/studio/')],
    ['/studio/', { headers: { Host: 'other.test' } }, refused],
  ])('%s with %o', async (target, question, answer) => {
    expect(await get(target, question)).toMatchObject(answer);
  });

  test.each([
    ['/editor/../studio/?a=%2F&b=%41', '/studio/?a=%2F&b=%41'],
    ['//other.test/x', '/x'],
    ['http://other.test/x?y', '/x?y'],
  ])('%s reaches the service as %s', async (target, path) => {
    expect(await get(target)).toMatchObject(passed(path));
  });

  test('an address that cannot be read gets an answer', async () => {
    expect((await get('//')).status).toBe(400);
    expect((await get('mailto:x')).status).toBe(400);
  });

  test('the own addresses reach their parts', async () => {
    const start = await get('/desktop/auth/start?mode=signup', { method: 'POST' });
    expect(start).toMatchObject({ status: 200, body: '{"ok":true}' });
    expect(routes.authStart).toHaveBeenCalledWith('signup');
    routes.models.mockImplementation((_req, res) => res.end());
    await get('/desktop/3d/jobs');
    expect(routes.models).toHaveBeenCalledOnce();
  });
});

describe('passing through', () => {
  test('headers pass as they are, but for those of the connection', async () => {
    let received: IncomingMessage | undefined;
    service.answer = (req, res) => {
      received = req;
      const cookies = ['a=1; Path=/', 'b=2; HttpOnly'];
      res.writeHead(201, {
        'Set-Cookie': cookies,
        Location: `${service.origin}/x`,
        'X-Name': Buffer.from('이름').toString('latin1'),
      });
      res.end();
    };
    const sent = {
      Cookie: 's=1',
      Referer: 'http://x.test/',
      TE: 'trailers',
      'Accept-Encoding': 'br',
      Upgrade: 'h2c',
    };
    const { status, headers } = await get('/x', { headers: sent });
    expect(status).toBe(201);
    expect(headers['set-cookie']).toEqual(['a=1; Path=/', 'b=2; HttpOnly']);
    expect(headers.location).toBe(`${service.origin}/x`);
    expect(Buffer.from(String(headers['x-name']), 'latin1').toString()).toBe('이름');
    expect(received?.headers).toMatchObject({
      host: new URL(service.origin).host,
      cookie: 's=1',
      referer: 'http://x.test/',
    });
    for (const name of ['te', 'accept-encoding', 'upgrade'])
      expect(received?.headers).not.toHaveProperty(name);
  });

  test.each(['POST', 'DELETE'])('a %s body of unknown length arrives whole', async (method) => {
    const headers = { 'Transfer-Encoding': 'chunked' };
    expect((await get('/x', { method, headers, body: 'GET /y HTTP/1.1' })).body).toBe(
      `${method} /x GET /y HTTP/1.1`,
    );
  });

  test('an unreachable service gives pages a page and the rest a detail', async () => {
    await new Promise((resolve) => service.server.close(resolve).closeAllConnections());
    const page = await get('/studio/', { headers: { Accept: 'text/html,*/*' } });
    expect([page.status, page.headers['cache-control']]).toEqual([503, 'no-store']);
    expect(page.body).toContain('네트워크 연결이 안 되어 있어요');

    const detail = { detail: '서버에 연결하지 못했습니다 — 네트워크를 확인해주세요. (ECONNREFUSED)' };
    const upload = { method: 'POST', headers: { Accept: 'text/html' }, body: Buffer.alloc(20_000_000) };
    for (const answer of [await get('/api/x'), await get('/api/x', upload)]) {
      expect([answer.status, JSON.parse(answer.body)]).toEqual([502, detail]);
    }
    await listen(service.server, Number(new URL(service.origin).port));
  });

  test('an answer that breaks off breaks off for the page too', async () => {
    service.answer = (_req, res) => {
      res.writeHead(200, { 'Content-Length': 100 });
      res.write('half', () => res.destroy());
    };
    await expect(get('/x')).rejects.toThrow('aborted');
  });

  test('an answer that cannot be passed on ends its request, not the application', async () => {
    service.answer = (req) => req.socket.end('HTTP/1.1 200 OK\r\nTrailer: X\r\nContent-Length: 2\r\n\r\nok');
    await expect(get('/x')).rejects.toThrow('socket hang up');
  });

  test('a page that leaves ends its request at the service', async () => {
    const left = new Promise<void>((resolve) => {
      service.answer = (_req, res) => {
        res.on('close', resolve);
        res.write('begin');
      };
    });
    const question = request({ port, path: '/x', headers: { Host: `127.0.0.1:${port}` } });
    question.on('response', (answer) => answer.once('data', () => question.destroy()));
    question.on('error', () => {});
    question.end();
    await left;
  });

  test('a refused upload is answered while it is still under way', async () => {
    service.answer = (req, res) => {
      res.writeHead(413).end('too large');
      req.resume();
    };
    const answer = await get('/api/uploads', { method: 'POST', body: Buffer.alloc(20_000_000) });
    expect(answer).toMatchObject({ status: 413, body: 'too large' });
  });

  test('a refused upload leaves the page its connection, even when the service closes its own', async () => {
    service.answer = (req, res) => res.writeHead(413).end('too large', () => req.socket.end());
    const page = connect(port, '127.0.0.1');
    const head = (rest: string) => `POST /x HTTP/1.1\r\nHost: 127.0.0.1:${port}\r\n${rest}\r\n\r\n`;
    page.write(head('Content-Length: 50000000'));
    page.write(Buffer.alloc(50_000_000));
    page.write(head('Connection: close'));
    expect((await text(page)).match(/too large/g)).toHaveLength(2);
  });

  test('an upload may take hours', async () => {
    const upload = request({ port, path: '/x', method: 'POST', headers: { Host: `127.0.0.1:${port}` } });
    const answer = once(upload, 'response') as Promise<[IncomingMessage]>;
    upload.write('a film');
    await wait(600);
    upload.end(', whole');
    expect(await text((await answer)[0])).toBe('POST /x a film, whole');
  });

  test('bytes pass unchanged', async () => {
    const body = Buffer.from(Array.from({ length: 300_000 }, (_, i) => (i * 7) % 256));
    let received = Buffer.alloc(0);
    service.answer = async (req, res) => {
      received = await buffer(req);
      res.end('ok');
    };
    await get('/x', { method: 'PUT', body });
    expect(received.equals(body)).toBe(true);
  });
});
