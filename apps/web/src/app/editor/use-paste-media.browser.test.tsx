import { beforeEach, expect, test, vi } from 'vitest';
import { clip, editorWith, seconds } from '../../../testing/editor.ts';
import { show } from '../../../testing/view.tsx';
import { useKeybindingsStore } from '../../actions/keybindings-store.ts';
import { EditorCore } from '../../editor/core.ts';
import { usePasteMedia } from './use-paste-media.ts';

let editor: EditorCore;

function Page() {
  usePasteMedia();
  return <input aria-label="이름" />;
}

beforeEach(async () => {
  ({ editor } = await editorWith(clip('A', { from: 0, to: 4 })));
  vi.spyOn(EditorCore, 'getInstance').mockReturnValue(editor);
  show(<Page />);
});

const picture = (name: string) =>
  new File(['<svg xmlns="http://www.w3.org/2000/svg" width="4" height="4"/>'], name, {
    type: 'image/svg+xml',
  });

/** Says whether the page took the paste from the browser. */
function paste(...files: File[]): boolean {
  const clipboardData = new DataTransfer();
  for (const file of files) clipboardData.items.add(file);
  return !window.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
}

const getClips = () => {
  const { main, overlay } = editor.scenes.getActiveScene().tracks;
  return [main, ...overlay].flatMap(({ elements }) => elements.map(({ name }) => name)).toSorted();
};

test('pasted pictures become clips at the playhead, a step each', async () => {
  editor.playback.seek({ time: seconds(1) });
  expect(paste(picture('b.svg'), picture('c.svg'))).toBe(true);
  await expect.poll(getClips).toEqual(['A', 'b.svg', 'c.svg']);
  expect(editor.media.getAssets()).toHaveLength(2);
  editor.command.undo();
  expect([getClips(), editor.media.getAssets().length]).toEqual([['A', 'b.svg'], 1]);
});

test('without a picture, the copied clips are pasted; a field and an open dialog keep the paste', () => {
  const pasted = vi.spyOn(editor.clipboard, 'paste');
  expect(paste(new File(['x'], 'a.pdf', { type: 'application/pdf' }))).toBe(true);
  expect(pasted).toHaveBeenCalledOnce();

  const { openOverlay, closeOverlay } = useKeybindingsStore.getState();
  openOverlay('dialog');
  expect(paste(picture('b.svg'))).toBe(false);
  closeOverlay('dialog');
  document.querySelector('input')?.focus();
  expect(paste(picture('b.svg'))).toBe(false);
  expect(pasted).toHaveBeenCalledOnce();
});
