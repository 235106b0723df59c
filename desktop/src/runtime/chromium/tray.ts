import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { findProgram } from '../../../../tools/chromium.mjs';
import type { Tray, TrayOptions } from '../types.ts';

/**
 * Shown by yad, which prints the number of the pressed entry. The shell around it takes the icon away when this process has gone:
 * hence its own group, which Ctrl+C in a terminal does not reach.
 */
export function createTray({ icon, tooltip, menu, click }: TrayOptions): Tray {
  const yad = findProgram('yad');
  if (!yad || !process.env.DISPLAY) throw new Error('This desktop has no tray.');
  const entries = menu.map((entry, number) => (entry === 'separator' ? '' : `${entry.label}!echo ${number}`));
  const shown = spawn(
    'sh',
    [
      '-c',
      '"$@" & read -r _; kill $!',
      'sh',
      yad,
      '--notification',
      '--no-middle',
      `--image=${icon}`,
      `--text=${tooltip}`,
      `--menu=${entries.join('|')}`,
      '--command=echo click',
    ],
    { stdio: ['pipe', 'pipe', 'ignore'], detached: true },
  );
  shown.on('error', () => {});
  createInterface(shown.stdout).on('line', (line) => {
    const entry = menu[Number(line)];
    if (line === 'click') click();
    else if (entry && entry !== 'separator') entry.click();
  });
  return {};
}
