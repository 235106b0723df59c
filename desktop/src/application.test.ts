import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { waitFor } from '../../tests/patience.ts';
import { createApplication } from './application.ts';
import { MemoryRuntime, type MemoryWindow } from './runtime/memory.ts';

interface Situation {
  args?: string[];
  runtime?: MemoryRuntime;
  startServer?: () => Promise<number>;
  takeReturn?: (path: string) => boolean;
}

/** An application that has started, with the window that it opened. */
async function started({
  args = [],
  runtime = new MemoryRuntime(),
  startServer = async () => 1,
  takeReturn = () => false,
}: Situation = {}) {
  const server = vi.fn(startServer);
  const shutdown = vi.fn();
  const argv = ['node', 'main.js', ...args];
  const application = createApplication(runtime, {
    resources: '',
    argv,
    startServer: server,
    takeReturn,
    cleanupOld() {},
    shutdown,
  });
  await application.start();
  await settled();
  return { application, runtime, server, shutdown, window: runtime.windows[0] as MemoryWindow };
}

const settled = () => new Promise((resolve) => setTimeout(resolve));
const trayEntry = (runtime: MemoryRuntime, label: string) => {
  for (const entry of runtime.tray?.menu ?? [])
    if (entry !== 'separator' && entry.label === label) entry.click();
};

test('the window shows itself once it has painted, and again after its close button hid it', async () => {
  const { runtime, window } = await started();
  expect([window.path, window.state]).toEqual(['/studio/', 'new']);
  window.hooks.readyToShow();
  expect(window.state).toBe('shown');

  expect(await window.close()).toBe(false);
  expect(window.state).toBe('hidden');
  expect(readFileSync(join(runtime.userDataPath, 'tray-notice'), 'utf8')).toBe('1');
  trayEntry(runtime, 'TAVO LABS 열기');
  expect(window.state).toBe('shown');
  await window.close();
  expect(runtime.balloons).toHaveLength(1);
  expect(runtime.hasEnded).toBe(false);
});

test('a window that never paints is shown after ten seconds, unless a second start has done so', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const runtime = new MemoryRuntime();
  const parts = {
    resources: '',
    argv: [],
    startServer: async () => 1,
    takeReturn: () => false,
    cleanupOld() {},
    shutdown() {},
  };
  await createApplication(runtime, parts).start();
  await vi.advanceTimersByTimeAsync(9999);
  expect(runtime.windows[0]?.state).toBe('new');
  await vi.advanceTimersByTimeAsync(1);
  expect(runtime.windows[0]?.state).toBe('shown');

  runtime.windows[0]?.destroy();
  runtime.life.startedAgain(['x']);
  await vi.advanceTimersByTimeAsync(1);
  runtime.life.startedAgain(['x']);
  expect(runtime.windows[1]?.state).toBe('shown');
  await runtime.windows[1]?.close();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(runtime.windows[1]?.state).toBe('hidden');
});

test('quitting from the tray writes the cookies once, closes the window and ends what runs', async () => {
  const { runtime, window, shutdown } = await started();
  trayEntry(runtime, '완전 종료');
  trayEntry(runtime, '완전 종료');
  await settled();
  expect(runtime.cookieWrites).toBe(1);
  expect([window.state, runtime.hasEnded]).toEqual(['destroyed', true]);
  expect(shutdown).toHaveBeenCalledOnce();
});

test('unsaved work holds a quit until the user agrees; after a refusal the next close ends the application', async () => {
  const { application, runtime, window } = await started();
  window.hasUnsavedWork = true;
  application.quitForReal();
  await settled();
  expect(runtime.boxes.map((box) => box.message)).toEqual([
    '저장하지 않은 작업이나 대기 중인 생성이 있습니다.',
  ]);
  expect([window.isDestroyed(), runtime.hasEnded]).toEqual([false, false]);

  runtime.answer = 0;
  await window.close();
  await settled();
  expect(runtime.hasEnded).toBe(true);
  expect(runtime.cookieWrites).toBe(1);
});

test('a failed write of the cookies does not keep the application alive', async () => {
  const { application, runtime } = await started();
  runtime.cookies.flush = () => Promise.reject(new Error('disk full'));
  application.quitForReal();
  await settled();
  expect(runtime.hasEnded).toBe(true);
});

test('a start while another runs ends without a window', async () => {
  const runtime = new MemoryRuntime();
  runtime.isSecondStart = true;
  const { server } = await started({ runtime });
  expect(runtime.hasEnded).toBe(true);
  expect(runtime.windows).toHaveLength(0);
  expect(server).not.toHaveBeenCalled();
});

test('a start while the application ends is left to run by itself', async () => {
  const { application, runtime } = await started();
  expect(runtime.life.startedAgain(['x'])).toBe(true);
  application.quitForReal();
  await settled();
  expect(runtime.life.startedAgain(['x'])).toBe(false);
  await settled();
  expect(runtime.windows).toHaveLength(1);
});

test('a second start brings the window forward, with its link if it has one', async () => {
  const { runtime, window } = await started({ args: ['tavolabs://studio/image'] });
  expect(window.path).toBe('/studio/image/');
  window.state = 'minimized';
  runtime.life.startedAgain(['x', 'tavolabs://studio/a/b']);
  expect([window.path, window.state]).toEqual(['/studio/image/', 'shown']);
  runtime.life.startedAgain(['x', 'tavolabs://studio/chat', 'tavolabs://auth?code=c']);
  expect(window.path).toBe('/desktop/auth/finish?code=c');
});

test('without a window, a second start opens one where its link leads, on the server that already runs', async () => {
  const { runtime, window, server } = await started({ args: ['tavolabs://studio/image'] });
  window.destroy();
  runtime.life.startedAgain(['x', 'tavolabs://studio/chat']);
  runtime.life.startedAgain(['x']);
  trayEntry(runtime, 'TAVO LABS 열기');
  await settled();
  expect(runtime.windows.map(({ path }) => path)).toEqual(['/studio/image/', '/studio/chat/']);

  runtime.windows[1]?.destroy();
  trayEntry(runtime, 'TAVO LABS 열기');
  await settled();
  expect(runtime.windows[2]?.path).toBe('/studio/image/');
  expect(server).toHaveBeenCalledOnce();
});

test('a second start joins the first window while it is being made', async () => {
  let listening = (_port: number) => {};
  const { runtime } = await started({
    startServer: () =>
      new Promise((resolve) => {
        listening = resolve;
      }),
  });
  runtime.life.startedAgain(['x', 'tavolabs://studio/chat']);
  listening(1);
  await settled();
  expect(runtime.windows.map(({ path }) => path)).toEqual(['/studio/chat/']);
});

test("the system's link waits for the next window", async () => {
  const { application, runtime, window } = await started();
  runtime.life.openUrl('tavolabs://studio/chat');
  expect(window.path).toBe('/studio/chat/');
  window.destroy();
  runtime.life.openUrl('tavolabs://studio/video');
  expect(runtime.windows).toHaveLength(1);
  application.showMain();
  await settled();
  expect(runtime.windows[1]?.path).toBe('/studio/video/');
});

test('an open window keeps its page when that takes the way back from a sign-in itself', async () => {
  const { runtime, window } = await started({ takeReturn: (path) => path === '/desktop/auth/finish?code=c' });
  runtime.life.startedAgain(['x', 'tavolabs://auth?code=c']);
  runtime.life.openUrl('tavolabs://auth?code=c');
  expect(window.path).toBe('/studio/');
});

test.each([
  ['EADDRINUSE', 'TAVO LABS — 이미 실행 중이거나 포트가 사용 중입니다'],
  ['EACCES', 'TAVO LABS — 로컬 서버를 시작하지 못했습니다'],
])('a local server that fails with %s is told, and ends the application', async (code, title) => {
  const { runtime } = await started({
    startServer: () => Promise.reject(Object.assign(new Error(code), { code })),
  });
  expect(runtime.errors).toEqual([title]);
  expect([runtime.windows.length, runtime.hasEnded]).toEqual([0, true]);
});

test('the application runs without a tray', async () => {
  const runtime = new MemoryRuntime();
  runtime.hasTray = false;
  const { window } = await started({ runtime });
  await window.close();
  expect(existsSync(join(runtime.userDataPath, 'tray-notice'))).toBe(true);
  runtime.life.startedAgain(['x']);
  expect(window.state).toBe('shown');
});

test('pages stay on the local origin and the Google sign-in; other addresses open outside', async () => {
  const { runtime, window } = await started();
  const local = window.loaded[0] as string;
  const google = 'https://accounts.google.com/o/oauth2';
  const [port] = new URL(local).host.split(':').slice(1);
  const lookalikes = ['https://accounts.google.com.evil.test/', 'https://accounts.google.com@evil.test/'];
  const outside = [`http://localhost:${port}/studio/`, 'https://a.test/', 'mailto:a@b.test', ...lookalikes];
  expect([local, google, ...outside, 'file:///etc/passwd'].map(window.hooks.mayNavigate)).toEqual([
    true,
    true,
    ...outside.map(() => false),
    false,
  ]);
  expect(runtime.opened).toEqual(outside);
  const popUps = [google, `${local}x.png`, 'file://accounts.google.com/x', ...lookalikes];
  expect(popUps.filter(window.hooks.mayOpen)).toEqual([google, `${local}x.png`]);
});

test('a medium that is to be edited opens the editor in the Studio, if its address is short enough', async () => {
  const { runtime, window } = await started();
  const { origin } = new URL(window.loaded[0] ?? '');
  const opensWindow = (url: string) =>
    window.hooks.mayOpen(`${origin}/editor/import?${new URLSearchParams({ url, name: '바다 & 섬' })}`);
  expect(opensWindow('/files/a+b.png')).toBe(false);
  const query = new URLSearchParams({ src: `${origin}/files/a+b.png`, prompt: '바다 & 섬' });
  expect(window.path).toBe(`/studio/edit/?${query}`);

  expect([`data:image/png;base64,${'A'.repeat(1500)}`, 'http://['].map(opensWindow)).toEqual([true, true]);
  expect([window.loaded.length, runtime.opened]).toEqual([2, []]);
});

test('a failed page becomes the offline page, whose button leads back to the Studio', async () => {
  const { window } = await started();
  window.hooks.loadFailed({ code: -3, description: '', isMainFrame: true });
  window.hooks.loadFailed({ code: -2, description: '', isMainFrame: false });
  expect(window.loaded).toHaveLength(1);
  window.hooks.loadFailed({ code: -105, description: '', isMainFrame: true });
  expect(window.state).toBe('shown');
  const page = decodeURIComponent(window.loaded[1] ?? '');
  expect(page).toMatch(/^data:text\/html;charset=utf-8,<!doctype html>/);
  expect(page).toContain(`data-retry="${window.loaded[0]}"`);
  expect(page).toContain('-105');
});

test('after a crash the window opens anew, or goes and leaves the application in the tray', async () => {
  const { runtime, window } = await started();
  runtime.answer = 0;
  window.hooks.rendererGone('crashed');
  await settled();
  expect(window.loaded).toHaveLength(2);
  runtime.answer = 1;
  window.hooks.rendererGone('killed');
  await settled();
  expect([window.isDestroyed(), runtime.hasEnded]).toEqual([true, false]);
});

test('a page that does not respond goes only when the user says so', async () => {
  const { runtime, window } = await started();
  window.hooks.unresponsive();
  await settled();
  expect(window.isDestroyed()).toBe(false);
  runtime.answer = 0;
  window.hooks.unresponsive();
  await settled();
  expect(window.isDestroyed()).toBe(true);
});

test('an update is offered once, and installed by a restart', async () => {
  const runtime = new MemoryRuntime();
  let downloaded = (_version?: string) => {};
  const quitAndInstall = vi.fn();
  runtime.updater = {
    onDownloaded(listener) {
      downloaded = listener;
    },
    check: () => Promise.reject(new Error('no network')),
    quitAndInstall,
  };
  runtime.answer = 0;
  await started({ runtime });
  downloaded('2.0.1');
  downloaded('2.0.2');
  await settled();
  expect(runtime.boxes.map(({ message, buttons }) => [message, buttons[0]])).toEqual([
    ['새 버전이 준비됐어요 (v2.0.1)', '지금 재시작'],
  ]);
  await waitFor(() => expect(quitAndInstall).toHaveBeenCalledOnce());
});
