/** Builds every part, or the folders named, and lays the editor into the application's resources. */
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { layEditor, renew } from './lay-editor.mjs';

const LOCK = 'node_modules/.building';
/** Compiling the core takes most of every build: that is no news. */
const QUIET = { rolldownOptions: { checks: { bundlerTimings: false } } };
const ASIDE = { ...QUIET, outDir: 'out.new' };

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
await takeTurn();
const named = process.argv.slice(2);
const folders = named.length > 0 ? named : ['apps/web', 'frontend', 'service', 'desktop'];
await Promise.all(
  folders.map(async (folder) => {
    await build({ configFile: `${folder}/vite.config.ts`, logLevel: 'warn', build: ASIDE, worker: QUIET });
    await renew(`${folder}/out`);
  }),
);
if (folders.includes('apps/web')) await layEditor('apps/web/out', 'desktop/resources');

/** Two builds at once would empty each other's folders. */
async function takeTurn() {
  for (;;) {
    try {
      writeFileSync(LOCK, String(process.pid), { flag: 'wx' });
      process.on('exit', () => rmSync(LOCK, { force: true }));
      return;
    } catch {
      if (wasAbandoned()) rmSync(LOCK, { force: true });
      await wait(200);
    }
  }
}

function wasAbandoned() {
  try {
    process.kill(Number(readFileSync(LOCK, 'utf8')), 0);
  } catch (error) {
    return error.code === 'ESRCH';
  }
  return false;
}
