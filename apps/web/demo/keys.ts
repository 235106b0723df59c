/*
 * Binds four actions to the given editor, then starts the key listener that a page showing one
 * panel needs.
 */
import { bindAction } from '../src/actions/bus.ts';
import { listenForShortcuts } from '../src/actions/key-listener.ts';
import type { EditorCore } from '../src/editor/core.ts';
import { cancelInteraction } from '../src/lib/cancel-registry.ts';

/** The keys that one panel by itself needs. */
export function bindKeys(editor: EditorCore): void {
  bindAction('undo', () => editor.command.undo());
  bindAction('redo', () => editor.command.redo());
  bindAction('toggle-play', () => editor.playback.toggle());
  bindAction('cancel-interaction', () => {
    // The selection is cleared only when there was nothing to cancel, so one press never does
    // both.
    if (!cancelInteraction()) editor.selection.clearSelection();
  });
  listenForShortcuts({ canPaste: () => false });
}
