/** `npm start` makes everything ready and opens the application. */
import { existsSync } from 'node:fs';
import { listens, PORT } from './ports.mjs';
import { installBrowser, installPackages, installPrograms, PROGRAMS, run } from './setup.mjs';

// What is new would not fit the service that runs.
if (existsSync('desktop/out/main.js') && (await listens(PORT)))
  console.log('TAVO LABS is running already. End it first to see what has changed since.');
else makeReady();
await import('./launch.mjs');

function makeReady() {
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
}
