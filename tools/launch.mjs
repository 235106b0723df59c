/**
 * Opens the application as it was last built, for `npm start` and for links. Without TAVO_SERVER it runs against the
 * development service, which it starts too.
 */
import { spawn } from 'node:child_process';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { listens, PORT, SERVICE_PORT } from './ports.mjs';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));

/** On Linux the shell drives the machine's Chromium; elsewhere it runs in Electron. */
const isLinux = process.platform === 'linux';
const origin = `http://127.0.0.1:${PORT}`;
const ownService = `http://127.0.0.1:${SERVICE_PORT}`;

process.env.TAVO_LAUNCHER = fileURLToPath(import.meta.url);
process.env.TAVO_SERVER ||= ownService;
const hasService = process.env.TAVO_SERVER === ownService && (await startService());

const hasDisplay = !isLinux || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
console.log(`TAVO LABS: ${origin}/studio/${hasDisplay ? '' : ' (no display: it runs without a window)'}`);
// Asked for from Node, the package fetches its program at the first time and gives its path.
const [program, entry] = isLinux
  ? [process.execPath, 'desktop/out/main.js']
  : [createRequire(import.meta.url)('electron'), 'desktop'];
const application = spawn(program, [entry, ...process.argv.slice(2)], { stdio: 'inherit' });
application.on('exit', async (code) => {
  // One that was there already has taken over, and may have lost its service.
  while (code === 0 && hasService && (await listens(PORT))) await wait(1000);
  process.exit(code ?? 1);
});
// The application ends in order, and this process after it. Ctrl+C and a closed terminal reach both by themselves.
for (const signal of ['SIGINT', 'SIGHUP'])
  process.on(signal, () => application.exitCode === null || process.exit());
process.on('SIGTERM', () => application.kill() || process.exit());

/** In this process, so that it never outlives the application. A further start finds it there: false. */
async function startService() {
  process.env.TAVO_PUBLIC_ORIGIN = origin;
  process.env.TAVO_SERVICE_PORT = String(SERVICE_PORT);
  if (process.env.TAVO_USER_DATA)
    process.env.TAVO_SERVICE_DATA ??= join(process.env.TAVO_USER_DATA, 'service');
  for (let attempt = 0; !(await listens(SERVICE_PORT)); attempt++) {
    try {
      // A module that has failed is loaded anew only under another address.
      await import(`../service/out/main.js${'?again'.repeat(attempt)}`);
      return true;
    } catch (error) {
      if (error.code !== 'EADDRINUSE') throw error;
      if (attempt === 1)
        console.warn(
          `The system has lent port ${SERVICE_PORT} to another program. Waiting until it is back …`,
        );
      await wait(1000);
    }
  }
  return false;
}
