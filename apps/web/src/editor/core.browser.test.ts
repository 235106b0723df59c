import { expect, test } from 'vitest';
import { imageFile } from '../../testing/scenes.ts';
import { isPageHeld } from '../lib/hold-page.ts';
import { buildElementFromMedia } from '../model/elements/builders.ts';
import { EditorCore } from './core.ts';

test('a project with media survives, also a removal that was taken back', async () => {
  const first = new EditorCore();
  const id = await first.project.createNewProject({ name: '여행' });
  const file = await imageFile(64, 36, (context) => {
    context.fillStyle = 'red';
    context.fillRect(0, 0, 64, 36);
  });
  const adding = first.media.addMediaAsset({
    projectId: id,
    asset: { name: 'red.png', type: 'image', file, url: URL.createObjectURL(file), width: 64, height: 36 },
  });
  expect(isPageHeld()).toBe(true);
  const asset = await adding;
  const element = buildElementFromMedia({
    mediaId: asset?.id ?? '',
    mediaType: 'image',
    name: 'red',
    duration: 600000,
    startTime: 0,
  });
  if (!asset || !element) throw new Error('The picture was not stored');
  first.timeline.insertElement({ element, placement: { mode: 'auto' } });
  first.media.removeMediaAsset({ projectId: id, id: asset.id });
  expect(first.timeline.getTotalDuration()).toBe(0);
  await expect.poll(isPageHeld).toBe(false);
  first.command.undo();
  expect(isPageHeld()).toBe(true);
  expect(await first.project.prepareExit()).toBe(true);
  first.project.closeProject();

  const second = new EditorCore();
  await second.project.loadAllProjects();
  const listed = second.project.getSavedProjects().find((one) => one.id === id);
  expect(listed).toMatchObject({ name: '여행', duration: 600000 });
  expect(listed?.thumbnail).toMatch(/^data:image\/jpeg/);
  await second.project.loadProject({ id });
  expect(second.scenes.getActiveScene().tracks.main.elements).toMatchObject([{ mediaId: asset.id }]);
  const [restored] = second.media.getAssets();
  expect(restored).toMatchObject({ id: asset.id, name: 'red.png' });
  expect((await createImageBitmap(restored?.file as File)).width).toBe(64);
  await second.project.deleteProjects({ ids: [id] });
  expect(second.project.getActiveOrNull()).toBeNull();
});
