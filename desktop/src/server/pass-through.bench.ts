import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { promisify } from 'node:util';
import { it, vi } from 'vitest';
import { median, printFigure } from '../../../apps/web/testing/bench.ts';
import { freePort } from '../testing.ts';

/** As fast as a good line to the service: 1 Gbit/s. */
const LINE_BYTES_PER_MS = 125_000;

/** The service in a process of its own: `/line/N` sends N megabytes as such a line would, `/N` as fast as it can. */
const SERVICE = `
const block = Buffer.alloc(65536);
const wait = (ms) => new Promise((next) => setTimeout(next, ms));
require('http').createServer(async (req, res) => {
  for await (const _ of req);
  const bytes = Number(req.url.split('/').at(-1)) * 1e6;
  if (!bytes) return res.end('{"ok":true}');
  const start = performance.now();
  for (let sent = 0; sent < bytes; sent += block.length) {
    if (!res.write(block)) await new Promise((next) => res.once('drain', next));
    const early = sent / ${LINE_BYTES_PER_MS} - (performance.now() - start);
    if (req.url.startsWith('/line') && early > 1) await wait(early);
  }
  res.end();
}).listen(0, '127.0.0.1', function () { console.log(this.address().port); });`;

/** A page in another: asks one address and prints how many milliseconds it took. */
const CLIENT = `
const [address, host, times] = process.argv.slice(1);
const agent = new (require('http').Agent)({ keepAlive: true });
const ask = () => new Promise((done, fail) => {
  const start = performance.now();
  require('http').get(address, { agent, headers: { host } }, (res) =>
    res.on('data', () => {}).on('end', () => done(performance.now() - start))).on('error', fail);
});
(async () => {
  const all = [];
  for (let i = 0; i < times; i++) all.push(await ask());
  console.log(JSON.stringify(all));
  process.exit();
})();`;

it('passing through to the service', async () => {
  const service = spawn(process.execPath, ['-e', SERVICE], { stdio: ['ignore', 'pipe', 'inherit'] });
  const [servicePort] = await once(service.stdout, 'data');
  const direct = `127.0.0.1:${String(servicePort).trim()}`;
  const local = `127.0.0.1:${await freePort()}`;
  vi.stubEnv('TAVO_SERVER', `http://${direct}`);
  vi.stubEnv('TAVO_PORT', local.split(':')[1]);
  const { startServer } = await import('./server.ts');
  await startServer('', {
    authStart() {},
    authReturn() {},
    authFinish() {},
    copyFile() {},
    freeSpace() {},
    models() {},
  });

  const ask = async (host: string, path: string, times: number): Promise<number[]> => {
    const args = ['-e', CLIENT, `http://${host}${path}`, host, String(times)];
    return JSON.parse((await promisify(execFile)(process.execPath, args)).stdout);
  };

  const small: number[] = [];
  const shares = { '/line/250': [] as number[], '/1000': [] as number[] };
  for (let round = 0; round < 5; round++) {
    const typical = async (host: string) => median((await ask(host, '/', 2000)).slice(500));
    small.push((await typical(local)) - (await typical(direct)));
    for (const [path, measured] of Object.entries(shares)) {
      const [through = 0] = await ask(local, path, 1);
      const [straight = 0] = await ask(direct, path, 1);
      measured.push((100 * straight) / through);
    }
  }
  const percent = (values: number[]) => `${median(values).toFixed(0)} %`;
  printFigure('A small request takes longer by', median(small), 1);
  console.log(
    `Throughput on a line of 1 Gbit/s: ${percent(shares['/line/250'])} of a direct connection, at least 80 %`,
  );
  console.log(
    `With the service on the same machine: ${percent(shares['/1000'])}, since every byte is copied twice`,
  );

  const before = process.memoryUsage().rss;
  let most = before;
  const watch = setInterval(() => {
    most = Math.max(most, process.memoryUsage().rss);
  }, 20);
  await ask(local, '/2000', 1);
  clearInterval(watch);
  console.log(`Memory while 2 GB pass: ${((most - before) / 1e6).toFixed(0)} MB more`);
  service.kill();
});
