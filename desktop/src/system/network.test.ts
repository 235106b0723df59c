/** A company's network: its proxy is the only way out, and reads along with a certificate that only the system trusts. */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import http, { createServer, type IncomingMessage } from 'node:http';
import https from 'node:https';
import { connect } from 'node:net';
import { join } from 'node:path';
import type { Duplex } from 'node:stream';
import tls from 'node:tls';
import { beforeEach, expect, test, vi } from 'vitest';
import { ask, freePort, listen, newFolder } from '../testing.ts';

const folder = newFolder();

function identify(name: string, host: string) {
  const [key, cert] = [join(folder, `${name}.key`), join(folder, `${name}.pem`)];
  const subject = ['-subj', `/CN=${name}`, '-addext', `subjectAltName=DNS:${host}`];
  const request = ['req', '-x509', '-newkey', 'rsa:2048', '-nodes', '-keyout', key, '-out', cert, ...subject];
  execFileSync('openssl', request, { stdio: 'ignore' });
  return { key: readFileSync(key), cert: readFileSync(cert) };
}

/** Answers as the service. */
async function inspector(name: string) {
  const identity = identify(name, 'service.test');
  const server = https.createServer(identity, (req, res) =>
    res.writeHead(200, { 'Set-Cookie': 'session=1' }).end(req.url),
  );
  return { ...identity, port: await listen(server.unref()) };
}

async function proxyTo(port: number, server: http.Server = createServer()) {
  const asked: string[] = [];
  server.on('connect', ({ url, headers }: IncomingMessage, page: Duplex) => {
    asked.push(`${url} ${headers['proxy-authorization']}`);
    const line = connect(port, '127.0.0.1', () => page.write('HTTP/1.1 200 OK\r\n\r\n'));
    line.pipe(page).pipe(line);
  });
  return { asked, at: `127.0.0.1:${await listen(server.unref())}` };
}

const company = await inspector('company');
const stranger = await inspector('stranger');
const proxy = await proxyTo(company.port);
const ownLine = identify('proxy', 'localhost');
const port = await freePort();
const trusted = join(folder, 'trusted.pem');
writeFileSync(trusted, Buffer.concat([company.cert, ownLine.cert]));
vi.stubEnv('SSL_CERT_FILE', trusted);
vi.stubEnv('TAVO_SERVER', 'https://service.test');
vi.stubEnv('TAVO_PORT', String(port));

const { goAsBrowser } = await import('./network.ts');
const { startServer } = await import('../server/server.ts');
const { downloadVerify } = await import('../blender/download.ts');
const { createSignIn } = await import('../sign-in.ts');
const { MemoryRuntime } = await import('../runtime/memory.ts');

const ways: string[] = [];
goAsBrowser(async () => ways);
await startServer('', {
  authStart() {},
  authReturn() {},
  authFinish() {},
  copyFile() {},
  freeSpace() {},
  models() {},
});

beforeEach(() => {
  ways.splice(0, 9, `http://${proxy.at}`);
  proxy.asked.length = 0;
  https.globalAgent.destroy();
});

test('pages of the service, signing in and downloads reach their server', async () => {
  expect(await ask(port, '/studio/')).toMatchObject({ status: 200, body: '/studio/' });

  const signIn = createSignIn(new MemoryRuntime());
  await signIn.authStart(null);
  const finish = createServer((req, res) => void signIn.authFinish(new URL(req.url ?? '', 'http://x'), res));
  expect((await ask(await listen(finish.unref()), '/?code=c')).headers['set-cookie']).toEqual(['session=1']);

  const sum = createHash('sha256').update('/engine').digest('hex');
  await downloadVerify('https://service.test/engine', join(folder, 'engine'), sum, () => {});
  expect(new Set(proxy.asked)).toEqual(new Set(['service.test:443 undefined']));
});

test('a certificate that the system does not trust is refused', async () => {
  const { at } = await proxyTo(stranger.port);
  ways[0] = `http://${at}`;
  expect((await ask(port, '/studio/')).body).toContain('(DEPTH_ZERO_SELF_SIGNED_CERT)');
});

test('where one proxy fails, the next is asked, by name and key if it has them', async () => {
  ways.unshift(`http://127.0.0.1:${await freePort()}`, `http://me:k%3Ay@${proxy.at}`);
  expect((await ask(port, '/studio/')).status).toBe(200);
  expect(proxy.asked).toEqual([`service.test:443 Basic ${btoa('me:k:y')}`]);
});

test('a proxy may be reached by an encrypted line, and is known by its own name', async () => {
  const { asked, at } = await proxyTo(company.port, https.createServer(ownLine));
  ways[0] = `https://${at.replace('127.0.0.1', 'localhost')}`;
  expect(await ask(port, '/studio/')).toMatchObject({ status: 200, body: '/studio/' });
  expect(asked).toHaveLength(1);
});

test('this machine is reached directly', async () => {
  const origin = `http://127.0.0.1:${port}`;
  const answer = await new Promise<IncomingMessage>((resolve) => http.get(`${origin}/editor/none`, resolve));
  expect([answer.statusCode, proxy.asked]).toEqual([404, []]);
});

test('newer Nodes name the system’s certificates themselves', async () => {
  vi.stubEnv('SSL_CERT_FILE', '');
  const getCACertificates = (kind: string) => (kind === 'system' ? [String(company.cert)] : []);
  Object.assign(tls, { getCACertificates });
  vi.resetModules();
  (await import('./network.ts')).goAsBrowser(async () => ways);
  const answer = new Promise((resolve, reject) =>
    https.get('https://service.test/', ({ statusCode }) => resolve(statusCode)).on('error', reject),
  );
  expect(await answer).toBe(200);
});
