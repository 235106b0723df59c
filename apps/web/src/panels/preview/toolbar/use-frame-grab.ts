/*
 * Wraps two ways of saving a frame in one lock, so that a second request is dropped while the
 * first runs. The state mirrors the lock for the interface, and toasts tell the result.
 */
import { useRef, useState } from 'react';
import { toast } from 'sonner';
import { useEditor } from '../../../editor/use-editor.ts';
import { saveToTavoLibrary } from '../../../media/tavo-bridge.ts';

const SAVING = 'TAVO 라이브러리에 저장 중…';
const NOT_GRABBED = '컷을 뽑지 못했어요';

/** The file's name without its ending. */
export const cutLibraryName = ({ filename }: { filename: string }): string =>
  filename.replace(/\.[a-z\d]+$/i, '') || '컷';

/** Takes the frame at the playhead out of the film, one at a time, and tells how that went. */
export function useFrameGrab() {
  const { renderer } = useEditor();
  const [state, setState] = useState<'idle' | 'working'>('idle');
  // The lock is a ref because state changes only with the next render; two calls before that
  // render would both still read 'idle'.
  const isWorking = useRef(false);

  // Builds a handler that does nothing while another is at work. Both handlers share the same ref,
  // so a download also blocks a library save.
  const alone = (work: () => Promise<void>) => async () => {
    if (isWorking.current) return;
    isWorking.current = true;
    setState('working');
    try {
      await work();
    } finally {
      // Runs after a failure too; otherwise one rejected grab would leave the menu disabled.
      isWorking.current = false;
      setState('idle');
    }
  };

  const saveToFile = alone(async () => {
    const result = await renderer.saveSnapshot();
    if (result.success) toast.success('컷을 내려받았어요');
    else toast.error(NOT_GRABBED, { description: result.error });
  });

  const saveToTavo = alone(async () => {
    // Later toasts pass this id, so they replace the loading message instead of standing beside
    // it.
    const id = toast.loading(SAVING);
    const snapshot = await renderer.createSnapshotBlob();
    if (!snapshot.success) {
      toast.error(NOT_GRABBED, { id, description: snapshot.error });
      return;
    }
    const { blob, filename } = snapshot;
    try {
      // The ending is dropped for the library: "cut.png" is saved as "cut", and a name that is
      // nothing but an ending, such as ".png", gets the fallback.
      await saveToTavoLibrary({ file: blob, name: cutLibraryName({ filename }) });
      toast.success('라이브러리에 저장했어요 — Studio 에서 확인하세요.', { id });
    } catch (error) {
      toast.error(error instanceof Error ? error.message : '라이브러리에 저장하지 못했어요.', { id });
    }
  });

  return { state, saveToFile, saveToTavo };
}
