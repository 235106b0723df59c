import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { text } from 'node:stream/consumers';
import type { Dialogs, MessageBox } from '../types.ts';
import type { ChromiumWindow } from './window.ts';

/** Zenity reads its text as markup, and a backslash as the start of an escape. */
const escapeMarkup = (text: string) =>
  text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;').replace(/\\/g, '\\\\');

const boxText = (message: string, detail: string) =>
  `--text=<b>${escapeMarkup(message)}</b>\n\n${escapeMarkup(detail)}`;

/** The desktop's own boxes, shown by zenity. */
export const dialogs: Dialogs = {
  async showMessage(box, parent) {
    const answer = await show(messageArgs(box), parent as ChromiumWindow | undefined);
    return answer === undefined ? 1 : 0;
  },
  async showError(title, detail) {
    console.error(`${title}\n${detail}`); // for whoever started the application in a terminal
    await show(['--error', `--title=${title}`, boxText(title, detail)]);
  },
  showSave({ title, defaultPath, filters }, parent) {
    const filterArgs = filters.map(
      ({ name, extensions }) => `--file-filter=${name} | ${extensions.map((one) => `*.${one}`).join(' ')}`,
    );
    const args = [
      '--file-selection',
      '--save',
      '--confirm-overwrite',
      `--filename=${defaultPath}`,
      ...filterArgs,
    ];
    return show([...args, `--title=${title}`], parent as ChromiumWindow | undefined);
  },
  chooseFolder({ title, defaultPath }, parent) {
    const args = ['--file-selection', '--directory', `--filename=${defaultPath}/`, `--title=${title}`];
    return show(args, parent as ChromiumWindow | undefined);
  },
};

function messageArgs({ type, title, message, detail, buttons, defaultButton }: MessageBox): string[] {
  const args = [
    '--question',
    '--width=460',
    `--title=${title}`,
    `--icon-name=dialog-${type === 'info' ? 'information' : type}`,
    `--ok-label=${buttons[0]}`,
    `--cancel-label=${buttons[1]}`,
    boxText(message, detail),
  ];
  return defaultButton === 1 ? [...args, '--default-cancel'] : args;
}

/** What the box printed, or nothing when it was dismissed or there is no display. The window below takes no clicks meanwhile. */
async function show(args: string[], parent?: ChromiumWindow): Promise<string | undefined> {
  const above = parent && (await parent.lock());
  try {
    const box = spawn('zenity', above ? [...args, '--modal', `--attach=${above}`] : args, {
      stdio: ['ignore', 'pipe', 'ignore'],
      detached: true, // else Ctrl+C in the terminal would dismiss it
    });
    const [[status], answer] = await Promise.all([once(box, 'exit'), text(box.stdout)]);
    return status === 0 ? answer.trimEnd() : undefined;
  } catch {
    console.error('Questions need the program zenity.');
    return undefined;
  } finally {
    parent?.unlock();
  }
}
