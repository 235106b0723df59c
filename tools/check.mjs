/** Types, lint and import directions, side by side; prints all that is wrong and fails if anything is. */
import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));

const checks = [
  ['node_modules/typescript/bin/tsc', '--pretty', 'false'],
  [
    'node_modules/@biomejs/biome/bin/biome',
    'ci',
    '--error-on-warnings',
    '--colors=off',
    '--reporter=concise',
  ],
  ['tools/layers.mjs'],
];

const codes = await Promise.all(
  checks.map(
    (args) =>
      new Promise((resolve) =>
        spawn(process.execPath, args, { stdio: 'inherit' }).on('exit', (code) => resolve(code ?? 1)),
      ),
  ),
);
process.exitCode = codes.some((code) => code !== 0) ? 1 : 0;
