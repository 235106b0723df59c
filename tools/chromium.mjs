/** Finds the Chromium on this machine, and says how tests start it. */
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'chrome',
  'msedge',
];

/** Where Windows and macOS keep browsers, which they put on no PATH. */
const INSTALLED = [
  ...[process.env.ProgramFiles, process.env['ProgramFiles(x86)'], process.env.LOCALAPPDATA].flatMap(
    (folder) =>
      folder
        ? [
            join(folder, 'Google/Chrome/Application/chrome.exe'),
            join(folder, 'Microsoft/Edge/Application/msedge.exe'),
          ]
        : [],
  ),
  ...['Chromium', 'Google Chrome', 'Microsoft Edge'].map(
    (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
  ),
];

/** The first of these programs on PATH, else nothing. */
export function findProgram(...names) {
  const folders = (process.env.PATH ?? '').split(delimiter);
  const ending = process.platform === 'win32' ? '.exe' : '';
  return names.flatMap((name) => folders.map((folder) => join(folder, name + ending))).find(canRun);
}

/** The program named in CHROMIUM, else the first that is found, else nothing. */
export function findChromium() {
  const named = process.env.CHROMIUM;
  return named && canRun(named) ? named : (findProgram(...NAMES) ?? INSTALLED.find(canRun));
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

/** The processor plays a graphics card: canvases live on it, films are handed over from it, and it can be lost. */
export const GRAPHICS_CARD_FLAGS = [
  '--ignore-gpu-blocklist',
  '--use-gl=angle',
  '--use-angle=swiftshader',
  '--enable-gpu-rasterization',
  '--enable-gpu',
  '--disable-domain-blocking-for-3d-apis',
];
