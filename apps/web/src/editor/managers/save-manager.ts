import type { Editor } from '../editor.ts';
import type { EditorServices } from '../services.ts';

/** Changes that keep coming put a save off this long at most: with the writing, each is stored within two seconds. */
const LONGEST_DELAY_MS = 1500;
const LONGEST_RETRY_MS = 30_000;

type SavedEditor = Pick<Editor, 'scenes' | 'project'>;

/**
 * Stores the open project a moment after its last change.
 *
 *     clean --change--> pending --quiet for 800 ms, or pending for 1.5 s--> saving --> clean
 *                          ^                                                  |
 *                          '--------------- changed, or failed ---------------'
 */
export class SaveManager {
  readonly #editor: SavedEditor;
  readonly #services: Pick<EditorServices, 'showError'>;
  readonly #debounceMs: number;
  #unsubscribe: (() => void) | null = null;
  #timer: ReturnType<typeof setTimeout> | null = null;
  #saving: Promise<void> | null = null;
  #isPending = false;
  /** When the oldest of the pending changes must be on its way. */
  #dueAt = 0;
  #isPaused = false;
  /** Failed saves in a row. */
  #failures = 0;
  /** Ended when the project is stored again, or closed. */
  #trouble = new AbortController();

  constructor(input: {
    editor: SavedEditor;
    services: Pick<EditorServices, 'showError'>;
    debounceMs?: number;
  }) {
    this.#editor = input.editor;
    this.#services = input.services;
    this.#debounceMs = input.debounceMs ?? 800;
  }

  start(): void {
    this.#unsubscribe ??= this.#editor.scenes.subscribe(() => this.markDirty());
  }

  stop(): void {
    this.#unsubscribe?.();
    this.#unsubscribe = null;
    this.#stopTimer();
  }

  /** While a project loads, its own arrival is no change. */
  pause(): void {
    this.#isPaused = true;
  }

  resume(): void {
    this.#isPaused = false;
    if (this.#isPending) this.#queue();
  }

  /** `force` counts a change even while paused; it is stored after that. */
  markDirty({ force = false }: { force?: boolean } = {}): void {
    if ((this.#isPaused && !force) || !this.#editor.project.getActiveOrNull()) return;
    if (!this.#isPending) this.#dueAt = performance.now() + LONGEST_DELAY_MS;
    this.#isPending = true;
    this.#queue();
  }

  getIsDirty(): boolean {
    return this.#isPending || this.#saving !== null;
  }

  /** Stores everything now and says whether that worked. */
  async flush(): Promise<boolean> {
    do {
      // A save under way may have begun before the newest change.
      while (this.#saving) await this.#saving;
      if (!this.#editor.project.getActiveOrNull()) return true;
      await this.#save();
    } while (this.#isPending && this.#failures === 0);
    return !this.getIsDirty();
  }

  /** After a failed save: settles once one succeeds, or the project is closed. */
  async untilRecovered(): Promise<void> {
    const { signal } = this.#trouble;
    if (this.#failures) await new Promise((resolve) => signal.addEventListener('abort', resolve));
  }

  /** After a failed save, tries again at once. */
  retry(): void {
    if (this.#failures && !this.#saving) this.#save();
  }

  /** The project is closed: what was not stored is given up. */
  forget(): void {
    this.#stopTimer();
    this.#isPending = false;
    this.#recover();
  }

  #recover(): void {
    this.#failures = 0;
    this.#trouble.abort();
  }

  #queue(): void {
    // After a failure the next attempt has its own time; more changes must not put it off.
    if (this.#saving || (this.#failures && this.#timer)) return;
    this.#stopTimer();
    const longest = this.#failures ? LONGEST_RETRY_MS : this.#dueAt - performance.now();
    const delay = this.#isBusy()
      ? this.#debounceMs
      : Math.min(this.#debounceMs * 2 ** this.#failures, longest);
    this.#timer = setTimeout(() => {
      this.#timer = null;
      if (this.#isBusy()) this.#queue();
      else this.#save();
    }, delay);
  }

  #isBusy(): boolean {
    return this.#isPaused || this.#editor.project.getMigrationState().isMigrating;
  }

  #save(): Promise<void> {
    this.#stopTimer();
    this.#isPending = false;
    this.#saving = this.#write();
    return this.#saving;
  }

  async #write(): Promise<void> {
    const result = await this.#editor.project.saveCurrentProject();
    this.#saving = null;
    if (result.success) {
      this.#recover();
    } else {
      if (this.#failures === 0) {
        this.#trouble = new AbortController();
        const { error } = result;
        const until = this.#trouble.signal;
        this.#services.showError({ title: '프로젝트를 저장하지 못했어요', error, until });
      }
      this.#failures++;
      this.markDirty({ force: true });
    }
    if (this.#isPending) this.#queue();
  }

  #stopTimer(): void {
    if (this.#timer) clearTimeout(this.#timer);
    this.#timer = null;
  }
}
