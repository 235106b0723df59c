import { execFile } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

const ENTRY = 'tavo-labs.desktop';
/** What makes a further start the same application. Other settings stay out of the file: some are secrets. */
const SETTINGS = [
  'CHROMIUM',
  'TAVO_3D_HOME',
  'TAVO_BLENDER_EXE',
  'TAVO_CHROMIUM_FLAGS',
  'TAVO_PORT',
  'TAVO_SERVER',
  'TAVO_SERVICE_DATA',
  'TAVO_USER_DATA',
];

/** Has the desktop open links of this scheme with a further start of this application, under the same settings. */
export function registerScheme(scheme: string): void {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'applications');
  const settings = SETTINGS.flatMap((name) => (process.env[name] ? `${name}=${process.env[name]}` : []));
  // The launcher starts its service, too.
  const script = process.env.TAVO_LAUNCHER || process.argv[1] || '';
  const command = ['env', ...settings, process.execPath, script];
  try {
    mkdirSync(folder, { recursive: true });
    writeFileSync(
      join(folder, ENTRY),
      `[Desktop Entry]
Type=Application
Name=TAVO LABS
Exec=${command.map(argument).join(' ')} %u
MimeType=x-scheme-handler/${scheme};
NoDisplay=true
`,
    );
  } catch (error) {
    console.error(`Links back from the browser will not reach the application: ${(error as Error).message}`);
    return;
  }
  execFile('xdg-mime', ['default', ENTRY, `x-scheme-handler/${scheme}`], () => {}); // without it, the user is asked once
}

/** Quoted only where needed: without GNOME or KDE, xdg-open knows no quotes. Escaped for them, then for the file. */
function argument(text: string): string {
  const word = text.replace(/%/g, '%%');
  if (!/[\s"'`\\<>~|&;$*?#()]/.test(word)) return word;
  return `"${word
    .replace(/[\\"`$]/g, '\\$&')
    .replace(/\\/g, '\\\\')
    .replace(/\n/g, '\\n')}"`;
}
