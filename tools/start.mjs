/** `npm start` opens the application. Without TAVO_SERVER it runs against the development service, which it starts too. */
import { spawn } from 'node:child_process';
import { createRequire } from 'node:module';
import { connect } from 'node:net';
import { join } from 'node:path';
import { installBrowser, installPackages, installPrograms, PROGRAMS, run } from './setup.mjs';

/** On Linux the shell drives the machine's Chromium; elsewhere it runs in Electron. */
const isLinux = process.platform === 'linux';

installPackages();
if (isLinux) installBrowser();
const missing = installPrograms(
  isLinux && process.env.DISPLAY ? PROGRAMS.desktop : {},
  process.env.TAVO_SERVER ? {} : PROGRAMS.service,
);
if (missing.length > 0)
  console.warn(`Not on this machine: ${missing.join(', ')}. README.md says what they are for.`);
run(process.execPath, 'tools/build.mjs');

const port = Number(process.env.TAVO_PORT) || 42117;
const origin = `http://127.0.0.1:${port}`;
const servicePort = port + 1;
if (!process.env.TAVO_SERVER) {
  process.env.TAVO_SERVER = `http://127.0.0.1:${servicePort}`;
  process.env.TAVO_PUBLIC_ORIGIN = origin;
  process.env.TAVO_SERVICE_PORT = String(servicePort);
  if (process.env.TAVO_USER_DATA)
    process.env.TAVO_SERVICE_DATA ??= join(process.env.TAVO_USER_DATA, 'service');
  // In this process, so that it never outlives the application. A further start finds it there.
  if (!(await listens(servicePort))) await import('../service/out/main.js');
}

const hasDisplay = !isLinux || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
console.log(`TAVO LABS: ${origin}/studio/${hasDisplay ? '' : ' (no display: it runs without a window)'}`);
// Asked for from Node, the package fetches its program at the first time and gives its path.
const [program, entry] = isLinux
  ? [process.execPath, 'desktop/out/main.js']
  : [createRequire(import.meta.url)('electron'), 'desktop'];
const application = spawn(program, [entry, ...process.argv.slice(2)], { stdio: 'inherit' });
application.on('exit', (code) => process.exit(code ?? 1));
// The application ends in order, and this process after it. Ctrl+C reaches both by itself.
process.on('SIGINT', () => {});
process.on('SIGTERM', () => application.kill());

function listens(onPort) {
  return new Promise((resolve) => {
    const socket = connect(onPort, '127.0.0.1');
    socket.on('connect', () => socket.destroy() && resolve(true));
    socket.on('error', () => resolve(false));
  });
}
