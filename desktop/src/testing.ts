/** What the shell's tests share. */
import { spawn } from 'node:child_process';
import {
  appendFileSync,
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer, type IncomingMessage, type RequestListener, request } from 'node:http';
import type { AddressInfo, Server } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { chromium, type Page } from 'playwright';
import { findProgram } from '../../tools/chromium.mjs';

export async function listen(server: Server, port = 0): Promise<number> {
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve));
  return (server.address() as AddressInfo).port;
}

export async function freePort(): Promise<number> {
  const server = createServer();
  const port = await listen(server);
  server.close();
  return port;
}

/** A service that answers as the test at hand says. */
export async function fakeService() {
  const service = {
    answer: ((_req, res) => res.end()) as RequestListener,
    origin: '',
    server: createServer(),
  };
  service.server.on('request', (req, res) => service.answer(req, res));
  service.origin = `http://127.0.0.1:${await listen(service.server)}`;
  return service;
}

export interface Question {
  method?: string;
  headers?: Record<string, string>;
  body?: string | Buffer;
}

/** One request whose target goes out exactly as written, from the local origin's own host unless the headers say else. */
export async function ask(port: number, target: string, { method = 'GET', headers, body }: Question = {}) {
  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    const question = request({
      host: '127.0.0.1',
      port,
      path: target,
      method,
      headers: { Host: `127.0.0.1:${port}`, ...headers },
      agent: false,
    });
    question.on('response', resolve);
    question.on('error', reject);
    question.end(body);
  });
  return { status: answer.statusCode, headers: answer.headers, body: await text(answer) };
}

/** Stands in for the desktop's own programs: notes what they are asked, and answers boxes as the test says. */
export function fakeDesktop() {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-desktop-'));
  const answer = join(folder, 'answer');
  const menu = join(folder, 'menu');
  writeFileSync(menu, '');
  const replies = {
    zenity: 'exit $button',
    yad: `exec tail -n +1 -f '${menu}'`,
    'xdg-open': '',
    'xdg-mime': '',
  };
  for (const [name, reply] of Object.entries(replies)) {
    const log = join(folder, `${name}.log`);
    writeFileSync(
      join(folder, name),
      // The answer is read first: once a box is noted, the test may press the button for the next.
      `#!/bin/sh\nbutton=$(cat '${answer}')\nprintf '%s\\037' "$@" >> '${log}'; echo >> '${log}'\n${reply}\n`,
    );
    chmodSync(join(folder, name), 0o755);
  }
  const calls = (name: string) => {
    const log = join(folder, `${name}.log`);
    return existsSync(log) ? readFileSync(log, 'utf8').split('\x1f\n').slice(0, -1) : [];
  };
  const fake = {
    path: `${folder}:${process.env.PATH}`,
    /** Which button the user presses in the boxes to come. */
    press: (button: 0 | 1) => writeFileSync(answer, String(button)),
    /** Chooses an entry of the tray's menu, counted from 0. */
    choose: (entry: number) => appendFileSync(menu, `${entry}\n`),
    boxes: () => calls('zenity'),
    opened: () => calls('xdg-open'),
  };
  fake.press(1);
  return fake;
}

/** A screen with a window manager that nobody looks at; none where this machine lacks the programs. */
export async function openScreen(): Promise<{ display: string; close(): void } | undefined> {
  if (!findProgram('Xvfb') || !findProgram('openbox') || !findProgram('xdotool')) return undefined;
  const screen = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1000x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const number = await new Promise<string>((resolve) =>
    screen.stdout.once('data', (text) => resolve(String(text).trim())),
  );
  const display = `:${number}`;
  const manager = spawn('openbox', { stdio: 'ignore', env: { ...process.env, DISPLAY: display } });
  return {
    display,
    close() {
      manager.kill();
      screen.kill();
    },
  };
}

/** Removes a profile that its Chromium may still be writing to. */
export const removeProfile = (folder: string) =>
  rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });

/** Flags of a Chromium that a test can reach beside the shell, and that itself reaches no other machine. */
export const TEST_FLAGS = [
  '--remote-debugging-port=0',
  '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE localhost',
];

/** The page in the application's window, for a test to use as its user would. */
export async function connectToPage(userDataPath: string): Promise<Page> {
  const [port, path] = readFileSync(join(userDataPath, 'browser/DevToolsActivePort'), 'utf8').split('\n');
  const browser = await chromium.connectOverCDP(`ws://127.0.0.1:${port}${path}`, { noDefaults: true });
  const [context] = browser.contexts();
  context?.on('dialog', () => {}); // else the tool agrees to everything before the shell is asked
  const page = context?.pages()[0];
  if (!page) throw new Error('The application has no window.');
  return page;
}

export const newFolder = () => mkdtempSync(join(tmpdir(), 'tavo-'));

/** Writes files below a folder; those that begin like a script can be run. */
export function writeTree(folder: string, files: Record<string, string | Uint8Array>): string {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), content, { mode: String(content).startsWith('#!') ? 0o755 : 0o644 });
  }
  return folder;
}

/** Stand-ins for programs are scripts, which only these systems run. */
export const runsScripts = process.platform !== 'win32';
