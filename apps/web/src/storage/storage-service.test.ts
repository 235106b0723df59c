import 'fake-indexeddb/auto';
import { afterEach, expect, test, vi } from 'vitest';
import { buildNewProject } from '../model/project/project.ts';
import type { Project } from '../model/project/types.ts';
import { IndexedDBAdapter } from './indexed-db.ts';
import { CURRENT_PROJECT_VERSION } from './migrations/index.ts';
import { PROJECTS_STORE } from './migrations/run.ts';
import { storageService } from './storage-service.ts';

const projects = new IndexedDBAdapter(PROJECTS_STORE);
const newProject = (name: string) => buildNewProject({ name, version: CURRENT_PROJECT_VERSION });

afterEach(async () => {
  vi.restoreAllMocks();
  await storageService.clearAllData();
});

test('a project comes back as it was saved, without the decoded sound', async () => {
  const project = newProject('여행');
  const [scene] = project.scenes;
  if (!scene) throw new Error('A new project has a scene');
  const clip = {
    type: 'audio',
    id: 'a',
    sourceType: 'upload',
    mediaId: 'm',
    startTime: 0,
    duration: 1,
    params: { volume: -3 },
  };
  const withSound = (extra: object) =>
    ({
      ...project,
      metadata: { ...project.metadata, thumbnail: 'data:image/jpeg;base64,AA==' },
      scenes: [
        {
          ...scene,
          bookmarks: [{ time: 5, note: '여기' }],
          tracks: {
            ...scene.tracks,
            audio: [
              { id: 't', name: 'Sound', type: 'audio', muted: false, elements: [{ ...clip, ...extra }] },
            ],
          },
        },
        { ...scene, id: 'second', isMain: false },
      ],
      timelineViewState: { zoomLevel: 2, scrollLeft: 30, playheadTime: 40 },
    }) as unknown as Project;
  await storageService.saveProject({ project: withSound({ buffer: { length: 1 } }) });
  const loaded = await storageService.loadProject({ id: project.metadata.id });
  expect(loaded?.project).toStrictEqual(withSound({}));
});

test('what is missing or odd in a stored project is made good', async () => {
  const { metadata, ...project } = newProject('낡은 것');
  const { duration: _, ...older } = metadata;
  const [scene] = project.scenes;
  const main = {
    ...scene?.tracks.main,
    elements: [{ id: 'a', type: 'video', startTime: 10, duration: 20, params: {} }],
  };
  await projects.set({
    key: 'p',
    value: {
      ...project,
      metadata: { ...older, id: 'p', createdAt: '2024-05-01T09:30:00.000Z', updatedAt: 'never' },
      scenes: [
        {
          ...scene,
          createdAt: undefined,
          tracks: { ...scene?.tracks, main },
          bookmarks: [3, { time: 7.4, note: '여기', color: 5 }, 'text'],
        },
      ],
    },
  });
  const loaded = await storageService.loadProject({ id: 'p' });
  expect(loaded?.project.metadata.duration).toBe(30);
  expect(loaded?.project.scenes[0]?.bookmarks).toEqual([{ time: 3 }, { time: 7, note: '여기' }]);
  // A date that cannot be written again would make every later save fail.
  if (loaded) await storageService.saveProject(loaded);
});

test('the list shows the newest change first, and only what has metadata', async () => {
  const at = (name: string, updatedAt: string) => {
    const project = newProject(name);
    return { ...project, metadata: { ...project.metadata, updatedAt: new Date(updatedAt) } };
  };
  for (const project of [at('old', '2024-01-01'), at('new', '2026-01-01'), at('middle', '2025-01-01')])
    await storageService.saveProject({ project });
  await projects.set({ key: 'x', value: { version: CURRENT_PROJECT_VERSION, scenes: [] } });
  const damaged = {
    version: CURRENT_PROJECT_VERSION,
    metadata: { name: 'damaged' },
    scenes: [{ tracks: {} }],
  };
  await projects.set({ key: 'y', value: damaged });
  const names = (await storageService.loadAllProjectsMetadata()).map(({ name }) => name);
  expect(names).toEqual(['new', 'middle', 'old', 'damaged']);
  const loaded = (await storageService.loadAllProjects()).map(({ metadata }) => metadata.name);
  expect(loaded).toEqual(['new', 'middle', 'old']);
  expect(await storageService.loadProject({ id: 'x' })).toBeNull();
});

const withClip = (clip: unknown) => {
  const [scene] = newProject('').scenes;
  return {
    scenes: [{ ...scene, tracks: { ...scene?.tracks, main: { ...scene?.tracks.main, elements: [clip] } } }],
  };
};
const whole = { id: 'a', type: 'video', startTime: 0, duration: 1, params: {} };

test.each([
  ['a later version', { version: CURRENT_PROJECT_VERSION + 1 }, '새로운 버전'],
  ['no settings', { settings: undefined }, '손상'],
  ['scenes that are no list', { scenes: 'x' }, '손상'],
  ['a scene without rows', { scenes: [{ id: 's' }] }, '손상'],
  ['a hole among its clips', withClip(null), '손상'],
  ['a clip without a time', withClip({ ...whole, startTime: Number.NaN }), '손상'],
  ['keys that are none', withClip({ ...whole, animations: { opacity: { keys: [null] } } }), '손상'],
])('a project with %s is listed, refused in words, and left as it is', async (_name, fields, reason) => {
  const project = newProject('여행');
  const { id } = project.metadata;
  const value = { id, ...project, ...fields };
  await projects.set({ key: id, value });
  await expect(storageService.loadProject({ id })).rejects.toThrow(reason);
  expect(await storageService.loadAllProjectsMetadata()).toMatchObject([{ name: '여행' }]);
  expect(await projects.get(id)).toEqual(value);
});

test('a record that cannot be read hides no other', async () => {
  for (const name of ['a', 'b']) await projects.set({ key: name, value: { ...newProject(name) } });
  const { get } = IndexedDBAdapter.prototype;
  const unreadable = new DOMException('Data lost due to missing file', 'NotReadableError');
  vi.spyOn(IndexedDBAdapter.prototype, 'getAll').mockRejectedValue(unreadable);
  vi.spyOn(IndexedDBAdapter.prototype, 'get').mockImplementation((key) =>
    key === 'a' ? Promise.reject(unreadable) : get.call(projects, key),
  );
  expect(await storageService.loadAllProjectsMetadata()).toMatchObject([{ id: 'b' }, { id: 'a' }]);
  await expect(storageService.loadProject({ id: 'a' })).rejects.toThrow('손상');
});

const sound = (id: number) => ({
  id,
  name: `Sound ${id}`,
  username: 'author',
  previewUrl: '/a.mp3',
  downloadUrl: '/a.mp3',
  duration: 2,
  tags: [],
  license: 'CC0',
});
const savedIds = async () => (await storageService.loadSavedSounds()).sounds.map(({ id }) => id);

test('sounds are saved once each, in order, and a failed read never wipes them', async () => {
  const save = (id: number) => storageService.saveSoundEffect({ soundEffect: sound(id) });
  await Promise.all([save(1), save(2), save(1), save(3)]);
  expect(await savedIds()).toEqual([1, 2, 3]);
  await storageService.removeSavedSound({ soundId: 2 });
  expect(await storageService.isSoundSaved({ soundId: 2 })).toBe(false);

  vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementation(() => {
    throw new DOMException('Internal error', 'UnknownError');
  });
  await expect(save(4)).rejects.toThrow('Internal error');
  expect(await savedIds()).toEqual([]);
  vi.restoreAllMocks();
  expect(await savedIds()).toEqual([1, 3]);
});
