import { expect, it, vi } from 'vitest';
import { editorWith, makeTestEditor, seconds } from '../../../testing/editor.ts';
import { clip } from '../../../testing/scenes.ts';
import type { VideoElement } from '../../model/elements/types.ts';
import { buildScene } from '../../render/scene/build-scene.ts';

const title = clip('text', [0, 4], { content: '' }) as unknown as VideoElement;

/** A red canvas, as the preview would hand it over. */
async function drawn(name = 'a/b:c') {
  const { editor } = await editorWith(title);
  await editor.project.renameProject({ id: editor.project.getActive().metadata.id, name });
  const { tracks } = editor.scenes.getActiveScene();
  const { canvasSize } = editor.project.getActive().settings;
  const background = { type: 'color', color: '#ff0000' } as const;
  const renderTree = buildScene({ tracks, canvasSize, background, mediaAssets: [], duration: seconds(4) });
  editor.renderer.setRenderTree({ renderTree });
  return { editor, canvasSize };
}

const sizeOf = async (picture: Blob) => {
  const { width, height } = await createImageBitmap(picture);
  return { width, height };
};

it('takes a picture at the playhead, named after project and moment', async () => {
  const { editor, canvasSize } = await drawn();
  editor.playback.seek({ time: seconds(2.5) });
  const snapshot = await editor.renderer.createSnapshot();
  if (!snapshot.success) throw new Error(snapshot.error);
  expect(snapshot.filename).toBe('a-b-c-00-00-02-15.png');
  expect(await sizeOf(snapshot.blob)).toEqual(canvasSize);
  const context = new OffscreenCanvas(1, 1).getContext('2d');
  context?.drawImage(await createImageBitmap(snapshot.blob), 0, 0);
  expect([...(context?.getImageData(0, 0, 1, 1).data ?? [])]).toEqual([255, 0, 0, 255]);
});

it.each([
  [960, 960, 540],
  [undefined, 1920, 1080],
  [4000, 1920, 1080],
])('scales a frame down to %s pixels, never up', async (maxWidth, width, height) => {
  const { editor } = await drawn(' ');
  const frame = await editor.renderer.renderFrameDataUrl({ time: seconds(100), maxWidth });
  if (!frame.success) throw new Error(frame.error);
  expect(await sizeOf(await (await fetch(frame.dataUrl)).blob())).toEqual({ width, height });
});

it('says why there is nothing to show', async () => {
  const { editor } = makeTestEditor();
  const options = { format: 'mp4', quality: 'low' } as const;
  const failure = (error: string) => ({ success: false, error });
  expect(await editor.renderer.createSnapshot()).toEqual(failure('No active project'));
  expect(await editor.renderer.exportProject({ options })).toEqual(failure('No active scene.'));
  await editor.project.createNewProject({ name: 'Empty' });
  expect(await editor.renderer.renderFrameDataUrl({ time: 0 })).toEqual(
    failure('No project or scene to capture'),
  );
  expect(await editor.renderer.exportProject({ options })).toEqual(failure('Project is empty'));
});

it('tells of a change of the degraded flag once', () => {
  const { renderer } = makeTestEditor().editor;
  const listener = vi.fn();
  renderer.subscribe(listener);
  renderer.setDegraded(true);
  renderer.setDegraded(true);
  expect(listener).toHaveBeenCalledOnce();
  expect(renderer.isDegraded).toBe(true);
});
