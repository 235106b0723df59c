import type { MediaTime } from '../../model/time/types.ts';
import { buildPasteClipboardCommand, copyClipboardEntry } from '../clipboard/handlers.ts';
import type { ClipboardEntry, CopyContext } from '../clipboard/types.ts';
import type { Editor } from '../editor.ts';
import { Observable } from '../observable.ts';

/** The editor's own clipboard. What was copied last stays, also for another scene or project. */
export class ClipboardManager extends Observable {
  readonly #editor: Editor;
  #entry: ClipboardEntry | null = null;

  constructor(editor: Editor) {
    super();
    this.#editor = editor;
  }

  hasEntry(): boolean {
    return this.#entry !== null;
  }

  /** Says whether there was something to copy; if not, the old entry stays. */
  copy(): boolean {
    const entry = copyClipboardEntry({ context: this.#context() });
    if (!entry) return false;
    this.#entry = entry;
    this.notify();
    return true;
  }

  /** Pastes at the time, else at the playhead; says whether there was something to paste. */
  paste({ time = this.#editor.playback.getCurrentTime() }: { time?: MediaTime } = {}): boolean {
    const context = { ...this.#context(), time };
    const command = this.#entry && buildPasteClipboardCommand({ entry: this.#entry, context });
    if (!command) return false;
    this.#editor.command.execute({ command });
    return true;
  }

  #context(): CopyContext {
    const { selection } = this.#editor;
    return {
      editor: this.#editor,
      selectedElements: selection.getSelectedElements(),
      selectedKeyframes: selection.getSelectedKeyframes(),
    };
  }
}
