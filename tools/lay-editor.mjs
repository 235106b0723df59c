import { cpSync, existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { renamePatiently } from './rename.mjs';

/** Says of the editor in the resources where it came from and whether it may be published. */
export const STAMP = 'editor-build.json';

/** Puts a built editor into the resources. */
export async function layEditor(built, resources) {
  const editor = join(resources, 'editor');
  // It speaks of the editor before.
  remove(join(resources, STAMP));
  remove(`${editor}.new`); // a build that was broken off may have left it
  cpSync(built, `${editor}.new`, { recursive: true });
  await renew(editor);
}

/** Puts `FOLDER.new` in the folder's place at once: an application that runs meanwhile never finds half of it. */
export async function renew(folder) {
  remove(`${folder}.old`);
  if (existsSync(folder)) await renamePatiently(folder, `${folder}.old`);
  await renamePatiently(`${folder}.new`, folder);
  remove(`${folder}.old`);
}

const remove = (path) => rmSync(path, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
