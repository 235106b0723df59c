import { GUARD_WORLD } from './page-guard.ts';
import type { Session } from './pipe.ts';

/** An unload dialog comes at once; what began longer ago has nothing to do with it. */
const DIALOG_DELAY_MS = 1000;

export interface LeavingParts {
  page: Session;
  mainFrame: string;
  /** Whether the window waits for the answer to a load: until that comes, its page hears nothing. */
  isLoading(): boolean;
  /** Loads an address by the shell's own hand. */
  go(url: string, frameId: string): Promise<unknown>;
  /** Asks the user whether a page is unloaded although it refuses. */
  ask(): Promise<boolean>;
  mayNavigate(url: string): boolean;
  /** The close button was pressed. */
  closePressed(): void;
}

/**
 * Leaves pages only with their consent, or that of their user. Chromium asks by an unload dialog, without a word about
 * the cause; the events just before it tell. The page then stays, and is left by a step of our own once all agree.
 */
export class Leaving {
  readonly #parts: LeavingParts;
  /** Where a frame is about to go; a dialog that comes while there is none was caused by the close button. */
  #wish: { frameId: string; url: string; by: 'page' | 'history' | 'tool'; since: number } | undefined;
  /** Set while the shell itself leaves the page. */
  #ownStep: { overrule: boolean; refused(): void } | undefined;
  #question: Promise<boolean> | undefined;

  constructor(parts: LeavingParts) {
    this.#parts = parts;
    const { page } = parts;
    page.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
      if (disposition === 'currentTab') this.#wish = { frameId, url, by: 'page', since: Date.now() };
    });
    page.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      const by = navigationType.startsWith('history') ? 'history' : 'tool';
      this.#wish = { frameId, url, by, since: Date.now() };
    });
    const settled = ({ frameId }: { frameId?: string }) => {
      if (this.#wish?.frameId === frameId) this.#wish = undefined;
    };
    page.on('Fetch.requestPaused', settled);
    page.on('Page.frameClearedScheduledNavigation', settled);
    page.on('Page.frameStoppedLoading', settled);
    page.on('Page.frameNavigated', ({ frame }) => settled({ frameId: frame.id }));
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') page.tell('Page.handleJavaScriptDialog', { accept: this.#mayUnload() });
    });
  }

  /** Takes a step that unloads the page; when the page refuses, the user decides. Whether it was unloaded. */
  async leave(step: () => Promise<unknown>, refused = false): Promise<boolean> {
    if (!refused && (await this.#take(step, false))) return true;
    this.#question ??= this.#parts.ask().finally(() => {
      this.#question = undefined;
    });
    return (await this.#question) && this.#take(step, true);
  }

  #mayUnload(): boolean {
    const { mainFrame, go, mayNavigate, closePressed } = this.#parts;
    const ownStep = this.#ownStep;
    if (ownStep) {
      if (!ownStep.overrule) ownStep.refused();
      return ownStep.overrule;
    }
    const wish = this.#wish;
    if (!wish || Date.now() - wish.since > DIALOG_DELAY_MS) {
      closePressed();
      return false;
    }
    const { frameId, url, by } = wish;
    if (by === 'tool') return true;
    // Going back meets the guard's refusal first; only the page's own counts.
    if (frameId !== mainFrame || mayNavigate(url)) void this.leave(() => go(url, frameId), by === 'page');
    return false;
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

  /** Silences the guard's own refusal, so that only the page's is left. */
  async #disarm(): Promise<void> {
    const { page, mainFrame: frameId, isLoading } = this.#parts;
    // It also breaks off whatever the page has asked for, which one that stays still needs.
    if (isLoading()) page.tell('Page.stopLoading');
    const world = await page.send('Page.createIsolatedWorld', { frameId, worldName: GUARD_WORLD });
    const contextId = world.executionContextId;
    await page.send('Runtime.evaluate', { expression: 'globalThis.disarm?.(3000)', contextId });
  }
}
