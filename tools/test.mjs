/** `npm test` checks and tests everything; `npm test -- NAME` runs the test files whose path contains NAME. */
import { installBrowser, installPackages, run } from './setup.mjs';

installPackages();
installBrowser();
const names = process.argv.slice(2);
if (names.length === 0) run(process.execPath, 'tools/check.mjs');
run(process.execPath, 'node_modules/vitest/vitest.mjs', 'run', ...names);
