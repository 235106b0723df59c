import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { LivingWindow } from '../life.ts';
import type { AppWindow, WindowHooks } from '../types.ts';
import { GUARD_WORLD, pageGuard } from './page-guard.ts';
import type { Session } from './pipe.ts';
import { WindowState } from './window-state.ts';

const ERR_ABORTED = -3;
const ERR_FAILED = -2;

export interface WindowParts {
  browser: Session;
  page: Session;
  targetId: string;
  hooks: WindowHooks;
  /** How long a page may give no sign of life. */
  patienceMs: number;
  /** Asks whether the window's page is unloaded although it refuses. */
  askToUnload(window: ChromiumWindow): Promise<boolean>;
  closed(window: ChromiumWindow): void;
}

/** The main window. Whatever it does may find that its page has gone: such commands fail without a word. */
export class ChromiumWindow implements AppWindow, LivingWindow {
  readonly targetId: string;
  readonly #parts: WindowParts;
  readonly #state: WindowState;
  readonly #gone: Promise<void>;
  #isGone = () => {};
  #destroyed = false;
  #crashed = false;
  #dialogOpen = false;
  /** The document in the window, and whether it is the empty one that the window opened with. */
  #document = { loaderId: '', empty: true };
  /** The address that the shell itself loads, which needs nobody's leave. */
  #ownLoad = '';
  /** The main frame's load under way. */
  #loading = '';
  /** Where a frame is about to go; an unload dialog that comes while there is none was caused by the close button. */
  #leaving: { frameId: string; url: string; by: 'page' | 'history' | 'tool' } | undefined;
  /** Set while the shell itself loads or closes. */
  #ownStep: { overrule: boolean; refused(): void } | undefined;
  #hasPainted = false;
  #question: Promise<boolean> | undefined;

  constructor(parts: WindowParts) {
    this.#parts = parts;
    this.targetId = parts.targetId;
    this.#state = new WindowState(parts.browser, parts.page, parts.targetId);
    this.#gone = new Promise((resolve) => {
      this.#isGone = resolve;
    });
    this.#listen();
    this.#watch();
  }

  load(url: string): void {
    void this.#leave(() => this.#navigate(url));
  }

  close(): Promise<boolean> {
    return this.#leave(async () => {
      this.#parts.page.tell('Page.close');
      await this.#gone;
    });
  }

  destroy(): void {
    this.#parts.browser.tell('Target.closeTarget', { targetId: this.targetId });
    this.gone();
  }

  isDestroyed(): boolean {
    return this.#destroyed;
  }

  show(): void {
    this.#state.show();
  }

  restore(): void {
    this.#state.show();
  }

  focus(): void {
    this.#state.show();
  }

  hide(): void {
    this.#state.hide();
  }

  maximize(): void {
    this.#state.maximize();
  }

  /** Brings the window forward and keeps clicks from its page, while a box above it asks. Resolves with its number on the screen. */
  async lock(): Promise<string | undefined> {
    this.#parts.page.tell('Input.setIgnoreInputEvents', { ignore: true });
    this.#state.show();
    await this.#state.settled();
    return activeWindow();
  }

  unlock(): void {
    this.#parts.page.tell('Input.setIgnoreInputEvents', { ignore: false });
  }

  /** The page's process has ended; the next load starts another. */
  crashed(reason: string): void {
    this.#crashed = true;
    this.#parts.hooks.rendererGone(reason);
  }

  gone(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    this.#isGone();
    this.#parts.hooks.closed();
    this.#parts.closed(this);
  }

  #listen(): void {
    const { page, hooks, targetId } = this.#parts;

    page.on('Fetch.requestPaused', ({ requestId, request, frameId }) => {
      if (this.#leaving?.frameId === frameId) this.#leaving = undefined;
      const isFree = frameId !== targetId || request.url === this.#ownLoad;
      if (isFree || hooks.mayNavigate(request.url)) page.tell('Fetch.continueRequest', { requestId });
      else page.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    });

    page.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
      if (disposition === 'currentTab') this.#leaving = { frameId, url, by: 'page' };
    });
    page.on('Page.frameStartedNavigating', ({ frameId, url, loaderId, navigationType }) => {
      if (frameId === targetId) this.#loading = loaderId;
      this.#leaving = { frameId, url, by: navigationType.startsWith('history') ? 'history' : 'tool' };
    });
    const stays = ({ frameId }: { frameId: string }) => {
      if (this.#leaving?.frameId === frameId) this.#leaving = undefined;
    };
    page.on('Page.frameClearedScheduledNavigation', stays);
    page.on('Page.frameStoppedLoading', stays);

    page.on('Page.frameNavigated', ({ frame }) => {
      stays({ frameId: frame.id });
      if (frame.id !== targetId) return;
      this.#crashed = false;
      const empty = this.#document.empty && !frame.url.startsWith('http');
      this.#document = { loaderId: frame.loaderId, empty };
    });
    // A page that nobody has touched may not ask to stay; to the user, one that he looks at is touched.
    page.on('Page.domContentEventFired', () =>
      page.tell('Runtime.evaluate', { expression: '0', userGesture: true }),
    );
    page.on('Page.lifecycleEvent', ({ name, loaderId }) => {
      if (this.#hasPainted || name !== 'firstPaint') return;
      if (loaderId !== this.#document.loaderId || this.#document.empty) return;
      this.#hasPainted = true;
      page.tell('Page.resetNavigationHistory'); // else "back" leads to the empty page
      hooks.readyToShow();
    });
    page.on('Network.loadingFailed', ({ requestId, errorText, canceled }) => {
      if (requestId !== this.#loading || canceled) return;
      const code = errorText === 'net::ERR_ABORTED' ? ERR_ABORTED : ERR_FAILED;
      hooks.loadFailed({ code, description: errorText, isMainFrame: true });
    });

    page.on('Page.javascriptDialogOpening', ({ type }) => {
      this.#dialogOpen = true;
      if (type === 'beforeunload') page.tell('Page.handleJavaScriptDialog', { accept: this.#mayUnload() });
    });
    page.on('Page.javascriptDialogClosed', () => {
      this.#dialogOpen = false;
    });
  }

  /** Sets up the page while it waits for its first document, then lets it run; no reply comes before that. */
  begin(width: number, height: number): void {
    const { page } = this.#parts;
    page.tell('Page.enable');
    page.tell('Page.setLifecycleEventsEnabled', { enabled: true });
    page.tell('Page.addScriptToEvaluateOnNewDocument', { source: pageGuard, worldName: GUARD_WORLD });
    page.tell('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 });
    page.tell('Fetch.enable', { patterns: [{ resourceType: 'Document', requestStage: 'Request' }] });
    page.tell('Runtime.runIfWaitingForDebugger');
    this.#state.resize(width, height);
  }

  /** The answer to Chromium's unload dialog. Where the user decides, the page stays until he has, and then leaves by our own step. */
  #mayUnload(): boolean {
    const { hooks, targetId } = this.#parts;
    const ownStep = this.#ownStep;
    if (ownStep) {
      if (!ownStep.overrule) ownStep.refused();
      return ownStep.overrule;
    }
    const leaving = this.#leaving;
    if (!leaving) {
      if (hooks.mayClose()) void this.close();
      return false;
    }
    if (leaving.by === 'tool') return true;
    const { frameId, url } = leaving;
    if (frameId !== targetId || hooks.mayNavigate(url)) {
      void this.#leave(() => this.#navigate(url, frameId), leaving.by === 'page');
    }
    return false;
  }

  /** Takes a step that unloads the page; when the page refuses, the user decides. Whether it was unloaded. */
  async #leave(step: () => Promise<unknown>, refused = false): Promise<boolean> {
    if (!refused && (await this.#take(step, false))) return true;
    this.#question ??= this.#parts.askToUnload(this).finally(() => {
      this.#question = undefined;
    });
    return (await this.#question) && this.#take(step, true);
  }

  #take(step: () => Promise<unknown>, overrule: boolean): Promise<boolean> {
    return new Promise((resolve) => {
      const end = (left: boolean) => {
        if (this.#ownStep === ownStep) this.#ownStep = undefined;
        resolve(left);
      };
      const ownStep = { overrule, refused: () => end(false) };
      this.#ownStep = ownStep;
      this.#disarm()
        .catch(() => {}) // a page that is just changing needs it no more
        .then(step)
        .catch(() => {})
        .then(() => end(true));
    });
  }

  #navigate(url: string, frameId = this.targetId): Promise<unknown> {
    this.#ownLoad = url;
    return this.#parts.page.send('Page.navigate', { url, frameId });
  }

  /** Silences the guard's own refusal, so that only the page's is left. */
  async #disarm(): Promise<void> {
    if (this.#crashed || this.#document.empty) return;
    const { page, targetId } = this.#parts;
    const world = await page.send('Page.createIsolatedWorld', { frameId: targetId, worldName: GUARD_WORLD });
    const contextId = world.executionContextId;
    await page.send('Runtime.evaluate', { expression: 'globalThis.disarm?.(3000)', contextId });
  }

  /** Asks the page for a sign of life now and then. */
  #watch(): void {
    const { page, hooks, patienceMs } = this.#parts;
    let waiting = false;
    const beat = setInterval(async () => {
      if (waiting || this.#dialogOpen || this.#crashed) return;
      waiting = true;
      const late = setTimeout(() => {
        if (!this.#dialogOpen && !this.#crashed) hooks.unresponsive();
      }, patienceMs);
      await page.send('Runtime.evaluate', { expression: '0' }).catch(() => {});
      clearTimeout(late);
      waiting = false;
    }, patienceMs / 4);
    void this.#gone.then(() => clearInterval(beat));
  }
}

async function activeWindow(): Promise<string | undefined> {
  const answer = await promisify(execFile)('xprop', ['-root', '_NET_ACTIVE_WINDOW']).catch(() => undefined);
  const id = answer?.stdout.match(/0x[0-9a-f]+/)?.[0];
  return id && String(Number(id));
}
