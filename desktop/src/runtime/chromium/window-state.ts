import { setTimeout as wait } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import type { Target } from './browser.ts';
import type { Session } from './pipe.ts';

type State = Protocol.Browser.WindowState;

const POLL_MS = 20;
const PATIENCE_MS = 2000;

/** Shows, hides and maximises a window, one step after the other. Chromium cannot hide a window: it is minimised instead. */
export class WindowState {
  readonly #browser: Session;
  readonly #target: Target;
  #last: Promise<void> = Promise.resolve();
  #wasMaximized = false;

  constructor(browser: Session, target: Target) {
    this.#browser = browser;
    this.#target = target;
  }

  show(): void {
    this.#next(async (windowId, state) => {
      if (state === 'minimized') {
        await this.#become(windowId, 'normal');
        if (this.#wasMaximized) await this.#become(windowId, 'maximized');
      }
      await this.#target.session.send('Page.bringToFront');
    });
  }

  hide(): void {
    this.#next(async (windowId, state) => {
      if (state === 'minimized') return;
      this.#wasMaximized = state === 'maximized';
      if (state !== 'normal') await this.#become(windowId, 'normal'); // the only way between the two
      await this.#become(windowId, 'minimized');
    });
  }

  maximize(): void {
    this.#next(async (windowId, state) => {
      if (state === 'normal') await this.#become(windowId, 'maximized');
    });
  }

  resize(width: number, height: number): void {
    this.#next((windowId) =>
      this.#browser.send('Browser.setWindowBounds', { windowId, bounds: { width, height } }),
    );
  }

  /** Resolves once all that was asked for is done. */
  settled(): Promise<void> {
    return this.#last;
  }

  #next(step: (windowId: number, state?: State) => Promise<void>): void {
    const run = async () => {
      const { windowId, bounds } = await this.#browser.send('Browser.getWindowForTarget', {
        targetId: this.#target.id,
      });
      await step(windowId, bounds.windowState);
    };
    this.#last = this.#last.then(run).catch(() => {}); // the window has gone
  }

  /** The window manager takes its time over a new state, and until then the next one fails. */
  async #become(windowId: number, windowState: State): Promise<void> {
    await this.#browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
    for (let waited = 0; waited < PATIENCE_MS; waited += POLL_MS) {
      const { bounds } = await this.#browser.send('Browser.getWindowBounds', { windowId });
      if (bounds.windowState === windowState) return;
      await wait(POLL_MS);
    }
  }
}
