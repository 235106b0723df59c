import { useState, useSyncExternalStore } from 'react';
import { EditorCore } from './core.ts';

type Selector<Value> = (editor: EditorCore) => Value;

const subscribeToNothing = () => () => {};

/** The same value, or lists of the same values. Records count by identity. */
function isSame(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  const areLists = Array.isArray(a) && Array.isArray(b) && a.length === b.length;
  return areLists && a.every((item, index) => Object.is(item, b[index]));
}

/** What one component reads of the editor. */
class Binding<Value> {
  readonly editor = EditorCore.getInstance();
  #last?: { readonly selector: Selector<Value>; readonly version: number; readonly value: Value };

  /** Runs the selector once for each change: one that builds a new record must not look like a further change. */
  read(selector: Selector<Value>): Value {
    const { version } = this.editor.changes;
    const last = this.#last;
    if (last?.selector === selector && last.version === version) return last.value;
    const selected = selector(this.editor);
    const value = last && isSame(last.value, selected) ? last.value : selected;
    this.#last = { selector, version, value };
    return value;
  }
}

/**
 * The way in which components read the editor. With a selector the component is drawn anew when the selected value
 * has changed; without one it gets the editor itself, to act on it, and is never drawn anew.
 */
export function useEditor(): EditorCore;
export function useEditor<Value>(selector: Selector<Value>): Value;
export function useEditor<Value>(selector?: Selector<Value>): EditorCore | Value {
  const [binding] = useState(() => new Binding<EditorCore | Value>());
  const { editor } = binding;
  return useSyncExternalStore(
    selector ? editor.changes.subscribe : subscribeToNothing,
    selector ? () => binding.read(selector) : () => editor,
  );
}
