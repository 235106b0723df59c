/** Finds the Chromium on this machine, and says how tests start it. */
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];

/** The first of these programs on PATH, else nothing. */
export function findProgram(...names) {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(canRun);
}

/** The program named in CHROMIUM, else the first found on PATH, else nothing. */
export function findChromium() {
  const named = process.env.CHROMIUM;
  return named && canRun(named) ? named : findProgram(...NAMES);
}

function canRun(file) {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** WebGL2 without a GPU, and no test that reaches another machine. */
export const CHROMIUM_FLAGS = [
  '--enable-unsafe-swiftshader',
  '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1',
];
