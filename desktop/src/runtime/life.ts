import type { RuntimeEvents } from './types.ts';

export interface LivingWindow {
  /** Closes the window unless its page or its owner keeps it; whether it closed. */
  close(): Promise<boolean>;
  destroy(): void;
}

/** An application's windows, events and end, for the runtimes that have to keep them by themselves. */
export class Life {
  readonly windows = new Set<LivingWindow>();
  readonly #listeners: { [Name in keyof RuntimeEvents]?: RuntimeEvents[Name] } = {};
  readonly #end: () => void;
  isQuitting = false;
  #isEnding = false;

  constructor(end: () => void) {
    this.#end = end;
  }

  on<Name extends keyof RuntimeEvents>(event: Name, listener: RuntimeEvents[Name]): void {
    this.#listeners[event] = listener as never;
  }

  /** Another start hands over; false when this application is ending, and the other one is to run instead. */
  startedAgain(argv: string[]): boolean {
    if (!this.#isEnding) this.#listeners['second-instance']?.(argv);
    return !this.#isEnding;
  }

  openUrl(url: string): void {
    this.#listeners['open-url']?.(url);
  }

  /** Every window may still say no, and the application then lives on. */
  async quit(): Promise<void> {
    if (this.isQuitting || this.#listeners['before-quit']?.() === false) return;
    this.isQuitting = true;
    for (const window of this.windows) {
      if (await window.close()) continue;
      this.isQuitting = false;
      return;
    }
    this.#isEnding = true;
    this.#listeners['will-quit']?.();
    this.#end();
  }

  windowClosed(window: LivingWindow): void {
    this.windows.delete(window);
    if (this.windows.size === 0 && !this.isQuitting) this.#listeners['window-all-closed']?.();
  }

  destroyWindows(): void {
    for (const window of this.windows) window.destroy();
  }
}
