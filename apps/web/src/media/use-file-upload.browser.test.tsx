/*
 * Mounts a small panel around the upload hook and drives it with made-up drag events and with
 * picks through its input. `showPanel` gives a test its own panel and list of choices, where one
 * entry holds the names of one selection. Choices are reported while the event is handled and can
 * be read at once, but the highlight shows only after React has rendered, so it is polled.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { show } from '../../testing/view.tsx';
import { EditorCore } from '../editor/core.ts';
import { MediaDragOverlay } from './media-drag-overlay.tsx';
import { useFileUpload } from './use-file-upload.ts';

const files = ['a.png', 'b.png', 'c.png'].map((name) => new File(['x'], name, { type: 'image/png' }));

function Panel({ multiple, onFiles }: { multiple: boolean; onFiles: (names: string[]) => void }) {
  const { isDragOver, openFilePicker, fileInputProps, dragProps } = useFileUpload({
    multiple,
    onFilesSelected: (chosen) => onFiles(chosen.map(({ name }) => name)),
  });
  return (
    <section {...dragProps} data-lit={isDragOver}>
      <input {...fileInputProps} />
      <MediaDragOverlay isVisible onClick={openFilePicker} />
    </section>
  );
}

function showPanel(multiple: boolean) {
  const chosen: string[][] = [];
  show(<Panel multiple={multiple} onFiles={(names) => chosen.push(names)} />);
  const find = (selector: string) => document.querySelector(selector) as HTMLElement;
  // One transfer serves all events of a panel. Its files put "Files" among its types, without
  // which the hook ignores the drag.
  const dataTransfer = new DataTransfer();
  for (const file of files) dataTransfer.items.add(file);
  // For a dragleave, `relatedTarget` is the element that the pointer enters next; null means that
  // it went to none.
  const drag = (type: string, selector = 'section', relatedTarget: Element | null = null) =>
    find(selector).dispatchEvent(
      new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer, relatedTarget }),
    );
  return { chosen, find, drag, isLit: () => find('section').dataset.lit === 'true' };
}

test('a file drag lights the panel until it has really left, and its drop chooses the files', async () => {
  const { chosen, find, drag, isLit } = showPanel(true);
  drag('dragenter');
  drag('dragenter', 'section button');
  // The pointer only moves onto the panel's own button, so the light must stay on.
  drag('dragleave', 'section', find('section button'));
  await expect.poll(isLit).toBe(true);
  drag('dragleave', 'section button');
  await expect.poll(isLit).toBe(false);
  drag('dragenter');
  await expect.poll(isLit).toBe(true);
  drag('drop');
  await expect.poll(isLit).toBe(false);
  expect(chosen).toEqual([['a.png', 'b.png', 'c.png']]);
});

test('a panel for one file takes the first', () => {
  const { chosen, drag } = showPanel(false);
  drag('drop');
  expect(chosen).toEqual([['a.png']]);
});

test("the editor's own cards are no files", async () => {
  const { chosen, drag, isLit } = showPanel(true);
  const { dragSource } = EditorCore.getInstance().timeline;
  const dragData = { type: 'text', id: 't', name: 'Text', content: '' } as const;
  // The events below still carry files, so only the active drag source can make the hook turn them
  // down.
  dragSource.begin({ dataTransfer: new DataTransfer(), dragData });
  drag('dragenter');
  // There is no change to poll for. Without this wait the check could pass merely because React
  // had not rendered yet.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(isLit()).toBe(false);
  drag('drop');
  dragSource.end();
  expect(chosen).toEqual([]);
});

test('the same file can be picked twice in a row', async () => {
  const { chosen, find } = showPanel(true);
  // A single file is given both times, so the second pick differs in nothing from the first and
  // must still be reported.
  const pick = () => userEvent.upload(find('input'), files.slice(0, 1));
  await pick();
  await pick();
  expect(chosen).toEqual([['a.png'], ['a.png']]);
});
