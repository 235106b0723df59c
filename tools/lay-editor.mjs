import { cpSync, existsSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';

/** Says of the editor in the resources where it came from and whether it may be published. */
export const STAMP = 'editor-build.json';

/** Puts a built editor into the resources at once: an application that runs meanwhile never finds half of one. */
export function layEditor(built, resources) {
  const editor = join(resources, 'editor');
  const remove = (path) => rmSync(path, { recursive: true, force: true });
  // It speaks of the editor before.
  remove(join(resources, STAMP));
  // A build that was broken off may have left them.
  remove(`${editor}.new`);
  remove(`${editor}.old`);
  cpSync(built, `${editor}.new`, { recursive: true });
  if (existsSync(editor)) renameSync(editor, `${editor}.old`);
  renameSync(`${editor}.new`, editor);
  remove(`${editor}.old`);
}
