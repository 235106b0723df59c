import { mkdirSync } from 'node:fs';
import { resolve as resolvePath } from 'node:path';
import { PassThrough, type Readable } from 'node:stream';
import {
  app,
  BrowserWindow,
  ClipboardItem,
  clipboard,
  type DownloadItem,
  dialog,
  Menu,
  type MessageBoxOptions,
  type NativeImage,
  nativeImage,
  net,
  type OpenExternalPermissionRequest,
  safeStorage,
  session,
  shell,
  Tray,
  type WebContents,
} from 'electron';
import { noteDownload } from './downloads.ts';
import type {
  AppWindow,
  DesktopRuntime,
  FetchAnswer,
  MessageBox,
  RuntimeEvents,
  Updater,
  WindowHooks,
  WindowOptions,
} from './types.ts';
import { UpdateRestart } from './update-restart.ts';

/** The desktop by means of Electron: each call handed on as it is. Only pages of `origin` get permissions. */
export async function electronRuntime(origin: string, userDataPath?: string): Promise<DesktopRuntime> {
  if (userDataPath) {
    // Electron refuses a folder that does not exist, and a relative one.
    mkdirSync(userDataPath, { recursive: true });
    app.setPath('userData', resolvePath(userDataPath));
  }
  // Else a graphics card that fails twice leaves the editor black.
  app.commandLine.appendSwitch('disable-domain-blocking-for-3d-apis');
  // A hidden window goes on with what its user has started.
  app.commandLine.appendSwitch('disable-background-timer-throttling');
  app.commandLine.appendSwitch('disable-renderer-backgrounding');
  return {
    isPackaged: app.isPackaged,
    resourcesPath: process.resourcesPath,
    userDataPath: app.getPath('userData'),
    get userAgent() {
      return app.userAgentFallback;
    },
    set userAgent(agent) {
      app.userAgentFallback = agent;
    },

    on: listen,
    handleScheme(scheme) {
      // From a source folder, the system would start the bare Electron.
      if (app.isPackaged) app.setAsDefaultProtocolClient(scheme);
    },
    requestSingleInstanceLock: async () => app.requestSingleInstanceLock(),
    async whenReady() {
      await app.whenReady();
      session.defaultSession.on('will-download', followDownload);
    },
    quit: () => app.quit(),

    removeApplicationMenu: () => Menu.setApplicationMenu(null),
    async createWindow(options, hooks) {
      grantPermissionsTo(origin, hooks);
      return new ElectronWindow(options, hooks);
    },
    destroyWindows() {
      for (const window of BrowserWindow.getAllWindows()) window.destroy();
    },
    createTray({ icon, tooltip, menu, click }) {
      const tray = new Tray(process.platform === 'darwin' ? menuBarPicture(icon) : icon);
      tray.setToolTip(tooltip);
      tray.setContextMenu(
        Menu.buildFromTemplate(menu.map((entry) => (entry === 'separator' ? { type: 'separator' } : entry))),
      );
      tray.on('click', click);
      tray.on('double-click', click);
      if (process.platform !== 'win32') return {};
      return { showBalloon: (title, content) => tray.displayBalloon({ title, content }) };
    },

    dialog: {
      async showMessage(box, parent) {
        const { response } = await above(parent, dialog.showMessageBox, boxOptions(box));
        return response;
      },
      async showError(title, detail) {
        dialog.showErrorBox(title, detail);
      },
      async showSave(options, parent) {
        return (await above(parent, dialog.showSaveDialog, options)).filePath || undefined;
      },
      async chooseFolder(options, parent) {
        const properties = ['openDirectory' as const, 'createDirectory' as const];
        return (await above(parent, dialog.showOpenDialog, { ...options, properties })).filePaths[0];
      },
    },
    shell: {
      openExternal: (url) => void shell.openExternal(url).catch(() => {}),
      showItemInFolder: (path) => shell.showItemInFolder(path),
    },
    clipboard: {
      writeBuffer(format, data) {
        const type = `electron application/osclipboard;format="${format}"`;
        return clipboard.write([new ClipboardItem({ [type]: new Blob([new Uint8Array(data)]) })]);
      },
    },
    cookies: { flush: () => session.defaultSession.cookies.flushStore() },
    async findProxies(url) {
      const ways = await session.defaultSession.resolveProxy(url); // such as "PROXY proxy.example:8080; DIRECT"
      return ways.split(/; */).map((way) => {
        const [kind = '', host] = way.split(' ');
        return host ? `${kind.toLowerCase().replace('proxy', 'http')}://${host}` : '';
      });
    },
    fetch: fetchOnce,
    protection: {
      encrypt: (text) => safeStorage.encryptStringAsync(text),
      decrypt: async (data) => (await safeStorage.decryptStringAsync(data)).result,
    },
    updater: await loadUpdater(),
  };
}

const listeners: { [Name in keyof RuntimeEvents]: (listener: RuntimeEvents[Name]) => void } = {
  'second-instance'(listener) {
    app.on('second-instance', (_event, argv) => listener(argv));
    // macOS starts no second one: a click in the Dock comes as this.
    app.on('activate', () => listener([]));
  },
  'open-url': (listener) =>
    app.on('open-url', (event, url) => {
      event.preventDefault();
      listener(url);
    }),
  'window-all-closed': (listener) => app.on('window-all-closed', listener),
  'before-quit': (listener) =>
    app.on('before-quit', (event) => {
      if (!listener()) event.preventDefault();
    }),
  'will-quit': (listener) => app.on('will-quit', listener),
};

function listen<Name extends keyof RuntimeEvents>(event: Name, listener: RuntimeEvents[Name]): void {
  listeners[event](listener);
}

/** macOS shows a tray's picture as large as it is. */
function menuBarPicture(file: string): NativeImage {
  const whole = nativeImage.createFromPath(file);
  const picture = whole.resize({ height: 18 });
  picture.addRepresentation({ scaleFactor: 2, buffer: whole.resize({ height: 36 }).toPNG() });
  return picture;
}

/** Without these handlers, Electron grants everything to every page. */
function grantPermissionsTo(origin: string, { mayNavigate }: WindowHooks): void {
  const isGranted = (url: string) => URL.canParse(url) && new URL(url).origin === origin;
  const { defaultSession } = session;
  defaultSession.setPermissionRequestHandler((_page, permission, answer, details) => {
    if (!isGranted(details.requestingUrl)) answer(false);
    // A link in a frame that leads to another program: the shell decides on it as on the window's own.
    else if (permission === 'openExternal')
      answer(mayNavigate((details as OpenExternalPermissionRequest).externalURL ?? ''));
    else answer(true);
  });
  defaultSession.setPermissionCheckHandler((_page, _permission, asking) => isGranted(asking));
}

class ElectronWindow implements AppWindow {
  readonly window: BrowserWindow;

  constructor({ width, height }: WindowOptions, hooks: WindowHooks) {
    this.window = new BrowserWindow({
      width,
      height,
      show: false,
      autoHideMenuBar: true,
      webPreferences: { contextIsolation: true, nodeIntegration: false, sandbox: true },
    });
    this.window.on('ready-to-show', hooks.readyToShow);
    this.window.once('show', hooks.readyToShow); // that event never comes once a second start has shown the window
    this.window.on('unresponsive', hooks.unresponsive);
    this.window.on('closed', hooks.closed);
    this.window.on('close', (event) => {
      if (!hooks.mayClose()) event.preventDefault();
    });

    const { webContents } = this.window;
    webContents.on('did-fail-load', (_event, code, description, _url, isMainFrame) =>
      hooks.loadFailed({ code, description, isMainFrame }),
    );
    webContents.on('render-process-gone', (_event, { reason }) => hooks.rendererGone(reason));
    webContents.on('will-navigate', (event) => {
      if (!hooks.mayNavigate(event.url)) event.preventDefault();
    });
    webContents.on('will-redirect', (event) => {
      if (event.isMainFrame && !hooks.mayNavigate(event.url)) event.preventDefault();
    });
    this.#guard(this.window, hooks);
  }

  /** What holds for pop-ups, too. */
  #guard(window: BrowserWindow, hooks: WindowHooks): void {
    const { webContents } = window;
    webContents.on('will-prevent-unload', (event) => {
      // To prevent the prevention is to unload.
      if (dialog.showMessageBoxSync(window, boxOptions(hooks.unloadQuestion)) === 0) event.preventDefault();
      else updateRestart.callOff();
    });
    webContents.setWindowOpenHandler(({ url }) =>
      hooks.mayOpen(url)
        ? { action: 'allow', overrideBrowserWindowOptions: { parent: this.window, autoHideMenuBar: true } }
        : { action: 'deny' },
    );
    webContents.on('did-create-window', (popUp) => {
      this.#guard(popUp, hooks);
      closeIfEmpty(popUp);
    });
  }

  load(url: string): void {
    this.window.loadURL(url).catch(() => {}); // the hook for failed loads tells
  }
  show(): void {
    this.window.show();
  }
  hide(): void {
    this.window.hide();
  }
  focus(): void {
    this.window.focus();
  }
  maximize(): void {
    this.window.maximize();
  }
  restore(): void {
    if (this.window.isMinimized()) this.window.restore();
  }
  isDestroyed(): boolean {
    return this.window.isDestroyed();
  }
  destroy(): void {
    this.window.destroy();
  }
}

/** A file that can't be shown is downloaded, and leaves the window that was opened for it empty. */
function closeIfEmpty(popUp: BrowserWindow): void {
  const { webContents } = popUp;
  const { session } = webContents;
  const close = (_event: unknown, _item: unknown, page: WebContents) => {
    if (page === webContents) popUp.destroy();
  };
  const settle = () => session.off('will-download', close);
  session.on('will-download', close);
  webContents.once('did-navigate', settle);
  webContents.once('destroyed', settle);
}

const boxOptions = ({ defaultButton, ...box }: MessageBox): MessageBoxOptions => ({
  ...box,
  defaultId: defaultButton,
  cancelId: 1,
  noLink: true,
});

/** Shows a dialog above its window, or on its own. */
function above<Options, Answer>(
  parent: AppWindow | undefined,
  show: { (window: BrowserWindow, options: Options): Promise<Answer>; (options: Options): Promise<Answer> },
  options: Options,
): Promise<Answer> {
  return parent instanceof ElectronWindow ? show(parent.window, options) : show(options);
}

function fetchOnce(url: string): Promise<FetchAnswer> {
  return new Promise((resolve, reject) => {
    const request = net.request({ url, redirect: 'manual', useSessionCookies: true });
    request.on('redirect', (status, _method, location) => {
      resolve({ status, headers: { location }, body: new PassThrough().end() });
      request.abort();
    });
    request.on('response', (answer) => {
      const { statusCode: status, headers } = answer;
      // To give up the body alone would let the download go on.
      const body = (answer as unknown as Readable).on('close', () => request.abort());
      resolve({ status, headers: headers as FetchAnswer['headers'], body });
    });
    request.on('error', reject);
    request.end();
  });
}

function followDownload(_event: unknown, item: DownloadItem): void {
  const url = item.getURL();
  noteDownload(url, 'running');
  item.once('done', (_event, state) => noteDownload(url, state === 'completed' ? 'arrived' : 'failed'));
}

const updateRestart = new UpdateRestart();

/** A development run has none. */
async function loadUpdater(): Promise<Updater | undefined> {
  try {
    const { autoUpdater } = (await import('electron-updater')).default;
    autoUpdater.autoDownload = true;
    autoUpdater.on('error', () => {}); // no update, then
    return {
      onDownloaded: (listener) =>
        void autoUpdater.on('update-downloaded', ({ version }) => listener(version)),
      check: async () => void (await autoUpdater.checkForUpdatesAndNotify()),
      quitAndInstall: () =>
        updateRestart.begin(() => {
          autoUpdater.on('error', () => app.quit()); // else a failed one leaves the application running without a window
          autoUpdater.quitAndInstall();
        }),
    };
  } catch {
    return undefined;
  }
}
