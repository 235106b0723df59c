import type { IncomingHttpHeaders } from 'node:http';
import type { Readable } from 'node:stream';
import type { FindProxies } from '../system/network.ts';

/** What the shell asks of the desktop, and nothing more. Electron, Chromium and a stand-in for tests offer it. */
export interface DesktopRuntime {
  /** An installed application rather than a source folder. */
  readonly isPackaged: boolean;
  readonly resourcesPath: string;
  readonly userDataPath: string;
  /** What all pages give as their browser; a change counts until the runtime is ready. */
  userAgent: string;

  on<Name extends keyof RuntimeEvents>(event: Name, listener: RuntimeEvents[Name]): void;
  /** Links of this scheme start the application, or reach the running one. */
  handleScheme(scheme: string): void;
  /** False when another instance runs: it gets this start's arguments. */
  requestSingleInstanceLock(): Promise<boolean>;
  whenReady(): Promise<void>;
  quit(): void;

  removeApplicationMenu(): void;
  createWindow(options: WindowOptions, hooks: WindowHooks): Promise<AppWindow>;
  /** Closes every open window, pop-ups included, without asking its page. */
  destroyWindows(): void;
  /** Throws when the icon cannot be loaded or the desktop has no tray. */
  createTray(options: TrayOptions): Tray;

  readonly dialog: Dialogs;
  readonly shell: SystemShell;
  readonly clipboard: { writeBuffer(format: string, data: Buffer): Promise<void> };
  readonly cookies: {
    /** Writes the window's cookies to disk. Throws while there are none to write. */
    flush(): Promise<void>;
  };
  /** How the system's browser would reach an address. */
  readonly findProxies: FindProxies;
  /** A GET that carries the window's cookies and follows no redirect. */
  fetch(url: string): Promise<FetchAnswer>;
  /** Protects text so that only this user of this machine can read it. */
  readonly protection: { encrypt(text: string): Promise<Buffer>; decrypt(data: Buffer): Promise<string> };
  readonly updater?: Updater;
}

export interface RuntimeEvents {
  /** Another start handed over its command line. */
  'second-instance': (argv: string[]) => void;
  'open-url': (url: string) => void;
  'window-all-closed': () => void;
  /** Every attempt to quit; false holds it. */
  'before-quit': () => boolean;
  /** All windows have closed, and the application ends. */
  'will-quit': () => void;
}

export interface WindowOptions {
  width: number;
  height: number;
}

/** What a window asks of the shell. */
export interface WindowHooks {
  /** The page has painted, or the window was shown before it did. */
  readyToShow(): void;
  loadFailed(failure: { code: number; description: string; isMainFrame: boolean }): void;
  rendererGone(reason: string): void;
  unresponsive(): void;
  /** Whether a page may open this address in a window of its own. */
  mayOpen(url: string): boolean;
  /** Whether the page may leave for this address. */
  mayNavigate(url: string): boolean;
  /** Asked when a page refuses to be unloaded; its first button unloads the page all the same. */
  unloadQuestion: MessageBox;
  mayClose(): boolean;
  closed(): void;
}

export interface AppWindow {
  load(url: string): void;
  show(): void;
  hide(): void;
  focus(): void;
  maximize(): void;
  /** Leaves the minimised state, if it is in it. */
  restore(): void;
  isDestroyed(): boolean;
  /** Closes the window without asking its page. */
  destroy(): void;
}

/** Dismissing the box counts as its second button. */
export interface MessageBox {
  type: 'info' | 'question' | 'warning' | 'error';
  title: string;
  message: string;
  detail: string;
  buttons: [string, string];
  defaultButton: 0 | 1;
}

export interface Dialogs {
  /** The number of the pressed button. */
  showMessage(box: MessageBox, parent?: AppWindow): Promise<number>;
  showError(title: string, detail: string): Promise<void>;
  showSave(options: SaveOptions, parent?: AppWindow): Promise<string | undefined>;
  chooseFolder(
    options: { title: string; defaultPath: string },
    parent?: AppWindow,
  ): Promise<string | undefined>;
}

export interface SaveOptions {
  title: string;
  defaultPath: string;
  filters: { name: string; extensions: string[] }[];
}

export interface SystemShell {
  openExternal(url: string): void;
  showItemInFolder(path: string): void;
}

export interface TrayOptions {
  icon: string;
  tooltip: string;
  menu: ({ label: string; click(): void } | 'separator')[];
  click(): void;
}

export interface Tray {
  /** Missing where the tray has none. */
  showBalloon?(title: string, text: string): void;
}

export interface FetchAnswer {
  status: number;
  headers: IncomingHttpHeaders;
  body: Readable;
}

export interface Updater {
  onDownloaded(listener: (version?: string) => void): void;
  /** Looks for an update, downloads it in the background, and tells the user when it is there. */
  check(): Promise<void>;
  /** Quits as the user does, and restarts into the update; called off when a window stays open. */
  quitAndInstall(): void;
}
