import { describe, expect, it, vi } from 'vitest';
import { waitFor } from '../../../../../tests/patience.ts';
import { asset, clip, editorWith, makeGate, makeTestEditor } from '../../../testing/editor.ts';
import { buildNewProject } from '../../model/project/project.ts';
import type { Project } from '../../model/project/types.ts';
import { nameCopies } from '../copy-projects.ts';
import { filterAndSortProjects } from '../project-list.ts';
import { ProjectNotFoundError } from './project-manager.ts';

const projectNamed = (name: string): Project => buildNewProject({ name, version: 31 });

/** An editor with these projects in storage and in its list. */
async function editorWithProjects(...projects: readonly Project[]) {
  const test = makeTestEditor();
  for (const project of projects) test.stored.projects.set(project.metadata.id, project);
  await test.editor.project.loadAllProjects();
  return { ...test, project: test.editor.project, ids: projects.map(({ metadata }) => metadata.id) };
}

describe('opening', () => {
  it('stores the open project first, and gives the next one a fresh history', async () => {
    const { editor, stored } = await editorWith(clip('a', { from: 0, to: 2 }));
    const { project, scenes, command, media } = editor;
    const old = project.getActive().metadata.id;
    media.setAssets({ assets: [asset()] });
    await scenes.toggleBookmark({ time: 0 });
    const next = projectNamed('Next');
    stored.projects.set(next.metadata.id, { ...next, scenes: [], currentSceneId: '' });
    await project.loadProject({ id: next.metadata.id });
    expect(stored.projects.get(old)?.scenes[0]?.bookmarks).toHaveLength(1);
    expect(project.getActive().scenes).toMatchObject([{ name: 'Main scene', isMain: true }]);
    expect([command.canUndo(), media.getAssets().length, project.getIsLoading()]).toEqual([false, 0, false]);
  });

  it('keeps the open project when it can not be stored', async () => {
    const { editor, stored } = await editorWith();
    const { project } = editor;
    const old = project.getActive();
    stored.isFull = true;
    await expect(project.loadProject({ id: 'next' })).rejects.toThrow('저장하지 못해서');
    expect(project.getActive().metadata.id).toBe(old.metadata.id);
    expect(project.getActive().scenes[0]?.id).toBe(old.scenes[0]?.id);
  });

  it('stores what is edited while its media are still being read', async () => {
    const { project, stored, editor, ids } = await editorWithProjects(projectNamed('Slow'));
    const gate = makeGate();
    vi.spyOn(stored.storage, 'loadAllMediaAssets').mockReturnValue(gate.opened.then(() => []));
    const loading = project.loadProject({ id: ids[0] ?? '' });
    await waitFor(() => editor.scenes.getActiveScene());
    expect(editor.save.getIsDirty()).toBe(false);
    await editor.scenes.toggleBookmark({ time: 0 });
    expect(editor.save.getIsDirty()).toBe(true);
    gate.open();
    await loading;
  });

  it('is overtaken by a later opening or closing, whatever finishes first', async () => {
    const [slow, fast] = [projectNamed('Slow'), projectNamed('Fast')];
    const { project, stored, editor } = await editorWithProjects(slow, fast);
    const { loadProject } = stored.storage;
    const gate = makeGate();
    vi.spyOn(stored.storage, 'loadProject').mockImplementation(async (input) => {
      if (input.id === slow.metadata.id) await gate.opened;
      return loadProject(input);
    });
    const first = project.loadProject({ id: slow.metadata.id });
    await project.loadProject({ id: fast.metadata.id });
    gate.open();
    await first;
    expect(project.getActive().metadata.name).toBe('Fast');
    expect(editor.scenes.getScenes()).toEqual(fast.scenes);
    const third = project.loadProject({ id: slow.metadata.id });
    project.closeProject();
    await third;
    expect(project.getActiveOrNull()).toBeNull();
    expect(editor.scenes.getScenes()).toEqual([]);
  });

  it('names an id under which nothing is stored', async () => {
    const { project } = await editorWithProjects();
    const loading = project.loadProject({ id: 'x' });
    await expect(loading).rejects.toThrow(ProjectNotFoundError);
    await expect(loading).rejects.toThrow('Project with id x not found');
  });
});

describe('the list of projects', () => {
  it('finds and sorts', () => {
    const projects = ['xABx', 'b', 'B', 'a'].map((name) => projectNamed(name).metadata);
    const names = (
      searchQuery: string,
      sortOption: Parameters<typeof filterAndSortProjects>[0]['sortOption'],
    ) => filterAndSortProjects({ projects, searchQuery, sortOption }).map(({ name }) => name);
    expect(names('ab', 'name-asc')).toEqual(['xABx']);
    expect(names('', 'name-asc')).toEqual(['B', 'a', 'b', 'xABx']);
    expect(names('', 'duration-desc')).toEqual(['xABx', 'b', 'B', 'a']);
  });

  it('numbers copies on from the highest number', () => {
    const projects = ['Trip', '(1) Trip', '(3) Trip', 'Walk', '(2)Walk'].map(
      (name) => projectNamed(name).metadata,
    );
    const names = ['Trip', '(1) Trip', 'Walk', '(2)Walk'];
    expect(nameCopies({ projects, names })).toEqual(['(4) Trip', '(5) Trip', '(1) Walk', '(1) (2)Walk']);
  });

  it('keeps a project that is created while the list is being read', async () => {
    const old = projectNamed('Old');
    const { editor, stored } = makeTestEditor();
    stored.projects.set(old.metadata.id, old);
    const { loadAllProjectsMetadata } = stored.storage;
    const gate = makeGate();
    vi.spyOn(stored.storage, 'loadAllProjectsMetadata').mockImplementationOnce(async () => {
      const read = await loadAllProjectsMetadata();
      await gate.opened;
      return read;
    });
    const loading = editor.project.loadAllProjects();
    await editor.project.createNewProject({ name: 'New' });
    gate.open();
    await loading;
    expect(editor.project.getSavedProjects().map(({ name }) => name)).toEqual(['Old', 'New']);
  });

  it('says so each time when a disk is too full for a new project, and opens the others all the same', async () => {
    const { project, stored, ids, notices } = await editorWithProjects(projectNamed('Old'));
    stored.isFull = true;
    for (const _ of ['first', 'second'])
      await expect(project.createNewProject({ name: 'New' })).rejects.toThrow('quota');
    expect(notices.map(({ title }) => title)).toEqual(Array(2).fill('새 프로젝트를 저장하지 못했어요'));
    await project.loadProject({ id: ids[0] ?? '' });
    expect(project.getActive().metadata.name).toBe('Old');
  });

  it('copies the open project as it is now', async () => {
    const { editor, stored } = await editorWith();
    const { project, scenes } = editor;
    await scenes.toggleBookmark({ time: 0 });
    const [copy = ''] = await project.duplicateProjects({ ids: [project.getActive().metadata.id] });
    expect(stored.projects.get(copy)?.scenes[0]?.bookmarks).toHaveLength(1);
  });

  it('copies a project with its media, and leaves nothing behind when that fails', async () => {
    const source = projectNamed('Trip');
    const { project, stored, ids, notices } = await editorWithProjects(source);
    stored.media.set(ids[0] ?? '', new Map([['film', asset()]]));
    const [copy = ''] = await project.duplicateProjects({ ids: [...ids, ...ids] });
    expect(stored.projects.get(copy)?.metadata.name).toBe('(1) Trip');
    expect([...(stored.media.get(copy)?.keys() ?? [])]).toEqual(['film']);
    vi.spyOn(stored.storage, 'saveMediaAsset').mockRejectedValue(new Error('no'));
    await expect(project.duplicateProjects({ ids })).rejects.toThrow('no');
    expect(stored.projects.size).toBe(2);
    expect(notices).toMatchObject([{ title: '프로젝트를 복제하지 못했어요' }]);
  });

  it('deletes each project by itself and closes the open one', async () => {
    const { project, stored, ids, notices, editor } = await editorWithProjects(
      projectNamed('A'),
      projectNamed('B'),
      projectNamed('C'),
    );
    const [a = '', b = '', c = ''] = ids;
    for (const id of ids) stored.media.set(id, new Map([['film', asset()]]));
    await project.loadProject({ id: a });
    const { deleteProject } = stored.storage;
    vi.spyOn(stored.storage, 'deleteProject').mockImplementation(async (input) => {
      if (input.id === b) throw new Error('busy');
      await deleteProject(input);
    });
    await project.deleteProjects({ ids: [a, b, c] });
    expect(project.getSavedProjects().map(({ id }) => id)).toEqual([b]);
    expect(ids.filter((id) => stored.media.get(id)?.size)).toEqual([b]);
    expect(project.getActiveOrNull()).toBeNull();
    expect(editor.scenes.getScenes()).toEqual([]);
    expect(notices).toHaveLength(1);
  });

  it('renames the open project without losing its changes, whichever write comes last', async () => {
    const { editor, stored } = await editorWith();
    const { project, scenes, save } = editor;
    const { id } = project.getActive().metadata;
    await scenes.toggleBookmark({ time: 0 });
    await Promise.all([project.renameProject({ id, name: 'New' }), save.flush()]);
    expect(stored.projects.get(id)).toMatchObject({
      metadata: { name: 'New' },
      scenes: [{ bookmarks: [{}] }],
    });
    expect(project.getActive().metadata.name).toBe('New');
  });
});

it('exports with progress, and passes a cancellation on', async () => {
  const { editor } = await editorWith();
  const { project, renderer } = editor;
  vi.spyOn(renderer, 'exportProject').mockImplementation(async ({ onProgress, onCancel }) => {
    onProgress?.({ progress: 0.5 });
    project.cancelExport();
    return onCancel?.() ? { success: false, cancelled: true } : { success: false, error: 'not cancelled' };
  });
  const result = await project.export({ options: { format: 'mp4', quality: 'high' } });
  expect(result).toEqual({ success: false, cancelled: true });
  expect(project.getExportState()).toEqual({ isExporting: false, progress: 0.5, result });
  project.clearExportState();
  expect(project.getExportState().progress).toBe(0);
});
