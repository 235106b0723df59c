import { homedir } from 'node:os';
import { join } from 'node:path';
import { findChromium } from '../../../tools/chromium.mjs';
import { LOCAL_ORIGIN } from '../settings.ts';
import { chromiumRuntime } from './chromium/runtime.ts';
import type { DesktopRuntime } from './types.ts';

/** Electron when it runs this script; else the Chromium on this machine. */
export async function loadRuntime(): Promise<DesktopRuntime> {
  const userDataPath = process.env.TAVO_USER_DATA;
  if (process.versions.electron)
    return (await import('./electron.ts')).electronRuntime(LOCAL_ORIGIN, userDataPath);

  const program = findChromium();
  if (!program) throw new Error('No Chromium was found. Install one, or name its program in CHROMIUM.');
  return chromiumRuntime({
    program,
    userDataPath:
      userDataPath || join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'tavo-labs'),
    origin: LOCAL_ORIGIN,
    extraFlags: (process.env.TAVO_CHROMIUM_FLAGS ?? '').split('\n').filter(Boolean),
    patienceMs: 20_000,
    exit: () => process.exit(),
  });
}
