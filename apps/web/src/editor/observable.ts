type Listener = () => void;

/** Who still has to tell its listeners, while one change is being made. */
let waiting: Set<Observable> | null = null;

/** Tells its listeners, without a payload, that something changed; they read what they need. */
export class Observable {
  readonly #listeners = new Set<Listener>();
  #version = 0;

  /** Another number after each change. */
  get version(): number {
    return this.#version;
  }

  readonly subscribe = (listener: Listener): (() => void) => {
    this.#listeners.add(listener);
    return () => {
      this.#listeners.delete(listener);
    };
  };

  notify(): void {
    this.#version++;
    if (waiting) waiting.add(this);
    else this.tell();
  }

  /** Calls the listeners now. One that fails must not keep the others from hearing: an edit would stay unsaved. */
  tell(): void {
    for (const listener of this.#listeners) {
      try {
        listener();
      } catch (error) {
        queueMicrotask(() => {
          throw error;
        });
      }
    }
  }
}

/**
 * Makes one change out of many: whatever notifies inside tells its listeners once, at the end,
 * so that no panel draws a state in between.
 */
export function together<Result>(change: () => Result): Result {
  if (waiting) return change();
  const told = new Set<Observable>();
  waiting = told;
  try {
    return change();
  } finally {
    // A listener may change something in turn: that joins the end of the same round.
    for (const observable of told) {
      told.delete(observable);
      observable.tell();
    }
    waiting = null;
  }
}
