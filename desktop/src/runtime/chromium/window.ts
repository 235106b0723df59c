import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { LivingWindow } from '../life.ts';
import type { AppWindow, WindowHooks, WindowOptions } from '../types.ts';
import type { Target } from './browser.ts';
import { Leaving } from './leaving.ts';
import { GUARD_WORLD, pageGuard } from './page-guard.ts';
import type { Session } from './pipe.ts';
import { WindowState } from './window-state.ts';

const ERR_ABORTED = -3;
const ERR_FAILED = -2;

export interface WindowParts {
  browser: Session;
  target: Target;
  hooks: WindowHooks;
  /** How long a page may give no sign of life. */
  patienceMs: number;
  /** Asks whether the window's page is unloaded although it refuses. */
  askToUnload(window: ChromiumWindow): Promise<boolean>;
  closed(window: ChromiumWindow): void;
}

/** The main window. Whatever it does may find that its page has gone: such commands fail without a word. */
export class ChromiumWindow implements AppWindow, LivingWindow {
  readonly #parts: WindowParts;
  readonly #page: Session;
  readonly #state: WindowState;
  readonly #leaving: Leaving;
  readonly #heartbeat: NodeJS.Timeout;
  #isDestroyed = false;
  #hasCrashed = false;
  #hasPainted = false;
  #hasDialog = false;
  /** The document in the window, and whether it is the empty one that the window opened with. */
  #document = { loaderId: '', isEmpty: true };
  /** The main frame's latest load, and whether it still waits for its answer. */
  #loading = { loaderId: '', isWaiting: false };
  /** The address that the shell itself loads, which needs nobody's leave. */
  #ownLoad = '';

  constructor(parts: WindowParts) {
    const { browser, target, hooks, askToUnload, patienceMs } = parts;
    this.#parts = parts;
    this.#page = target.session;
    this.#state = new WindowState(browser, target);
    this.#leaving = new Leaving({
      page: target.session,
      mainFrame: target.id,
      isLoading: () => this.#loading.isWaiting,
      go: (url, frameId) => this.#go(url, frameId),
      ask: () => askToUnload(this),
      mayNavigate: hooks.mayNavigate,
      closePressed: () => {
        if (hooks.mayClose()) void this.close();
      },
    });
    this.#listen();
    this.#heartbeat = this.#watch(patienceMs);
    target.gone = () => this.#end();
    target.crashed = (reason) => {
      this.#hasCrashed = true; // until the next load, which starts the page anew
      hooks.rendererGone(reason);
    };
  }

  /** Sets up the page while it waits for its first document, then lets it run; no reply comes before that. */
  open({ width, height }: WindowOptions): void {
    const page = this.#page;
    page.tell('Page.enable');
    page.tell('Page.setLifecycleEventsEnabled', { enabled: true });
    page.tell('Page.addScriptToEvaluateOnNewDocument', { source: pageGuard, worldName: GUARD_WORLD });
    // Only failures are wanted. By default each request would come along with all that it uploads.
    page.tell('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0, maxPostDataSize: 1 });
    page.tell('Fetch.enable', { patterns: [{ resourceType: 'Document', requestStage: 'Request' }] });
    page.tell('Runtime.runIfWaitingForDebugger');
    this.#state.resize(width, height);
  }

  load(url: string): void {
    void this.#leave(url);
  }

  async close(): Promise<boolean> {
    // Only once the page has agreed to go may its downloads be given up, which closing the window does.
    if (await this.#leave('about:blank')) this.destroy();
    return this.#isDestroyed; // by now perhaps with the screen, whatever was answered
  }

  destroy(): void {
    this.#parts.target.close();
    this.#end();
  }

  isDestroyed(): boolean {
    return this.#isDestroyed;
  }

  show(): void {
    this.#state.show();
    this.#parts.hooks.readyToShow();
  }

  restore(): void {} // showing does that, and gives the focus too

  focus(): void {}

  hide(): void {
    this.#state.hide();
  }

  maximize(): void {
    this.#state.maximize();
  }

  /** Brings the window forward and keeps clicks from its page, while a box above it asks. Resolves with its number on the screen. */
  async lock(): Promise<string | undefined> {
    this.#page.tell('Input.setIgnoreInputEvents', { ignore: true });
    this.#state.show();
    await this.#state.settled();
    return activeWindow();
  }

  unlock(): void {
    this.#page.tell('Input.setIgnoreInputEvents', { ignore: false });
  }

  async #leave(url: string): Promise<boolean> {
    const step = () => this.#go(url);
    if (!this.#hasCrashed) return this.#leaving.leave(step);
    await step().catch(() => {}); // nobody is there to be asked
    return true;
  }

  #go(url: string, frameId = this.#parts.target.id): Promise<unknown> {
    if (frameId === this.#parts.target.id) this.#ownLoad = url;
    return this.#page.send('Page.navigate', { url, frameId });
  }

  #end(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    clearInterval(this.#heartbeat);
    this.#parts.hooks.closed();
    this.#parts.closed(this);
  }

  #listen(): void {
    const page = this.#page;
    const { hooks, target } = this.#parts;

    page.on('Fetch.requestPaused', ({ requestId, request, frameId }) => {
      const isFree = frameId !== target.id || request.url === this.#ownLoad;
      if (isFree || hooks.mayNavigate(request.url)) page.tell('Fetch.continueRequest', { requestId });
      else page.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    });
    page.on('Page.frameStartedNavigating', ({ frameId, loaderId }) => {
      if (frameId === target.id) this.#loading = { loaderId, isWaiting: true };
    });
    page.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === target.id) this.#loading.isWaiting = false;
    });
    page.on('Network.loadingFailed', ({ requestId, errorText, canceled }) => {
      if (requestId !== this.#loading.loaderId || canceled) return;
      const code = errorText === 'net::ERR_ABORTED' ? ERR_ABORTED : ERR_FAILED;
      hooks.loadFailed({ code, description: errorText, isMainFrame: true });
    });

    page.on('Page.frameNavigated', ({ frame: { id, loaderId, url } }) => {
      if (id !== target.id) return;
      this.#hasCrashed = false;
      this.#loading.isWaiting = false;
      this.#document = { loaderId, isEmpty: this.#document.isEmpty && !url.startsWith('http') };
    });
    // A page that nobody has touched may not ask to stay; to the user, one that he looks at is touched.
    page.on('Page.domContentEventFired', () =>
      page.tell('Runtime.evaluate', { expression: '0', userGesture: true }),
    );
    page.on('Page.lifecycleEvent', ({ name, loaderId }) => {
      if (this.#hasPainted || name !== 'firstPaint') return;
      if (loaderId !== this.#document.loaderId || this.#document.isEmpty) return;
      this.#hasPainted = true;
      page.tell('Page.resetNavigationHistory'); // else "back" leads to the empty page
      hooks.readyToShow();
    });

    page.on('Page.javascriptDialogOpening', () => {
      this.#hasDialog = true;
    });
    page.on('Page.javascriptDialogClosed', () => {
      this.#hasDialog = false;
    });
  }

  /** Asks the page for a sign of life now and then. While a load waits for its answer, the page hears nothing. */
  #watch(patienceMs: number): NodeJS.Timeout {
    const isExcused = () => this.#hasDialog || this.#hasCrashed || this.#loading.isWaiting;
    let isWaiting = false;
    return setInterval(async () => {
      if (isWaiting || isExcused()) return;
      isWaiting = true;
      const late = setTimeout(() => {
        if (!isExcused()) this.#parts.hooks.unresponsive();
      }, patienceMs);
      await this.#page.send('Runtime.evaluate', { expression: '0' }).catch(() => {});
      clearTimeout(late);
      isWaiting = false;
    }, patienceMs / 4);
  }
}

async function activeWindow(): Promise<string | undefined> {
  const answer = await promisify(execFile)('xprop', ['-root', '_NET_ACTIVE_WINDOW']).catch(() => undefined);
  const id = answer?.stdout.match(/0x[0-9a-f]+/)?.[0];
  return id && String(Number(id));
}
