import { useCallback, useRef, useSyncExternalStore } from 'react';
import { isEqual } from '../lib/is-equal.ts';
import type { MediaTime } from '../model/time/types.ts';
import type { EditorCore } from './core.ts';
import { useEditor } from './use-editor.ts';

/**
 * Reads the editor as `useEditor` does, and also with every frame that plays. The component is drawn anew only when
 * the value says something else; keep it small.
 */
export function useAtPlayhead<Value>(read: (time: MediaTime, editor: EditorCore) => Value): Value {
  const editor = useEditor();
  const last = useRef<Value | undefined>(undefined);
  const subscribe = useCallback(
    (listener: () => void) => {
      const stops = [editor.changes.subscribe(listener), editor.playback.onUpdate(listener)];
      return () => {
        for (const stop of stops) stop();
      };
    },
    [editor],
  );
  return useSyncExternalStore(subscribe, () => {
    const value = read(editor.playback.getCurrentTime(), editor);
    if (!isEqual(last.current, value)) last.current = value;
    return last.current as Value;
  });
}

const itself = (time: MediaTime) => time;

/** The playhead's time, with every frame that plays and every jump. */
export const usePlayheadTime = (): MediaTime => useAtPlayhead(itself);
