import { Toaster, toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Router } from 'wouter';
import { memoryLocation } from 'wouter/memory-location';
import { editorWith } from '../../../testing/editor.ts';
import { pressOnToast } from '../../../testing/toasts.ts';
import { show } from '../../../testing/view.tsx';
import { listenForShortcuts } from '../../actions/key-listener.ts';
import { useKeybindingsStore } from '../../actions/keybindings-store.ts';
import { EditorCore } from '../../editor/core.ts';
import { EditorHeader } from './editor-header.tsx';

let lab: Awaited<ReturnType<typeof editorWith>>;
let history: string[];

beforeEach(async () => {
  lab = await editorWith();
  vi.spyOn(EditorCore, 'getInstance').mockReturnValue(lab.editor);
  const location = memoryLocation({ path: '/editor', record: true });
  ({ history } = location);
  show(
    <Router hook={location.hook}>
      <EditorHeader />
      <Toaster />
    </Router>,
  );
  return listenForShortcuts({ canPaste: () => false });
});
afterEach(() => {
  toast.dismiss();
  useKeybindingsStore.getState().resetToDefaults();
});

const name = page.getByRole('textbox', { name: '프로젝트 이름' });
const getStoredNames = () => [...lab.stored.projects.values()].map(({ metadata }) => metadata.name);
const choose = async (item: string) => {
  await page.getByRole('button', { name: 'TAVO' }).click();
  await page.getByRole('menuitem', { name: item }).click();
};

test('a press on a surface that takes no focus ends the typing and stores the name', async () => {
  await name.click();
  await name.fill('여행');
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  await expect.poll(getStoredNames).toEqual(['여행']);
});

test('the name is typed in place; Escape gives the old one back', async () => {
  await name.click();
  await userEvent.keyboard('{Control>}a{/Control}여행{Escape}');
  await expect.element(name).toHaveValue('Test');
  await name.click();
  await userEvent.keyboard('{Control>}a{/Control}  제주 여행 {Enter}');
  await expect.poll(getStoredNames).toEqual(['제주 여행']);
  await expect.element(name).toHaveValue('제주 여행');
  await name.click();
  await userEvent.keyboard('{Control>}a{/Control} {Tab}');
  await expect.element(name).toHaveValue('제주 여행');
  expect(getStoredNames()).toEqual(['제주 여행']);
});

test('closing stores what was not stored yet, also without a picture of it', async () => {
  await lab.editor.scenes.toggleBookmark({ time: 0 });
  await choose('프로젝트 닫기');
  await expect.poll(() => history.at(-1)).toBe('/projects');
  expect([...lab.stored.projects.values()][0]?.scenes[0]?.bookmarks).toHaveLength(1);
});

test('a project that cannot be stored stays open until the user gives it up', async () => {
  await lab.editor.scenes.toggleBookmark({ time: 0 });
  lab.stored.isFull = true;
  await choose('프로젝트 닫기');
  await expect.element(page.getByRole('button', { name: '저장하지 않고 닫기' })).toBeVisible();
  expect(lab.editor.project.getActiveOrNull()).not.toBeNull();
  await pressOnToast('저장하지 않고 닫기');
  expect(lab.editor.project.getActiveOrNull()).toBeNull();
  expect(history.at(-1)).toBe('/projects');
});

test('a shortcut is recorded, unless another action has it', async () => {
  await choose('단축키');
  const split = (keys: string) => page.getByRole('button', { name: `Split elements at playhead: ${keys}` });
  await split('s').click();
  await userEvent.keyboard('k');
  await expect.element(page.getByText('Key "k" is already bound to "toggle-play"')).toBeVisible();
  await split('s').click();
  await userEvent.keyboard('{Control>}{Shift>}x{/Shift}{/Control}');
  await expect.element(split('Ctrl+Shift+x')).toBeVisible();
  expect(useKeybindingsStore.getState().getKeybindingsForAction('split')).toEqual(['ctrl+shift+x']);
  await userEvent.keyboard('{Escape}');
  expect(useKeybindingsStore.getState()).toMatchObject({ isRecording: false, overlayDepth: 0 });
});
