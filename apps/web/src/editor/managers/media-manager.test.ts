import { describe, expect, it, vi } from 'vitest';
import { waitFor } from '../../../../../tests/patience.ts';
import { asset, clip, editorWith } from '../../../testing/editor.ts';
import { buildElementFromMedia } from '../../model/elements/builders.ts';
import { BatchCommand } from '../command.ts';
import { InsertElementCommand } from '../commands/insert-element.ts';
import { AddMediaAssetCommand } from '../commands/media-assets.ts';

const at60 = { fps: { numerator: 60, denominator: 1 } };
const full = new Error('Not enough browser storage: quota');

describe('adding media', () => {
  it('lists an asset at once, stores it, and raises the frame rate for a faster film', async () => {
    const { editor, stored } = await editorWith();
    const projectId = editor.project.getActive().metadata.id;
    const adding = editor.media.addMediaAsset({ projectId, asset: asset({ fps: 60 }) });
    expect(editor.media.getAssets()).toHaveLength(1);
    const added = await adding;
    expect([...(stored.media.get(projectId)?.keys() ?? [])]).toEqual([added?.id]);
    expect(editor.project.getActive().settings).toMatchObject(at60);
  });

  it('reads the stored copy from then on, also after undo and redo', async () => {
    const { editor, stored } = await editorWith();
    const { media, command, project } = editor;
    const copy = new File(['copy'], 'id');
    vi.spyOn(stored.storage, 'loadMediaAsset').mockImplementation(async ({ projectId, id }) => {
      const found = stored.media.get(projectId)?.get(id);
      return found ? { ...found, file: copy, url: 'blob:copy' } : null;
    });
    const listed = () =>
      media.getAssets().map(({ name, file, url }) => ({ name, isCopy: file === copy, url }));
    const projectId = project.getActive().metadata.id;
    command.execute({ command: new AddMediaAssetCommand({ projectId, asset: asset({ name: 'film' }) }) });
    const expected = [{ name: 'film', isCopy: true, url: 'blob:copy' }];
    await waitFor(() => expect(listed()).toEqual(expected));
    command.undo();
    expect(listed()).toEqual([]);
    command.redo();
    await waitFor(() => expect(listed()).toEqual(expected));
  });

  it.each([
    ['for lack of space', full, 1],
    ['for another reason', new Error('broken'), 0],
  ])('takes back what could not be stored %s', async (_name, error, toasts) => {
    const { editor, stored, notices } = await editorWith();
    const { media, project, command, scenes } = editor;
    const projectId = project.getActive().metadata.id;
    vi.spyOn(stored.storage, 'saveMediaAsset').mockRejectedValue(error);
    const add = new AddMediaAssetCommand({ projectId, asset: asset({ fps: 60, url: 'blob:lost' }) });
    const element = buildElementFromMedia({
      mediaId: add.getAssetId(),
      mediaType: 'video',
      name: 'film',
      duration: 4000,
      startTime: 0,
    });
    if (!element) throw new Error();
    const insert = new InsertElementCommand({ element, placement: { mode: 'auto' } });
    command.execute({ command: new BatchCommand([add, insert]) });
    expect(project.getActive().settings).toMatchObject(at60);
    expect(scenes.getActiveScene().tracks.main.elements).toHaveLength(1);
    await waitFor(() => expect(media.getAssets()).toEqual([]));
    expect(scenes.getActiveScene().tracks.main.elements).toEqual([]);
    expect(notices).toHaveLength(toasts);
    expect(project.getActive().settings.fps.numerator).toBe(30);

    vi.spyOn(stored.storage, 'recallMediaAsset').mockRejectedValue(error);
    while (command.canUndo()) command.undo();
    command.redo();
    await waitFor(() => expect(media.getAssets()).toEqual([]));
    expect(scenes.getActiveScene().tracks.main.elements).toEqual([]);
    expect(notices).toHaveLength(2 * toasts);

    const revoke = vi.spyOn(URL, 'revokeObjectURL').mockClear();
    project.closeProject();
    expect(revoke).toHaveBeenCalledWith('blob:lost');
  });
});

it('removes media with their clips, and undo brings all back as it was', async () => {
  const { editor, stored } = await editorWith(
    clip('a', { from: 0, to: 2 }),
    clip('b', { from: 2, to: 4 }, { mediaId: 'x' }),
  );
  const { media, project, scenes, command } = editor;
  const projectId = project.getActive().metadata.id;
  const assets = ['film', 'other', 'x'].map((id) => asset({ id }));
  media.setAssets({ assets });
  const { tracks } = scenes.getActiveScene();
  media.removeMediaAssets({ projectId, ids: ['film', 'x', 'film'] });
  expect(media.getAssets().map(({ id }) => id)).toEqual(['other']);
  expect(scenes.getActiveScene().tracks.main.elements).toEqual([]);
  // What is imported meanwhile stays.
  media.setAssets({ assets: [...media.getAssets(), asset({ id: 'new' })] });
  command.undo();
  expect(media.getAssets().map(({ id }) => id)).toEqual(['film', 'other', 'x', 'new']);
  expect(scenes.getActiveScene().tracks).toBe(tracks);
  expect(command.canUndo()).toBe(false);
  await waitFor(() => expect([...(stored.media.get(projectId)?.keys() ?? [])]).toEqual(['x', 'film']));
});
