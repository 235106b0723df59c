/**
 * `npm run bench` prints what a person waits for, each figure beside its limit or a peer measured in the same run.
 * A benchmark is a file `NAME.bench.ts`; `npm run bench -- NAME` runs those whose path contains NAME.
 */
import { installBrowser, installPackages, installPrograms, PROGRAMS, run } from './setup.mjs';

installPackages();
installBrowser();
installPrograms(...Object.values(PROGRAMS));
run(
  process.execPath,
  'node_modules/vitest/vitest.mjs',
  'run',
  '--config',
  'vitest.bench.config.ts',
  ...process.argv.slice(2),
);
