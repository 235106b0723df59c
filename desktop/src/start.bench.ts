import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { it } from 'vitest';
import { median, printFigure } from '../../apps/web/testing/bench.ts';
import { fakeService, freePort, removeProfile, TEST_FLAGS } from './testing.ts';

it('from the click on the icon to the first picture', async () => {
  execFileSync(process.execPath, ['tools/build.mjs', 'desktop']);
  const service = await fakeService();
  let painted = () => {};
  service.answer = (req, res) => {
    if (req.url === '/painted') painted();
    res.writeHead(200, { 'Content-Type': 'text/html' });
    res.end(`<!doctype html><h1>Studio</h1><script>requestAnimationFrame(() => fetch('/painted'))</script>`);
  };
  const userData = mkdtempSync(join(tmpdir(), 'tavo-'));
  const env = {
    ...process.env,
    TAVO_PORT: String(await freePort()),
    TAVO_SERVER: service.origin,
    TAVO_USER_DATA: userData,
    TAVO_CHROMIUM_FLAGS: TEST_FLAGS.join('\n'),
    XDG_DATA_HOME: tmpdir(),
  };
  const times: number[] = [];
  for (let start = 0; start < 6; start++) {
    const begun = performance.now();
    const picture = new Promise<void>((resolve) => {
      painted = resolve;
    });
    const application = spawn(process.execPath, ['desktop/out/main.js'], { env });
    await picture;
    times.push(performance.now() - begun);
    application.kill();
    await once(application, 'exit');
  }
  await removeProfile(userData);
  printFigure('The first start', times[0] ?? 0, 3000);
  printFigure('Every other start', median(times.slice(1)), 2000);
});
