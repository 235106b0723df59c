import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { Life, type LivingWindow } from './life.ts';
import { fileProtection } from './protection.ts';
import type { AppWindow, DesktopRuntime, MessageBox, TrayOptions, Updater, WindowHooks } from './types.ts';

/** A window without a screen: it notes what it is told, and a test plays its user. */
export class MemoryWindow implements AppWindow, LivingWindow {
  readonly hooks: WindowHooks;
  readonly loaded: string[] = [];
  state: 'new' | 'shown' | 'hidden' | 'minimized' | 'destroyed' = 'new';
  /** The page asks to stay. */
  hasUnsavedWork = false;
  readonly #runtime: MemoryRuntime;

  constructor(runtime: MemoryRuntime, hooks: WindowHooks) {
    this.#runtime = runtime;
    this.hooks = hooks;
  }

  /** Where the window is, as a path of the local origin. */
  get path(): string {
    return (this.loaded.at(-1) ?? '').replace(/^http:\/\/127\.0\.0\.1:\d+/, '');
  }

  load(url: string): void {
    this.loaded.push(url);
  }
  show(): void {
    if (this.state !== 'minimized') this.state = 'shown';
    this.hooks.readyToShow();
  }
  restore(): void {
    if (this.state === 'minimized') this.state = 'shown';
  }
  hide(): void {
    this.state = 'hidden';
  }
  focus(): void {}
  maximize(): void {}
  isDestroyed(): boolean {
    return this.state === 'destroyed';
  }
  destroy(): void {
    if (this.isDestroyed()) return;
    this.state = 'destroyed';
    this.hooks.closed();
    this.#runtime.life.windowClosed(this);
  }

  /** As the close button does, and a quit. */
  async close(): Promise<boolean> {
    if (!this.hooks.mayClose()) return false;
    if (this.hasUnsavedWork && (await this.#runtime.dialog.showMessage(this.hooks.unloadQuestion)) !== 0)
      return false;
    this.destroy();
    return true;
  }
}

/** The desktop in memory, for tests of what the shell does with it. */
export class MemoryRuntime implements DesktopRuntime {
  readonly life = new Life(() => {
    this.hasEnded = true;
  });
  hasEnded = false;
  isSecondStart = false;
  hasTray = true;
  readonly windows: MemoryWindow[] = [];
  readonly boxes: MessageBox[] = [];
  readonly errors: string[] = [];
  readonly opened: string[] = [];
  readonly balloons: string[] = [];
  tray: TrayOptions | undefined;
  /** The button that the user presses next; by default he dismisses the box. */
  answer = 1;
  cookieWrites = 0;

  readonly isPackaged = false;
  readonly resourcesPath = '';
  readonly userDataPath = mkdtempSync(join(tmpdir(), 'tavo-'));
  userAgent = '';
  updater?: Updater;

  on: DesktopRuntime['on'] = (event, listener) => this.life.on(event, listener);
  handleScheme(): void {}
  async requestSingleInstanceLock(): Promise<boolean> {
    return !this.isSecondStart;
  }
  async whenReady(): Promise<void> {}
  quit(): void {
    void this.life.quit();
  }
  removeApplicationMenu(): void {}

  async createWindow(_options: unknown, hooks: WindowHooks): Promise<MemoryWindow> {
    const window = new MemoryWindow(this, hooks);
    this.windows.push(window);
    this.life.windows.add(window);
    return window;
  }
  destroyWindows(): void {
    this.life.destroyWindows();
  }
  createTray(options: TrayOptions) {
    if (!this.hasTray) throw new Error('The icon cannot be loaded.');
    this.tray = options;
    return { showBalloon: (title: string) => void this.balloons.push(title) };
  }

  readonly dialog = {
    showMessage: async (box: MessageBox) => {
      this.boxes.push(box);
      return this.answer;
    },
    showError: async (title: string) => void this.errors.push(title),
    showSave: async () => undefined,
    chooseFolder: async () => undefined,
  };
  readonly shell = {
    openExternal: (url: string) => void this.opened.push(url),
    showItemInFolder() {},
  };
  readonly clipboard = { async writeBuffer() {} };
  readonly cookies = {
    flush: async () => {
      this.cookieWrites++;
    },
  };
  findProxies = async () => [''];
  async fetch() {
    return { status: 404, headers: {}, body: Readable.from([]) };
  }
  readonly protection = fileProtection(this.userDataPath);
}
