import { spawn } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { Life } from '../life.ts';
import { fileProtection } from '../protection.ts';
import type { DesktopRuntime, WindowHooks } from '../types.ts';
import { type Browser, STORING_MS, startBrowser } from './browser.ts';
import { fetchWithCookies } from './cookies.ts';
import { dialogs } from './dialogs.ts';
import type { Session } from './pipe.ts';
import { writePreferences } from './preferences.ts';
import { proxyFromEnvironment } from './proxy.ts';
import { registerScheme } from './scheme.ts';
import { becomeSingleInstance } from './single-instance.ts';
import { createTray } from './tray.ts';
import { ChromiumWindow } from './window.ts';

export interface ChromiumOptions {
  /** The Chromium on this machine. */
  program: string;
  userDataPath: string;
  /** The application's own: its pages have their permissions, and what they store is the user's work. */
  origin: string;
  extraFlags: string[];
  /** How long a page may compute before it counts as unresponsive. */
  patienceMs: number;
  exit(): void;
}

/** The desktop by means of the Chromium on this machine, driven over its debugging pipe. */
export function chromiumRuntime({
  program,
  userDataPath,
  origin,
  extraFlags,
  patienceMs,
  exit,
}: ChromiumOptions): DesktopRuntime {
  const hasDisplay = Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
  const isRoot = process.getuid?.() === 0;
  const profile = join(userDataPath, 'browser');
  const flags = [
    `--user-data-dir=${profile}`,
    '--no-first-run',
    '--disable-background-networking',
    '--password-store=basic',
    '--enable-unsafe-swiftshader', // WebGL2 where there is no GPU
    '--disable-domain-blocking-for-3d-apis', // else a graphics card that fails twice leaves the editor black
    // A hidden window goes on with what its user has started.
    '--disable-background-timer-throttling',
    '--disable-renderer-backgrounding',
    ...(isRoot ? ['--no-sandbox', '--test-type'] : []),
    ...extraFlags,
  ];
  let browser: Browser | undefined;
  let main: { page: Session; hooks: WindowHooks } | undefined;

  const life = new Life(async () => {
    await browser?.close();
    exit();
  });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void life.quit());

  /** Started anew when Chromium has ended by itself: its windows are lost, the application lives on. */
  function runningBrowser(): Browser {
    if (browser) return browser;
    writePreferences(profile, origin);
    const started = startBrowser({
      program,
      flags,
      origin,
      hasDisplay,
      mayOpen: (url) => main?.hooks.mayOpen(url) ?? false,
    });
    void started.ended.then(() => {
      if (browser === started) browser = undefined;
    });
    browser = started;
    return started;
  }

  return {
    isPackaged: false,
    resourcesPath: '',
    userDataPath,
    // Chromium's own names neither the application nor a runtime.
    userAgent: '',
    on: (event, listener) => life.on(event, listener),
    handleScheme: (scheme) => {
      if (hasDisplay) registerScheme(scheme);
    },
    requestSingleInstanceLock() {
      mkdirSync(userDataPath, { recursive: true, mode: 0o700 });
      return becomeSingleInstance(userDataPath, process.argv, (argv) => life.startedAgain(argv));
    },
    async whenReady() {
      runningBrowser();
    },
    quit: () => void life.quit(),

    removeApplicationMenu() {}, // its windows have none
    async createWindow(options, hooks) {
      const { session, openWindow } = runningBrowser();
      const target = await openWindow();
      const window = new ChromiumWindow({
        browser: session,
        target,
        hooks,
        patienceMs,
        askToUnload: async (asked) => {
          const stored = life.isQuitting && wait(STORING_MS);
          // Without a display nobody answers: whoever ends the application would wait for ever.
          const isAsked = hasDisplay || !life.isQuitting;
          if (isAsked && (await dialogs.showMessage(hooks.unloadQuestion, asked)) !== 0) return false;
          await stored;
          return true;
        },
        closed: () => life.windowClosed(window),
      });
      life.windows.add(window);
      window.open(options);
      main = { page: target.session, hooks };
      return window;
    },
    destroyWindows() {
      life.destroyWindows();
      browser?.closePopUps();
    },
    createTray,

    dialog: dialogs,
    shell: {
      openExternal: (url) => open(url),
      showItemInFolder: (path) => open(dirname(path)),
    },
    clipboard: {
      async writeBuffer() {
        throw new Error('This desktop has no raw clipboard formats.');
      },
    },
    cookies: {
      async flush() {}, // Chromium writes them when it is closed in order, as every quit does
    },
    findProxies: async (url) => [proxyFromEnvironment(url)],
    fetch(url) {
      if (!browser || !main) throw new Error('There is no window whose cookies could be used.');
      return fetchWithCookies(browser.session, main.page, url);
    },
    protection: fileProtection(userDataPath),
  };
}

function open(target: string): void {
  const opener = spawn('xdg-open', [target], { stdio: 'ignore', detached: true });
  opener.on('error', () => console.error(`Open this address in a browser: ${target}`));
  opener.unref();
}
