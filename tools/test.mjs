/** `npm test` checks and tests everything; `npm test -- NAME` runs the test files whose path contains NAME. */
import { installBrowser, installPackages, installPrograms, PROGRAMS, run } from './setup.mjs';

installPackages();
installBrowser();
const missing = installPrograms(...Object.values(PROGRAMS));
if (missing.length > 0) {
  console.error(`Not on this machine: ${missing.join(', ')}. What needs them can't be tested.`);
  if (process.env.CI === 'true') process.exit(1);
}
const names = process.argv.slice(2);
if (names.length === 0) run(process.execPath, 'tools/check.mjs');
run(process.execPath, 'node_modules/vitest/vitest.mjs', 'run', ...names);
