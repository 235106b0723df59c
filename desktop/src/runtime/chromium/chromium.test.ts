import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { findChromium } from '../../../../tools/chromium.mjs';
import { connectToPage, fakeDesktop, listen, openScreen, removeProfile, TEST_FLAGS } from '../../testing.ts';
import { downloadState } from '../downloads.ts';
import type { AppWindow, DesktopRuntime, WindowHooks } from '../types.ts';
import { chromiumRuntime } from './runtime.ts';

/*
 * Everything the shell asks of Chromium, once without and once with a screen. When a new Chromium changes the order of
 * its events, this shows it.
 */
const program = findChromium() ?? '';
const screen = await openScreen();
if (!screen) console.warn('Xvfb, openbox or xdotool is missing: Chromium is tried without a screen only.');

const requests: string[] = [];
const site = createServer((req, res) => {
  requests.push(`${req.headers.host} ${req.method} ${req.url}`);
  if (req.url === '/to-outside') res.writeHead(302, { Location: `${outside}/landed` }).end();
  else if (req.url === '/cookies')
    res.writeHead(200, { 'Set-Cookie': 'seen=1; Max-Age=600' }).end(req.headers.cookie);
  else if (req.url === '/204') res.writeHead(204).end();
  else if (req.url === '/download') {
    res.writeHead(200, { 'Content-Type': 'application/zip', 'Content-Length': 1e9 });
    res.write(Buffer.alloc(1e5)); // and never the rest
  } else if (req.url !== '/silent') {
    res.writeHead(200, { 'Content-Type': 'text/html' });
    res.end(`<!doctype html><title>${req.url}</title><a href="/next">next</a><p>${req.url}</p>`);
  }
});
const port = await listen(site);
const local = `http://127.0.0.1:${port}`;
/** The same server under another name is another site to Chromium. */
const outside = `http://localhost:${port}`;
const allowedPopUp = `${outside}/sign-in`;

afterAll(() => {
  screen?.close();
  site.close();
});

const modes = [
  { mode: 'without a screen', display: '' },
  ...(screen ? [{ mode: 'on a screen', display: screen.display }] : []),
];

describe.each(modes)('Chromium $mode', ({ display }) => {
  const desktop = fakeDesktop();
  const userDataPath = mkdtempSync(join(tmpdir(), 'tavo-'));
  const exited = vi.fn();
  const events: string[] = [];
  const mayClose = false;
  const hooks: WindowHooks = {
    readyToShow: () => events.push('ready'),
    loadFailed: ({ description }) => events.push(`failed ${description}`),
    rendererGone: (reason) => events.push(`gone ${reason}`),
    unresponsive: () => events.push('unresponsive'),
    mayOpen: (url) => [allowedPopUp, `${local}/aside`].includes(url) || !events.push(`open ${url}`),
    mayNavigate: (url) => url.startsWith(local) || !events.push(`navigate ${url}`),
    unloadQuestion: {
      type: 'question',
      title: 'T',
      message: '<M>',
      detail: 'D\\',
      buttons: ['Go', 'Stay'],
      defaultButton: 0,
    },
    mayClose: () => !!events.push('close') && mayClose,
    closed() {
      events.push('closed');
      runtime.destroyWindows();
    },
  };
  let runtime: DesktopRuntime;
  let window: AppWindow;
  let page: Page;
  let protocol: CDPSession;

  const start = () =>
    chromiumRuntime({
      program,
      userDataPath,
      origin: local,
      extraFlags: TEST_FLAGS,
      patienceMs: 2000,
      exit: exited,
    });
  async function openWindow() {
    window = await runtime.createWindow({ width: 900, height: 700 }, hooks);
    await attach();
  }
  async function attach() {
    page = await connectToPage(userDataPath);
    protocol = await page.context().newCDPSession(page);
  }
  const windowState = async () => {
    const { bounds } = await protocol.send('Browser.getWindowForTarget');
    return bounds.windowState;
  };
  /** As the shell does it: the page's own tools would go around its rules. */
  const open = async (path: string) => {
    window.load(local + path);
    await becomes(() => page.evaluate(`document.readyState + location`), `complete${local}${path}`);
  };
  const becomes = (read: () => unknown, value: unknown) => expect.poll(read).toEqual(value);
  const run = (script: string) => page.evaluate(script).catch(() => {});
  /** Goes where no page will come from. */
  const begin = async (path: string) => {
    await run(`location.href = '${path}'`);
    await becomes(() => requests.some((one) => one.endsWith(path)), true);
  };
  const makeDirty = () =>
    run(`addEventListener('beforeunload', (e) => e.preventDefault()); window.work = 'mine'`);

  beforeAll(async () => {
    vi.stubEnv('DISPLAY', display);
    vi.stubEnv('PATH', desktop.path);
    vi.stubEnv('HOME', userDataPath); // downloads go there
    runtime = start();
    expect(await runtime.requestSingleInstanceLock()).toBe(true);
    await runtime.whenReady();
    await openWindow();
  });
  afterAll(() => removeProfile(userDataPath));
  beforeEach(() => {
    events.length = 0;
    requests.length = 0;
    desktop.press(1);
  });

  test('the window is ready once its own page has painted', async () => {
    expect(events).toEqual([]);
    await open('/first');
    await becomes(() => events, ['ready']);
    const entries = async () => (await protocol.send('Page.getNavigationHistory')).entries.length;
    await becomes(entries, 1); // nothing to go back to
    expect(await page.evaluate('navigator.storage.persist()')).toBe(true);
  });

  test('it is maximised, hidden and shown', async () => {
    window.maximize();
    window.show();
    await becomes(windowState, 'maximized');
    window.hide();
    await becomes(windowState, 'minimized');
    window.show();
    window.focus();
    await becomes(windowState, 'maximized');
  });

  test('a page may go where the shell allows, and stays as it is where not', async () => {
    await run(`window.work = 'mine'; location.href = '${outside}/x'`);
    await becomes(() => events, [`navigate ${outside}/x`]);
    expect(await page.evaluate('work')).toBe('mine');
    await run(`location.href = '/to-outside'`);
    await becomes(() => events.at(-1), `navigate ${outside}/landed`);
    expect(requests.join()).not.toContain('localhost');
    await run(`document.querySelector('a').click()`);
    await page.waitForURL(`${local}/next`);
  });

  test('a window that the shell refuses leaves its page alone; an allowed one knows its opener, and has no rights', async () => {
    await run(`window.open('${outside}/x')`);
    await becomes(() => events, [`open ${outside}/x`]);
    expect(requests.join()).not.toContain('localhost');
    expect(await page.evaluate('1 + 1')).toBe(2);

    await run(`window.open('${allowedPopUp}', '', 'width=300,height=200')`);
    const popUp = () =>
      page
        .context()
        .pages()
        .find((one) => one.url() === allowedPopUp);
    await becomes(() => popUp()?.evaluate('!!opener'), true);
    const camera = `navigator.permissions.query({ name: 'camera' }).then(({ state }) => state)`;
    expect([await page.evaluate(camera), await popUp()?.evaluate(camera)]).toEqual(['granted', 'prompt']);
    await popUp()?.close();
  });

  test('unsaved work is left only when the user agrees', async () => {
    await open('/work');
    await makeDirty();
    await run(`void fetch('/silent').catch(() => (work = 'broken off'))`);
    await run(`location.href = '/next'`);
    await becomes(() => desktop.boxes().length, 1);
    expect(desktop.boxes()[0]).toContain('<b>&lt;M&gt;</b>\n\nD\\\\');
    window.load(`${local}/other`);
    await becomes(() => desktop.boxes().length, 2);
    expect(await page.evaluate('work')).toBe('mine');

    desktop.press(0);
    await run(`location.href = '/next'`);
    await page.waitForURL(`${local}/next`);
    await makeDirty();
    await open('/other');
    expect(desktop.boxes()).toHaveLength(4);
  });

  test('going back does not lose unsaved work either', async () => {
    await open('/a');
    await open('/b');
    await run('history.back()');
    await page.waitForURL(`${local}/a`);
    await makeDirty();
    const boxes = desktop.boxes().length;
    await run('history.back()');
    await becomes(() => desktop.boxes().length, boxes + 1);
    expect(await page.evaluate('work')).toBe('mine');
    desktop.press(0);
    await open('/c');
  });

  test.runIf(display)('the close button asks the shell, and no question even with unsaved work', async () => {
    await open('/close');
    // These begin like a leave, and leave nothing.
    await run(`location.href = '/204'`);
    await run(`location.href = 'mailto:a@b.test'`);
    await makeDirty();
    const boxes = desktop.boxes().length;
    window.show();
    await becomes(() => {
      execFileSync('xdotool', ['key', 'alt+F4'], { env: { ...process.env, DISPLAY: display } });
      return events.includes('close');
    }, true);
    expect(await page.evaluate('work')).toBe('mine');
    expect(desktop.boxes()).toHaveLength(boxes);
    desktop.press(0);
    await open('/closed');
  });

  test('a load that fails is told with its reason, one without a page is not', async () => {
    await run(`location.href = '/204'`);
    window.load('http://127.0.0.1:10/');
    await becomes(() => events, ['failed net::ERR_CONNECTION_REFUSED']);
    await becomes(() => page.url(), 'chrome-error://chromewebdata/');
  });

  test('requests of the shell carry the cookies of the window', async () => {
    await open('/cookie');
    await run(`document.cookie = 'own=1'`);
    await becomes(async () => (await page.context().cookies(local)).length, 1); // on a busy machine it takes a moment
    const answer = await runtime.fetch(`${local}/cookies`);
    expect([answer.status, await text(answer.body)]).toEqual([200, 'own=1']);
    expect(await text((await runtime.fetch(`${local}/cookies`)).body)).toContain('seen=1');
  });

  test('a crashed page is told and can be loaded again', async () => {
    await open('/crash');
    protocol.send('Page.crash').catch(() => {});
    await becomes(() => events.filter((one) => one.startsWith('gone')), ['gone crashed']);
    window.load(`${local}/again`);
    await becomes(() => requests.includes(`127.0.0.1:${port} GET /again`), true);
    await attach();
  });

  test('a page that gives no sign of life is told, and can be closed', async () => {
    await open('/busy');
    await begin('/silent');
    await wait(3000);
    expect(events).toEqual([]); // a service may take its time
    await open('/busy-again');
    void run('for (;;);');
    await becomes(() => events.filter((one) => one === 'unresponsive'), ['unresponsive']);
    window.destroy();
    expect([window.isDestroyed(), events.at(-1)]).toEqual([true, 'closed']);
    await openWindow();
  });

  test('the shell knows what became of each download', async () => {
    await open('/save');
    const save = (address: string) =>
      run(`Object.assign(document.createElement('a'), { href: ${address}, download: 'film.mp4' }).click()`);
    const film = await page.evaluate<string>(`window.film = URL.createObjectURL(new Blob(['film']))`);
    await save('film');
    await save(`'/download'`);
    const states = () => [film, `${local}/download`].map(downloadState);
    await becomes(states, ['arrived', 'running']);
    window.destroy();
    await becomes(states, ['arrived', 'failed']);
    await openWindow();
  });

  test('what pages store late, as on a busy disk, outlives a quit that is confirmed at once', async () => {
    await open('/late');
    const opening = page.context().waitForEvent('page');
    await run(`void open('/aside', '_blank', 'noreferrer,popup')`);
    const aside = await opening;
    await aside.waitForURL('**/aside');
    await aside.evaluate(() =>
      addEventListener('pagehide', () => {
        for (const end = performance.now() + 200; performance.now() < end; );
        localStorage.setItem('aside', '2');
      }),
    );
    await makeDirty();
    await run(
      `addEventListener('beforeunload', () => setTimeout(() => localStorage.setItem('main', '1'), 800))`,
    );
    desktop.press(0);
    runtime.quit();
    await becomes(() => exited.mock.calls.length, 1);
    exited.mockClear();
    runtime = start();
    await openWindow();
    await open('/again');
    expect(await page.evaluate('localStorage.main + localStorage.aside')).toBe('12');
  });

  test('a quit waits for the page as often as it is asked for, and keeps its cookies and storage for the next start', async () => {
    await open('/work');
    await run(`document.cookie = 'kept=1; Max-Age=600'; localStorage.setItem('kept', '2')`);
    await makeDirty();
    const boxes = desktop.boxes().length;
    const interrupt = () => process.emit('SIGINT');
    // Without a screen nobody is asked, as nobody could answer.
    if (display) await becomes(() => interrupt() && desktop.boxes().length > boxes + 1, true);
    expect(await page.evaluate('work')).toBe('mine');
    expect(exited).not.toHaveBeenCalled();

    if (display) desktop.press(0);
    await becomes(() => interrupt() && exited.mock.calls.length, 1);
    runtime = start();
    await openWindow();
    await open('/again');
    expect(await page.evaluate('document.cookie + localStorage.kept')).toContain('kept=12');

    await begin('/download');
    await begin('/silent');
    runtime.quit();
    await becomes(() => exited.mock.calls.length, 2);
  });
});
