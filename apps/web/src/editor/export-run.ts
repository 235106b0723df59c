import type { ExportResult } from '../export/types.ts';

export interface ExportState {
  readonly isExporting: boolean;
  /** 0 to 1. */
  readonly progress: number;
  readonly result: ExportResult | null;
}

const NO_EXPORT: ExportState = { isExporting: false, progress: 0, result: null };

interface Controls {
  readonly onProgress: (state: { progress: number }) => void;
  /** Asked again and again whether the user wants to stop. */
  readonly onCancel: () => boolean;
}

/** The export in progress or last finished; a new one ends the old one. */
export class ExportRun {
  readonly #onChange: () => void;
  #state = NO_EXPORT;
  /** The run under way: one that is over or replaced must not be heard any more. */
  #current: { isCancelled: boolean } | null = null;

  constructor(onChange: () => void) {
    this.#onChange = onChange;
  }

  get state(): ExportState {
    return this.#state;
  }

  async start(work: (controls: Controls) => Promise<ExportResult>): Promise<ExportResult> {
    const run = { isCancelled: false };
    this.cancel();
    this.#current = run;
    this.#show({ isExporting: true, progress: 0, result: null });
    const result = await work({
      onProgress: ({ progress }) => {
        if (this.#current === run) this.#show({ isExporting: true, progress, result: null });
      },
      onCancel: () => run.isCancelled,
    });
    if (this.#current === run) {
      this.#current = null; // encoders may report progress even after they have failed
      this.#show({ ...this.#state, isExporting: false, result });
    }
    return result;
  }

  cancel(): void {
    if (this.#current) this.#current.isCancelled = true;
  }

  clear(): void {
    this.#current = null;
    this.#show(NO_EXPORT);
  }

  #show(state: ExportState): void {
    this.#state = state;
    this.#onChange();
  }
}
