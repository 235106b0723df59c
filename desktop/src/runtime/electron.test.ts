/** Electron itself is not run by any test: this shows what the shell asks of it, and what it makes of the answers. */
import { EventEmitter, once } from 'node:events';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { PassThrough } from 'node:stream';
import { expect, test, vi } from 'vitest';
import { newFolder } from '../testing.ts';
import { downloadState } from './downloads.ts';
import type { WindowHooks } from './types.ts';

class Page extends EventEmitter {
  readonly session = new EventEmitter();
  open: (wish: { url: string }) => { action: string } = () => ({ action: 'unguarded' });
  setWindowOpenHandler(handler: Page['open']) {
    this.open = handler;
  }
}

class BrowserWindow extends EventEmitter {
  static last: BrowserWindow;
  readonly webContents = new Page();
  readonly destroy = vi.fn();
  readonly options: object;
  constructor(options: object) {
    super();
    this.options = options;
    BrowserWindow.last = this;
  }
}

const paths = new Map<string, string>();
const request = Object.assign(new EventEmitter(), { end() {}, abort: vi.fn() });
const autoUpdater = Object.assign(new EventEmitter(), { quitAndInstall: vi.fn() });
const electron = {
  BrowserWindow,
  app: Object.assign(new EventEmitter(), {
    quit: vi.fn(),
    commandLine: { appendSwitch() {} },
    getPath: (name: string) => paths.get(name),
    setPath: (name: string, path: string) => paths.set(name, existsSync(path) ? path : 'refused'),
    whenReady: async () => {},
  }),
  dialog: {
    showMessageBoxSync: vi.fn(),
    showSaveDialog: vi.fn(async () => ({ canceled: true, filePath: '' })),
  },
  net: { request: vi.fn(() => request) },
  session: {
    defaultSession: Object.assign(new EventEmitter(), {
      setPermissionRequestHandler: vi.fn(),
      setPermissionCheckHandler: vi.fn(),
      resolveProxy: async () => 'PROXY a.test:8080; HTTPS b.test:443; DIRECT',
    }),
  },
  safeStorage: {
    encryptStringAsync: async (text: string) => Buffer.from(text).reverse(),
    decryptStringAsync: async (data: Buffer) => ({ result: String(data.reverse()) }),
  },
};
vi.doMock('electron', () => electron);
vi.doMock('electron-updater', () => ({ default: { autoUpdater } }));

const userData = join(newFolder(), 'not/yet/there');
const runtime = await (await import('./electron.ts')).electronRuntime('http://127.0.0.1:1', userData);
const isOurs = (url: string) => url === 'ours';
const readyToShow = vi.fn();
const appWindow = await runtime.createWindow({ width: 1440, height: 900 }, {
  ...{ readyToShow, loadFailed() {}, rendererGone() {}, unresponsive() {}, closed() {} },
  mayOpen: isOurs,
  mayNavigate: isOurs,
  mayClose: () => false,
  unloadQuestion: {
    type: 'question',
    title: '',
    message: '',
    detail: '',
    buttons: ['Go', 'Stay'],
    defaultButton: 1,
  },
} satisfies WindowHooks);
const window = BrowserWindow.last;

function isPrevented(source: EventEmitter, name: string, details = {}): boolean {
  const preventDefault = vi.fn();
  source.emit(name, { ...details, preventDefault });
  return preventDefault.mock.calls.length > 0;
}

test('pages run in the sandbox, apart from Node', () => {
  expect(window.options).toHaveProperty('webPreferences', {
    contextIsolation: true,
    nodeIntegration: false,
    sandbox: true,
  });
});

const { setPermissionRequestHandler, setPermissionCheckHandler } = electron.session.defaultSession;
const OWN_PAGE = 'http://127.0.0.1:1/studio/';

function isPermitted(permission: string, details: object): boolean {
  const answer = vi.fn();
  setPermissionRequestHandler.mock.lastCall?.[0](null, permission, answer, details);
  return answer.mock.lastCall?.[0];
}

test.each([
  [OWN_PAGE, true],
  ['https://accounts.google.com/', false],
])('whether %s may use camera, clipboard and the like: %s', (page, permitted) => {
  expect(isPermitted('media', { requestingUrl: page })).toBe(permitted);
  expect(setPermissionCheckHandler.mock.lastCall?.[0](null, 'media', page)).toBe(permitted);
});

test('the shell decides on links in frames that lead to other programs', () => {
  const opens = (externalURL: string) =>
    isPermitted('openExternal', { requestingUrl: OWN_PAGE, externalURL });
  expect(['ours', 'evil:x'].map(opens)).toEqual([true, false]);
});

test('a window that a second start has shown counts as shown', () => {
  window.emit('show');
  expect(readyToShow).toHaveBeenCalledOnce();
});

test('a click in the Dock is a second start', () => {
  const startedAgain = vi.fn();
  runtime.on('second-instance', startedAgain);
  electron.app.emit('activate');
  expect(startedAgain).toHaveBeenCalledWith([]);
});

test('the folder of the user’s data is made before it is named', () => {
  expect(runtime.userDataPath).toBe(userData);
});

test.each(['will-navigate', 'will-redirect'])('at %s the shell decides where the page may go', (event) => {
  const isHeld = (url: string) => isPrevented(window.webContents, event, { url, isMainFrame: true });
  expect([isHeld('ours'), isHeld('foreign')]).toEqual([false, true]);
});

test('the shell decides on new windows, also on those of a pop-up', () => {
  const popUp = new BrowserWindow({});
  window.webContents.emit('did-create-window', popUp);
  for (const { webContents } of [window, popUp])
    expect(['ours', 'foreign'].map((url) => webContents.open({ url }).action)).toEqual(['allow', 'deny']);
});

test('a window that was opened for a download goes, but not one with a page', () => {
  for (const showsPage of [false, true]) {
    const { webContents, destroy } = new BrowserWindow({});
    window.webContents.emit('did-create-window', BrowserWindow.last);
    if (showsPage) webContents.emit('did-navigate');
    webContents.session.emit('will-download', {}, {}, webContents);
    expect(destroy).toHaveBeenCalledTimes(showsPage ? 0 : 1);
  }
});

test('a download has arrived when it was completed, and not when its dialog was closed', async () => {
  await runtime.whenReady();
  const end = (url: string, state: string) => {
    const item = Object.assign(new EventEmitter(), { getURL: () => url });
    electron.session.defaultSession.emit('will-download', {}, item);
    const before = downloadState(url);
    item.emit('done', {}, state);
    return [before, downloadState(url)];
  };
  expect(end('blob:film', 'completed')).toEqual(['running', 'arrived']);
  expect(end('blob:film', 'cancelled')).toEqual(['running', 'failed']);
  expect(end('blob:film', 'interrupted')).toEqual(['running', 'failed']);
});

test('closing, quitting and leaving unsaved work can be held', () => {
  runtime.on('before-quit', () => false);
  expect([isPrevented(window, 'close'), isPrevented(electron.app, 'before-quit')]).toEqual([true, true]);
  electron.dialog.showMessageBoxSync.mockReturnValueOnce(0).mockReturnValueOnce(1);
  const unloads = () => isPrevented(window.webContents, 'will-prevent-unload');
  expect([unloads(), unloads()]).toEqual([true, false]);
});

test('an update is installed once all windows have closed, and not after a page has kept its window', () => {
  const { quitAndInstall } = autoUpdater;
  const offer = vi.fn();
  runtime.updater?.onDownloaded(offer);
  autoUpdater.emit('update-downloaded', { version: '2' });
  expect(offer).toHaveBeenCalledWith('2');
  runtime.updater?.quitAndInstall();
  electron.dialog.showMessageBoxSync.mockReturnValueOnce(1);
  isPrevented(window.webContents, 'will-prevent-unload');
  expect([isPrevented(electron.app, 'will-quit'), quitAndInstall.mock.calls.length]).toEqual([false, 0]);

  runtime.updater?.quitAndInstall();
  expect(quitAndInstall).not.toHaveBeenCalled();
  expect([isPrevented(electron.app, 'will-quit'), quitAndInstall.mock.calls.length]).toEqual([true, 1]);
  electron.app.quit.mockClear();
  autoUpdater.emit('error');
  expect(electron.app.quit).toHaveBeenCalledOnce();
  expect(isPrevented(electron.app, 'will-quit')).toBe(false);
});

test('a dialog stands above the window, and a canceled one gives no path', async () => {
  const options = { title: '', defaultPath: '', filters: [] };
  expect(await runtime.dialog.showSave(options, appWindow)).toBeUndefined();
  expect(electron.dialog.showSaveDialog).toHaveBeenCalledWith(window, options);
});

test('a download carries the cookies, follows no redirect, and ends with its body', async () => {
  const redirected = runtime.fetch('first');
  request.emit('redirect', 302, 'GET', 'second', {});
  expect(await redirected).toMatchObject({ status: 302, headers: { location: 'second' } });
  expect(electron.net.request).toHaveBeenCalledWith({
    url: 'first',
    redirect: 'manual',
    useSessionCookies: true,
  });

  request.removeAllListeners().abort.mockClear();
  const answered = runtime.fetch('second');
  request.emit('response', new PassThrough());
  await once((await answered).body.destroy(), 'close');
  expect(request.abort).toHaveBeenCalled();
});

test('the proxies of the system are known by their addresses', async () => {
  expect(await runtime.findProxies('https://service.test/')).toEqual([
    'http://a.test:8080',
    'https://b.test:443',
    '',
  ]);
});

test('protected text comes back', async () => {
  expect(await runtime.protection.decrypt(await runtime.protection.encrypt('key'))).toBe('key');
});
