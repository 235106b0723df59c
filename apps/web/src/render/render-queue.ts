/**
 * One picture at a time for the whole page. All renders share one compositor and its canvas, so "resolve, composite,
 * read the canvas" is one task, the reading included.
 */
type RenderUser = 'preview' | 'thumbnail' | 'snapshot' | 'export' | 'lost-gpu';

export class RenderQueue {
  readonly #listeners = new Set<(user: RenderUser) => void>();
  #tail: Promise<unknown> = Promise.resolve();
  #waiting = 0;

  get isBusy(): boolean {
    return this.#waiting > 0;
  }

  /** Waits for its turn. Never call it inside a task of the queue: that would wait for itself. */
  run<Result>(user: RenderUser, task: () => Promise<Result>): Promise<Result> {
    this.#waiting++;
    const result = this.#tail.then(task).finally(() => {
      this.#waiting--;
      for (const listener of this.#listeners) listener(user);
    });
    this.#tail = result.catch(() => {});
    return result;
  }

  /** For pictures that only count now (the preview, the thumbnail of a save): null when another render is at it. */
  runIfIdle<Result>(user: RenderUser, task: () => Promise<Result>): Promise<Result> | null {
    return this.isBusy ? null : this.run(user, task);
  }

  /** Tells who has just left the canvas: the preview then draws its own picture again. */
  onFinished(listener: (user: RenderUser) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }
}

export const renderQueue = new RenderQueue();
