import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium } from 'playwright';
import type { TestProject } from 'vitest/node';
import { CHROMIUM_FLAGS, findChromium, findProgram } from '../../tools/chromium.mjs';

declare module 'vitest' {
  interface ProvidedContext {
    origin: string;
    browser: string;
  }
}

/** With it, tests make accounts of their own. */
export const SIGNUP_CODE = 'e2e';

/**
 * Beside the usual address, so that tests never meet an application that is in use, and below those that the system gives
 * to outgoing connections. The service takes the next port.
 */
const PORT = Number(process.env.TAVO_TEST_PORT) || 31117;
const LONGEST_START_MS = 180_000;

/** Starts the application as `npm start` does, with data of its own, and one browser for all end-to-end files. */
export default async function setup(project: TestProject) {
  const origin = `http://127.0.0.1:${PORT}`;
  if (await answers(origin)) throw new Error(`${origin} is taken. Name a free port in TAVO_TEST_PORT.`);
  const data = mkdtempSync(join(tmpdir(), 'tavo-e2e-'));
  const application = spawn(process.execPath, ['tools/start.mjs'], {
    stdio: ['ignore', 'ignore', 'inherit'],
    // With vitest's "test" in NODE_ENV the pages would be built for development.
    env: {
      ...process.env,
      NODE_ENV: 'production',
      TAVO_PORT: String(PORT),
      TAVO_SERVER: '',
      TAVO_USER_DATA: data,
      TAVO_SIGNUP_CODE: SIGNUP_CODE,
      TAVO_BLENDER_EXE: findProgram('blender'),
      TAVO_3D_HOME: data,
      DISPLAY: '',
      WAYLAND_DISPLAY: '',
    },
  });
  const ended = new Promise<void>((resolve) => application.on('exit', () => resolve()));
  const limit = Date.now() + LONGEST_START_MS;
  while (!(await answers(`${origin}/studio/`))) {
    if (application.exitCode !== null || Date.now() > limit)
      throw new Error('The application did not start.');
    await wait(200);
  }
  const browser = await chromium.launchServer({
    executablePath: findChromium(),
    args: CHROMIUM_FLAGS,
    host: '127.0.0.1',
  });
  project.provide('origin', origin);
  project.provide('browser', browser.wsEndpoint());
  return async () => {
    await browser.close();
    application.kill();
    await ended;
    rmSync(data, { recursive: true, force: true });
  };
}

const answers = (address: string): Promise<boolean> =>
  fetch(address).then(
    ({ ok }) => ok,
    () => false,
  );
