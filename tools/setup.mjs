/** Makes a fresh clone ready: packages, and for tests a browser. Node's own modules only: nothing is installed yet. */
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { isAbsolute } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findChromium, findProgram } from './chromium.mjs';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
if (!process.stdout.isTTY) process.env.NO_COLOR ??= '1';

/** Runs a program to its end; ends this one with the same code if it fails. */
export function run(program, ...args) {
  const { status, error } = spawnSync(program, args, { stdio: 'inherit' });
  if (error) console.error(`${program}: ${error.message}`);
  if (status !== 0) process.exit(status ?? 1);
}

/** Whether node_modules holds what package-lock.json names; npm notes there what it installed. */
function packagesAreThere() {
  const read = (file) => JSON.parse(readFileSync(file, 'utf8')).packages;
  if (!existsSync('node_modules/.package-lock.json')) return false;
  const present = read('node_modules/.package-lock.json');
  return Object.entries(read('package-lock.json')).every(
    ([path, { version, optional, link }]) =>
      !path.includes('node_modules/') || optional || link || present[path]?.version === version,
  );
}

export function installPackages() {
  if (packagesAreThere()) return;
  console.log('Installing packages …');
  const npm = process.env.npm_execpath;
  const args = ['ci', '--include=dev', '--loglevel=error', '--prefer-offline'];
  if (npm) run(process.execPath, npm, ...args);
  else run('npm', ...args);
}

export function installBrowser() {
  if (!findChromium()) installFromDebian(['chromium']);
  if (findChromium()) return;
  console.error('Chromium, Chrome or Edge is needed. Install one, or name its program in CHROMIUM.');
  console.error('On Debian: sudo apt-get install chromium');
  process.exit(1);
}

/**
 * Programs by what they are for, each with the Debian packages that bring it. All but tests can do without.
 * With a path, it is what a program reads on Debian: that can be missing where the program is there.
 */
export const PROGRAMS = {
  /** Boxes and a tray for a visible window, and Korean letters in them. */
  desktop: {
    zenity: ['zenity', 'fonts-nanum', 'fonts-noto-color-emoji'],
    yad: ['yad'],
    'xdg-open': ['xdg-utils'],
    xprop: ['x11-utils'],
  },
  service: {
    ffmpeg: ['ffmpeg'],
    pdftoppm: ['poppler-utils'],
    '/usr/share/poppler/cidToUnicode/Adobe-Korea1': ['poppler-data'],
    '/usr/share/fonts/truetype/nanum/NanumGothic.ttf': ['fonts-nanum'],
    qpdf: ['qpdf'],
    'heif-convert': ['libheif-examples'],
  },
  tests: {
    blender: ['blender', 'python3-numpy'],
    Xvfb: ['xvfb'],
    openbox: ['openbox'],
    xdotool: ['xdotool'],
    openssl: ['openssl'],
    git: ['git'],
  },
};

/** Installs those that are missing, where it can, and names those that still are. */
export function installPrograms(...kinds) {
  const programs = Object.assign({}, ...kinds);
  const isThere = (name) => (isAbsolute(name) ? !isDebian() || existsSync(name) : findProgram(name));
  const missing = () => Object.keys(programs).filter((name) => !isThere(name));
  if (missing().length > 0) installFromDebian(missing().flatMap((name) => programs[name]));
  return missing();
}

const isDebian = () =>
  existsSync('/etc/os-release') && /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'));

/** Only where that needs no password. */
function installFromDebian(packages) {
  if (!isDebian() || process.getuid?.() !== 0) return;
  console.log(`Installing ${packages.join(', ')} …`);
  process.env.DEBIAN_FRONTEND = 'noninteractive';
  run('apt-get', 'update', '-qq');
  run('apt-get', 'install', '-y', '-qq', '--no-install-recommends', ...packages);
}
