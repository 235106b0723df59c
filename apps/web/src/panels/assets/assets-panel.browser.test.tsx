import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { asset } from '../../../testing/editor.ts';
import { clip, sceneTracks } from '../../../testing/scenes.ts';
import { show } from '../../../testing/view.tsx';
import { bindAction, invokeAction, unbindAction } from '../../actions/bus.ts';
import { listenForShortcuts } from '../../actions/key-listener.ts';
import { EditorCore } from '../../editor/core.ts';
import { cancelInteraction, registerCanceller } from '../../lib/cancel-registry.ts';
import type { MediaAsset } from '../../model/project/types.ts';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import { TooltipProvider } from '../../ui/tooltip.tsx';
import { AssetsPanel } from './assets-panel.tsx';
import { useAssetsPanelStore } from './assets-panel-store.ts';

const ASSETS = [
  asset({ id: 'film', name: 'a film.mp4', type: 'video', duration: 10 }),
  asset({ id: 'picture', name: 'b picture.png', type: 'image', url: 'data:,' }),
  asset({ id: 'sound', name: 'c sound.mp3', type: 'audio', duration: 4 }),
];

async function openPanel(assets: readonly MediaAsset[] = ASSETS) {
  await page.viewport(1280, 900);
  EditorCore.reset();
  const editor = EditorCore.getInstance();
  await editor.project.createNewProject({ name: 'Test' });
  editor.media.setAssets({ assets });
  editor.timeline.updateTracks(sceneTracks([clip('image', [0, 2], {}, { mediaId: 'picture' })]));
  editor.playback.seek({ time: 2 * TICKS_PER_SECOND });
  show(
    <TooltipProvider>
      <div className="h-200 w-90">
        <AssetsPanel />
      </div>
    </TooltipProvider>,
  );
  const startsOf = () => {
    const { main, overlay, audio } = editor.scenes.getActiveScene().tracks;
    const elements = [main, ...overlay, ...audio].flatMap((track) => [...track.elements]);
    return elements.slice(1).map(({ name, startTime }) => `${name} ${startTime / TICKS_PER_SECOND}`);
  };
  return {
    editor,
    startsOf,
    names: () => editor.media.getAssets().map(({ id }) => id),
    item: (name: string) => page.getByRole('option', { name }),
  };
}

beforeEach(() => {
  useAssetsPanelStore.setState(useAssetsPanelStore.getInitialState());
});

test('selected assets are placed one after the other at the playhead', async () => {
  const { startsOf, item } = await openPanel();
  await item('sound').click();
  await userEvent.click(item('film'), { modifiers: ['Control'] });
  await userEvent.click(item('picture'), { modifiers: ['Control'] });
  await item('film').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '3개 타임라인에 이어서 추가' }).click();
  expect(startsOf()).toEqual(['a film.mp4 2', 'b picture.png 12', 'c sound.mp3 17']);
});

test('Escape takes the selected assets out of the project, after any gesture', async () => {
  const { editor, names, item } = await openPanel();
  const remove = (args?: { projectId: string; assetIds: readonly string[] }) => {
    if (args) editor.media.removeMediaAssets({ projectId: args.projectId, ids: args.assetIds });
  };
  bindAction('remove-media-assets', remove);
  bindAction('cancel-interaction', cancelInteraction);
  const stop = listenForShortcuts({ canPaste: () => false });
  await item('film').click();
  await userEvent.click(item('sound'), { modifiers: ['Control'] });
  const gesture = vi.fn();
  registerCanceller({ fn: gesture });
  await userEvent.keyboard('{Escape}');
  expect(gesture).toHaveBeenCalledOnce();
  // Neither the key that is still held, nor another one that cancels.
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', code: 'Escape', repeat: true }));
  invokeAction('cancel-interaction');
  expect(names()).toHaveLength(3);
  await userEvent.keyboard('{Escape}');
  expect(names()).toEqual(['picture']);
  editor.command.undo();
  expect(names()).toEqual(['film', 'picture', 'sound']);
  unbindAction('remove-media-assets', remove);
  unbindAction('cancel-interaction', cancelInteraction);
  stop();
});

test('a range reaches only over what is listed; an asset to be found is always listed', async () => {
  const { item } = await openPanel([...ASSETS, asset({ id: 'last', name: 'z film.mp4', type: 'video' })]);
  await page.getByRole('button', { name: '영상 2' }).click();
  await item('a film').click();
  await userEvent.click(item('z film'), { modifiers: ['Shift'] });
  await item('z film').click({ button: 'right' });
  await expect.element(page.getByRole('menuitem', { name: '2개 삭제' })).toBeVisible();
  await userEvent.keyboard('{Escape}');

  await expect.element(item('picture')).not.toBeInTheDocument();
  useAssetsPanelStore.getState().requestRevealMedia('picture');
  await expect.element(item('picture')).toBeVisible();
});

test('a title is added at the playhead, ready to be written', async () => {
  const { editor, startsOf } = await openPanel();
  await page.getByRole('button', { name: '텍스트', exact: true }).click();
  await page.getByRole('button', { name: '기본 텍스트 타임라인에 추가' }).click();
  expect(startsOf()).toEqual(['Text 2']);
  expect(editor.selection.getSelectedElements()).toHaveLength(1);
});

test('the film takes on a typed size when the field is left, as one step', async () => {
  const { editor } = await openPanel();
  const size = () => Object.values(editor.project.getActive().settings.canvasSize);
  await page.getByRole('button', { name: '설정', exact: true }).click();
  await page.getByRole('button', { name: '직접 입력' }).click();
  const width = page.getByRole('textbox', { name: '캔버스 너비' });
  await width.fill('640*2');
  expect(size()).toEqual([1920, 1080]);
  await userEvent.keyboard('{Enter}');
  expect(size()).toEqual([1280, 1080]);
  editor.command.undo();
  expect(size()).toEqual([1920, 1080]);
});
