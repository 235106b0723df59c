/** Builds every part, or the folders named, and lays the editor into the application's resources. */
import { cpSync, existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';

const EDITOR = 'desktop/resources/editor';
const LOCK = 'node_modules/.building';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
await takeTurn();
const named = process.argv.slice(2);
const folders = named.length > 0 ? named : ['apps/web', 'frontend', 'service', 'desktop'];
await Promise.all(
  folders.map((folder) => build({ configFile: `${folder}/vite.config.ts`, logLevel: 'warn' })),
);
if (folders.includes('apps/web')) layEditor();

/** Puts it in place at once: an application that runs meanwhile never finds half an editor. */
function layEditor() {
  const remove = (folder) => rmSync(folder, { recursive: true, force: true });
  // A build that was broken off may have left them.
  remove(`${EDITOR}.new`);
  remove(`${EDITOR}.old`);
  cpSync('apps/web/out', `${EDITOR}.new`, { recursive: true });
  if (existsSync(EDITOR)) renameSync(EDITOR, `${EDITOR}.old`);
  renameSync(`${EDITOR}.new`, EDITOR);
  remove(`${EDITOR}.old`);
}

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
