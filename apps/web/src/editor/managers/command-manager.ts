import { isTyping } from '../../lib/dom.ts';
import type { SelectionSnapshot } from '../../model/timeline/types.ts';
import type { Command, CommandResult } from '../command.ts';
import type { Editor } from '../editor.ts';
import { together } from '../observable.ts';
import { closeGaps } from '../ripple.ts';
import { redoScenes, type ScenesState, type ScenesStep, undoScenes } from '../scene-history.ts';

export type CommandReactor = () => void;

interface HistoryEntry extends CommandResult {
  readonly command: Command;
  readonly scenes: ScenesStep;
  /** Comes back on undo, if the command selected something itself. */
  readonly previousSelection: SelectionSnapshot;
}

/** Runs every edit and can take it back, step by step. */
export class CommandManager {
  /** After each command, later clips close the gaps it left. */
  isRippleEnabled = false;

  readonly #editor: Editor;
  readonly #reactors: CommandReactor[] = [];
  #history: HistoryEntry[] = [];
  #redoStack: HistoryEntry[] = [];

  constructor(editor: Editor) {
    this.#editor = editor;
  }

  /** Gives the command back, so that the caller can read what it made. */
  execute<Made extends Command>({ command }: { command: Made }): Made {
    return this.#run(command, () => {
      const { scenes, selection, timeline } = this.#editor;
      const before = scenes.getActiveSceneOrNull();
      const result = command.execute(this.#editor);
      const after = scenes.getActiveSceneOrNull();
      if (before && after?.id === before.id) {
        const edit = { before: before.tracks, after: after.tracks };
        const tracks = command.settle(this.isRippleEnabled ? { ...edit, after: closeGaps(edit) } : edit);
        if (tracks !== after.tracks) timeline.updateTracks(tracks);
      }
      if (result.selection && !this.#isSelectionInUse()) {
        selection.applySelectionPatch({ patch: result.selection });
      }
      for (const react of this.#reactors) react();
      return result;
    });
  }

  /** Ends a gesture with exactly what it showed: nothing moves up, is selected or tidied away. */
  push({ command }: { command: Command }): void {
    this.#run(command, () => {
      command.execute(this.#editor);
      return {};
    });
  }

  /** Runs after each command; what it changes belongs to the same step. */
  registerReactor(reactor: CommandReactor): void {
    this.#reactors.push(reactor);
  }

  undo(): void {
    const entry = this.#history.pop();
    if (!entry) return;
    together(() => {
      entry.command.undo(this.#editor);
      this.#move(undoScenes, entry.scenes);
      if (entry.selection) this.#editor.selection.restoreSnapshot({ snapshot: entry.previousSelection });
      this.#redoStack.push(entry);
    });
  }

  redo(): void {
    const entry = this.#redoStack.pop();
    if (!entry) return;
    together(() => {
      const previousSelection = this.#editor.selection.getSnapshot();
      entry.command.redo(this.#editor);
      this.#move(redoScenes, entry.scenes);
      if (entry.selection) this.#editor.selection.applySelectionPatch({ patch: entry.selection });
      this.#history.push({ ...entry, previousSelection });
    });
  }

  canUndo(): boolean {
    return this.#history.length > 0;
  }

  canRedo(): boolean {
    return this.#redoStack.length > 0;
  }

  clear(): void {
    this.#history = [];
    this.#redoStack = [];
  }

  #run<Made extends Command>(command: Made, change: () => CommandResult): Made {
    return together(() => {
      const previousSelection = this.#editor.selection.getSnapshot();
      const before = this.#scenes();
      this.#editor.timeline.interruptPreview();
      const { selection } = change();
      const scenes = { before, after: this.#scenes() };
      this.#history.push({ command, scenes, previousSelection, selection });
      this.#redoStack = [];
      return command;
    });
  }

  /** Another selection would take the field, and the next keys, from someone who types. */
  #isSelectionInUse(): boolean {
    const { selection, timeline } = this.#editor;
    const elements = selection.getSelectedElements();
    return isTyping() && timeline.getElementsWithTracks({ elements }).length === elements.length;
  }

  #scenes(): ScenesState {
    const { scenes } = this.#editor;
    return { scenes: scenes.getScenes(), activeSceneId: scenes.getActiveSceneOrNull()?.id ?? null };
  }

  #move(to: (now: ScenesState, step: ScenesStep) => ScenesState, step: ScenesStep): void {
    this.#editor.timeline.discardPreview();
    const now = this.#scenes();
    const next = to(now, step);
    if (next !== now) this.#editor.scenes.setScenes(next);
  }
}
