import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, inject, onTestFinished, test, vi } from 'vitest';
import {
  connectToPage,
  fakeDesktop,
  freePort,
  openScreen,
  removeProfile,
  TEST_FLAGS,
} from '../../desktop/src/testing.ts';
import { school } from '../../service/testing/service.ts';
import { PATIENCE_MS, signUp, visit } from './visitor.ts';

/** The development service of the application that all these tests share. */
const { protocol, hostname, port: sharedPort } = new URL(inject('origin'));
const service = `${protocol}//${hostname}:${Number(sharedPort) + 1}`;

/** An installation of its own: a port, a profile, and a desktop whose user the test plays. */
async function install({ display = '', server = service, port = 0 } = {}) {
  const desktop = fakeDesktop();
  const userData = mkdtempSync(join(tmpdir(), 'tavo-'));
  port ||= await freePort();
  const env = {
    ...process.env,
    PATH: desktop.path,
    DISPLAY: display,
    WAYLAND_DISPLAY: '',
    XDG_DATA_HOME: userData,
    TAVO_PORT: String(port),
    TAVO_SERVER: server,
    TAVO_USER_DATA: userData,
    TAVO_CHROMIUM_FLAGS: TEST_FLAGS.join('\n'),
  };

  onTestFinished(() => removeProfile(userData));

  /** Starts the application, as its icon or a link does. */
  function start(...args: string[]) {
    const program = spawn(process.execPath, ['desktop/out/main.js', ...args], { env, stdio: 'inherit' });
    const ended = new Promise<number | null>((resolve) => program.on('exit', resolve));
    onTestFinished(async () => {
      program.kill('SIGKILL');
      await ended;
    });
    return { ended, kill: (signal: NodeJS.Signals) => program.kill(signal) };
  }
  /** The page in the window, once it shows this path. */
  async function pageAt(path: string): Promise<Page> {
    let page: Page | undefined;
    const address = async () => {
      page = await connectToPage(userData).catch(() => undefined); // it may not have a window yet
      return page?.url();
    };
    await expect.poll(address).toContain(`:${port}${path}`);
    page?.setDefaultTimeout(PATIENCE_MS);
    return page as Page;
  }

  return { desktop, userData, start, pageAt };
}

test('signing in through the browser, and still signed in after the next start', async () => {
  const { desktop, userData, start, pageAt } = await install();
  const browser = await visit('/editor/projects');
  await signUp(browser);
  const first = start();
  const window = await pageAt('/studio/');
  const authFlow = join(userData, 'auth-flow.json');
  await window.evaluate(`window.work = 'mine'`);
  await window
    .getByRole('button', { name: /브라우저에서/ })
    .first()
    .click();
  await expect.poll(() => desktop.opened()).toHaveLength(1);
  expect(existsSync(authFlow)).toBe(true);

  await browser.goto((desktop.opened()[0] ?? '').replace(service, ''));
  // Who is signed in here already may be someone else: nothing is handed over unasked.
  await browser.getByRole('button', { name: /님으로 계속/ }).click();
  const link = await browser.getByRole('link', { name: /앱으로 돌아가기/ }).getAttribute('href');
  expect(await start(link ?? '').ended).toBe(0);

  const me = `fetch('/api/auth/me').then((r) => r.status)`;
  await expect.poll(() => window.evaluate(me)).toBe(200);
  expect(window.url()).toContain('/studio/');
  expect(existsSync(authFlow)).toBe(false);
  // Neither this nor the same link again takes away what the window holds.
  expect(await start(link ?? '').ended).toBe(0);
  expect(await window.evaluate('work')).toBe('mine');

  first.kill('SIGTERM');
  expect(await first.ended).toBe(0);
  const second = start('tavolabs://studio/edit');
  expect(await (await pageAt('/studio/edit')).evaluate(me)).toBe(200);

  second.kill('SIGKILL');
  await second.ended;
  start();
  await pageAt('/studio/');
});

test('what the library opens stays in the application, where the user is signed in', async () => {
  const port = await freePort();
  const publicOrigin = `http://127.0.0.1:${port}`;
  const { origin, boss } = await school({ pagesFolder: 'frontend/out', publicOrigin });
  const data_url = `data:image/png;base64,${readFileSync('desktop/resources/icon.png', 'base64')}`;
  await boss.does('POST /uploads/editor', { name: '섬', data_url });
  const { desktop, start, pageAt } = await install({ server: origin, port });
  start();
  const window = await pageAt('/studio/');
  const [name = '', value = ''] = boss.cookie.split('=');
  await window.context().addCookies([{ name, value, url: publicOrigin }]);
  await window.goto(`${publicOrigin}/studio/library`);
  const item = window.frameLocator('iframe:visible').getByRole('article');
  await item.hover();
  const opening = window.context().waitForEvent('page');
  await item.getByTitle('원본 파일 새 탭에서 보기').click();
  await (await opening).waitForURL(/\/files\//);

  await item.getByTitle('편집기에서 열기').click();
  await window.waitForURL('**/studio/edit');
  const editor = window.frameLocator('iframe:visible').frameLocator('iframe:visible');
  await editor.getByRole('button', { name: '그래도 볼래요' }).click(); // without a screen, the window is small
  await editor.getByRole('button', { name: /png 타임라인에 추가/ }).waitFor();
  expect(desktop.opened()).toEqual([]);
});

test('without the service, the window says that there is no connection', async () => {
  vi.stubEnv('https_proxy', 'http://127.0.0.1:9');
  onTestFinished(() => void vi.unstubAllEnvs());
  const { start, pageAt } = await install({ server: 'https://tavo.test' });
  start();
  const window = await pageAt('/studio/');
  await window.getByRole('heading', { name: '네트워크 연결이 안 되어 있어요' }).waitFor();
  await window.getByText('연결 정보').click();
  await window.getByText('ECONNREFUSED').waitFor();
});

const screen = await openScreen();

test.runIf(screen)(
  'on a screen: hidden by its close button, back by the tray, quit without losing work',
  async () => {
    onTestFinished(() => screen?.close());
    const { desktop, userData, start, pageAt } = await install({ display: screen?.display });
    const application = start();
    const window = await pageAt('/studio/');
    await window.evaluate(
      `addEventListener('beforeunload', (e) => e.preventDefault()); window.work = 'mine'`,
    );
    /** On a busy machine, a key that is pressed once can get lost before it reaches the window manager. */
    const close = (isHeard: () => boolean | Promise<boolean>) => {
      const press = async () => {
        if (await isHeard()) return true;
        spawn('xdotool', ['key', 'alt+F4'], { env: { ...process.env, DISPLAY: screen?.display } });
        return false;
      };
      return expect.poll(press, { interval: 1000 }).toBe(true);
    };

    const protocol = await window.context().newCDPSession(window);
    const state = async () => (await protocol.send('Browser.getWindowForTarget')).bounds.windowState;
    await expect.poll(state).toBe('maximized');

    await close(async () => (await state()) === 'minimized');
    expect(readFileSync(join(userData, 'tray-notice'), 'utf8')).toBe('1');
    desktop.choose(0);
    await expect.poll(state).toBe('maximized');

    desktop.choose(2);
    await expect.poll(() => desktop.boxes()).toHaveLength(1);
    expect(await window.evaluate('work')).toBe('mine');

    desktop.press(0);
    await close(() => desktop.boxes().length > 1);
    expect(await application.ended).toBe(0);
    expect(desktop.boxes()).toHaveLength(2);
  },
);
