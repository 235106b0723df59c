import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { clip, sceneTracks } from '../../testing/scenes.ts';
import { buildNewProject } from '../model/project/project.ts';
import type { MediaAsset } from '../model/project/types.ts';
import { onDataLoss } from './data-loss.ts';
import { OPFSAdapter } from './opfs.ts';
import { storageService } from './storage-service.ts';

/** Each test has a project of its own: test files share the browser's storage. */
const newProjectId = () => crypto.randomUUID();

const asset = (id: string, parts: BlobPart[], more: Partial<MediaAsset> = {}): MediaAsset => ({
  id,
  name: `${id}.mp4`,
  type: 'video',
  file: new File(parts, `${id}.mp4`, { type: 'video/mp4', lastModified: 5 }),
  url: '',
  ...more,
});

const filesOf = (projectId: string) =>
  storageService.getProjectMediaAdapters({ projectId }).mediaAssetsAdapter.list();

afterEach(() => vi.restoreAllMocks());

test('an asset comes back with its bytes and all that is known of it', async () => {
  const projectId = newProjectId();
  const details = { duration: 2.5, width: 640, height: 360, fps: 25, hasAudio: false, ephemeral: true };
  await storageService.saveMediaAsset({ projectId, mediaAsset: asset('a', ['film'], details) });
  const [loaded] = await storageService.loadAllMediaAssets({ projectId });
  expect(loaded).toMatchObject({ id: 'a', name: 'a.mp4', type: 'video', ...details });
  expect(await (await fetch(loaded?.url ?? '')).text()).toBe('film');
  await storageService.deleteMediaAsset({ projectId, id: 'a' });
  expect(await storageService.loadMediaAsset({ projectId, id: 'a' })).toBeNull();
});

test('the media of a deleted project leave the disk', async () => {
  const projectId = newProjectId();
  await storageService.saveMediaAsset({ projectId, mediaAsset: asset('a', ['film']) });
  await storageService.deleteProjectMedia({ projectId });
  expect(await filesOf(projectId)).toEqual([]);
});

test('a stored SVG is still a picture', async () => {
  const projectId = newProjectId();
  const svg = '<?xml version="1.0"?><svg xmlns="http://www.w3.org/2000/svg" width="7" height="5"/>';
  await storageService.saveMediaAsset({ projectId, mediaAsset: asset('a', [svg], { type: 'image' }) });
  const picture = new Image();
  picture.src = (await storageService.loadMediaAsset({ projectId, id: 'a' }))?.url ?? '';
  await picture.decode();
  expect([picture.naturalWidth, picture.naturalHeight]).toEqual([7, 5]);
});

test('when the description cannot be written, the file goes too, unless it was there before', async () => {
  const projectId = newProjectId();
  await storageService.saveMediaAsset({ projectId, mediaAsset: asset('old', ['old']) });
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('Internal error', 'UnknownError');
  });
  for (const id of ['old', 'new']) {
    const saving = storageService.saveMediaAsset({ projectId, mediaAsset: asset(id, ['x']) });
    await expect(saving).rejects.toThrow('Internal error');
  }
  expect(await filesOf(projectId)).toEqual(['old']);
});

test('a copy that is broken off, though its file can be read, has run out of room', async () => {
  const brokenOff = new DOMException('The requested file could not be read', 'NotReadableError');
  vi.spyOn(FileSystemWritableFileStream.prototype, 'write').mockRejectedValue(brokenOff);
  const save = () =>
    storageService.saveMediaAsset({ projectId: newProjectId(), mediaAsset: asset('a', ['film']) });
  await expect(save()).rejects.toThrow('Not enough browser storage');
  vi.spyOn(Blob.prototype, 'arrayBuffer').mockRejectedValue(brokenOff);
  await expect(save()).rejects.toBe(brokenOff);
});

test('a failed write keeps the old content', async () => {
  const files = new OPFSAdapter(newProjectId());
  expect(await files.get('a')).toBeNull();
  await files.remove('a');
  await files.set({ key: 'a', value: new Blob(['first']) });
  await files.set({ key: 'a', value: new Blob(['second']) });
  vi.spyOn(FileSystemWritableFileStream.prototype, 'close').mockRejectedValue(new Error('The disk is gone'));
  await expect(files.set({ key: 'a', value: new Blob(['third']) })).rejects.toThrow('The disk is gone');
  expect(await files.list()).toEqual(['a']);
  expect(await (await files.get('a'))?.text()).toBe('second');
  await files.clear();
  expect(await files.list()).toEqual([]);
});

test('a removed asset can come back until the project is opened or closed again', async () => {
  const projectId = newProjectId();
  const mediaAsset = asset('a', ['film']);
  const isThere = async () => (await storageService.loadMediaAsset({ projectId, id: 'a' })) !== null;
  await storageService.saveMediaAsset({ projectId, mediaAsset });
  await storageService.forgetMediaAsset({ projectId, id: 'a' });
  expect(await isThere()).toBe(false);
  await storageService.recallMediaAsset({ projectId, mediaAsset });
  expect(await isThere()).toBe(true);
  await storageService.deleteForgottenMedia({ projectId });
  expect(await isThere()).toBe(true);

  await storageService.forgetMediaAsset({ projectId, id: 'a' });
  expect(await filesOf(projectId)).toEqual(['a']);
  await storageService.deleteForgottenMedia({ projectId });
  expect(await filesOf(projectId)).toEqual([]);
});

test('a damaged description is left out, and its file stays, as does one that a clip names', async () => {
  const project = buildNewProject({ name: '', version: 31 });
  const projectId = project.metadata.id;
  const tracks = sceneTracks([clip('video', [0, 1], {}, { mediaId: 'named' })]);
  const scenes = project.scenes.map((scene) => ({ ...scene, tracks }));
  await storageService.saveProject({ project: { ...project, scenes } });
  onTestFinished(() => storageService.deleteProject({ id: projectId }));
  for (const id of ['damaged', 'named', 'odd', 'unused']) {
    await storageService.saveMediaAsset({ projectId, mediaAsset: asset(id, [id]) });
  }
  const { mediaMetadataAdapter } = storageService.getProjectMediaAdapters({ projectId });
  await mediaMetadataAdapter.set({ key: 'damaged', value: { type: 'video' } as never });
  await mediaMetadataAdapter.set({
    key: 'odd',
    value: { name: 'odd', type: 'video', duration: 'long' } as never,
  });
  for (const id of ['named', 'unused']) await mediaMetadataAdapter.remove(id);
  await storageService.deleteForgottenMedia({ projectId });
  expect((await filesOf(projectId)).sort()).toEqual(['damaged', 'named', 'odd']);
  const assets = await storageService.loadAllMediaAssets({ projectId });
  expect(assets.map(({ id, duration }) => [id, duration])).toEqual([['odd', undefined]]);
});

test('descriptions that the browser has lost are told of, and their files stay', async () => {
  const projectId = newProjectId();
  const { mediaAssetsAdapter } = storageService.getProjectMediaAdapters({ projectId });
  await mediaAssetsAdapter.set({ key: 'a', value: new Blob(['film']) });
  const told = vi.fn();
  onDataLoss(told);
  vi.spyOn(IDBVersionChangeEvent.prototype, 'dataLoss' as never, 'get').mockReturnValue('total' as never);
  for (const _opening of [1, 2]) await storageService.deleteForgottenMedia({ projectId });
  expect([await filesOf(projectId), told.mock.calls.length]).toEqual([['a'], 1]);
});

test('work on one asset keeps its order, and clearing up waits for all of it', async () => {
  const projectId = newProjectId();
  const mediaAsset = asset('a', [new Uint8Array(2_000_000)]);
  const work = [
    storageService.saveMediaAsset({ projectId, mediaAsset }),
    storageService.forgetMediaAsset({ projectId, id: 'a' }),
    storageService.recallMediaAsset({ projectId, mediaAsset }),
    storageService.saveMediaAsset({ projectId, mediaAsset: asset('b', ['b']) }),
    storageService.deleteForgottenMedia({ projectId }),
  ];
  await Promise.all(work);
  expect((await filesOf(projectId)).sort()).toEqual(['a', 'b']);
  expect((await storageService.loadAllMediaAssets({ projectId })).map(({ id }) => id)).toEqual(['a', 'b']);
});
