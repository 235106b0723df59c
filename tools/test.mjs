/** `npm test` checks and tests everything; `npm test -- NAME` runs the test files whose path contains NAME. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { installBrowser, installPackages, installPrograms, PROGRAMS, run } from './setup.mjs';

installPackages();
installBrowser();
const missing = installPrograms(...Object.values(PROGRAMS));
if (missing.length > 0) {
  console.error(`Not on this machine: ${missing.join(', ')}. What needs them can't be tested.`);
  if (process.env.CI === 'true') process.exit(1);
}
// Whatever tests leave in the temporary folder goes with it, also when they are broken off.
const temporary = mkdtempSync(join(tmpdir(), 'tavo-tests-'));
for (const name of ['TMPDIR', 'TEMP', 'TMP']) process.env[name] = temporary;
process.on('exit', () =>
  rmSync(temporary, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 }),
);
process.on('SIGINT', () => {}); // ends the tests, and this process after them

const names = process.argv.slice(2);
if (names.length === 0) run(process.execPath, 'tools/check.mjs');
run(process.execPath, 'node_modules/vitest/vitest.mjs', 'run', ...names);
