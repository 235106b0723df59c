import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { makeGate, makeTestEditor } from '../../../testing/editor.ts';
import { buildTextElement } from '../../model/elements/builders.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** An editor whose new project has been stored, and how often it was written since. */
async function openProject() {
  const test = makeTestEditor();
  await test.editor.project.createNewProject({ name: 'Test' });
  await vi.advanceTimersByTimeAsync(800);
  const before = test.stored.projectWrites;
  return { ...test, writes: () => test.stored.projectWrites - before };
}

it('writes once, a moment after the last change', async () => {
  const { editor, writes } = await openProject();
  expect(editor.save.getIsDirty()).toBe(false);
  for (const time of [0, 4000]) {
    await editor.scenes.toggleBookmark({ time });
    await vi.advanceTimersByTimeAsync(500);
  }
  expect(writes()).toBe(0);
  expect(editor.save.getIsDirty()).toBe(true);
  await vi.advanceTimersByTimeAsync(300);
  expect(writes()).toBe(1);
  expect(editor.save.getIsDirty()).toBe(false);
});

it('stores an edit within two seconds, though the view keeps changing and no picture comes', async () => {
  const { editor, stored, services } = await openProject();
  vi.spyOn(services, 'renderThumbnail').mockReturnValue(new Promise(() => {}));
  await editor.scenes.toggleBookmark({ time: 0 });
  for (let scrollLeft = 0; scrollLeft < 20; scrollLeft++) {
    editor.project.setTimelineViewState({ viewState: { zoomLevel: 1, scrollLeft, playheadTime: 0 } });
    await vi.advanceTimersByTimeAsync(100);
  }
  expect([...stored.projects.values()][0]?.scenes[0]?.bookmarks).toHaveLength(1);
});

it('leaves alone what a gesture only shows', async () => {
  const { editor, writes } = await openProject();
  const element = buildTextElement({ raw: {}, startTime: 0 });
  editor.timeline.insertElement({ element, placement: { mode: 'auto' } });
  await vi.advanceTimersByTimeAsync(800);
  const [{ elementId } = { elementId: '' }] = editor.selection.getSelectedElements();
  editor.timeline.previewElements({ updates: [{ elementId, updates: { startTime: 4000 } }] });
  await vi.advanceTimersByTimeAsync(800);
  expect([editor.save.getIsDirty(), writes()]).toEqual([false, 1]);
  editor.timeline.commitPreview();
  await vi.advanceTimersByTimeAsync(800);
  expect(writes()).toBe(2);
});

it('writes a change made during a save with one further save', async () => {
  const { editor, stored, writes } = await openProject();
  const gate = makeGate();
  const { saveProject } = stored.storage;
  vi.spyOn(stored.storage, 'saveProject').mockImplementationOnce(async (input) => {
    await gate.opened;
    await saveProject(input);
  });
  await editor.scenes.toggleBookmark({ time: 0 });
  await vi.advanceTimersByTimeAsync(800);
  await editor.scenes.toggleBookmark({ time: 4000 });
  // Leaving now must wait for both.
  const flushed = editor.save.flush();
  gate.open();
  expect(await flushed).toBe(true);
  expect(writes()).toBe(2);
  const { id } = editor.project.getActive().metadata;
  expect(stored.projects.get(id)?.scenes[0]?.bookmarks).toHaveLength(2);
  await vi.advanceTimersByTimeAsync(5000);
  expect(writes()).toBe(2);
});

it('keeps trying while storage refuses, and tells the user once, until it works again', async () => {
  const { editor, stored, notices, writes } = await openProject();
  stored.isFull = true;
  await editor.scenes.toggleBookmark({ time: 0 });
  await vi.advanceTimersByTimeAsync(20_000);
  expect(editor.save.getIsDirty()).toBe(true);
  expect(notices).toMatchObject([{ title: '프로젝트를 저장하지 못했어요', until: { aborted: false } }]);
  expect(await editor.project.prepareExit()).toBe(false);
  stored.isFull = false;
  await vi.advanceTimersByTimeAsync(30_000);
  expect(writes()).toBe(1);
  expect(editor.save.getIsDirty()).toBe(false);
  expect(notices).toMatchObject([{ until: { aborted: true } }]);
});

describe('a project that was left while storage refused', () => {
  async function leaveUnstored() {
    const { editor, stored } = await openProject();
    const { id } = editor.project.getActive().metadata;
    stored.isFull = true;
    await editor.scenes.toggleBookmark({ time: 0 });
    void editor.project.storeAndClose();
    await vi.advanceTimersByTimeAsync(60_000);
    return { ...editor, stored, id };
  }

  it('is closed once it is stored, though another one could not be opened meanwhile', async () => {
    const { project, save, stored, id } = await leaveUnstored();
    await expect(project.createNewProject({ name: 'Other' })).rejects.toThrow('저장하지 못해서');
    stored.isFull = false;
    save.retry();
    await vi.advanceTimersByTimeAsync(0);
    expect(project.getActiveOrNull()).toBeNull();
    expect(stored.projects.get(id)?.scenes[0]?.bookmarks).toHaveLength(1);
  });

  it('is shown as it was to who comes back, and stays open', async () => {
    const { project, scenes, save, stored, id } = await leaveUnstored();
    await project.loadProject({ id });
    stored.isFull = false;
    await vi.advanceTimersByTimeAsync(60_000);
    expect(save.getIsDirty()).toBe(false);
    expect(scenes.getActiveScene().bookmarks).toHaveLength(1);
  });
});

it('does not wait long for a picture of the timeline', async () => {
  const { editor, writes, services } = await openProject();
  vi.spyOn(services, 'renderThumbnail').mockReturnValue(new Promise(() => {}));
  await editor.scenes.toggleBookmark({ time: 0 });
  await vi.advanceTimersByTimeAsync(5000);
  expect(writes()).toBe(1);
  const leaving = editor.project.prepareExit();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await leaving).toBe(true);
});

it('leaves changes alone while paused, but keeps forced ones for later', async () => {
  const { editor, writes } = await openProject();
  editor.save.pause();
  editor.save.markDirty();
  expect(editor.save.getIsDirty()).toBe(false);
  editor.save.markDirty({ force: true });
  await vi.advanceTimersByTimeAsync(2000);
  expect(writes()).toBe(0);
  editor.save.resume();
  await vi.advanceTimersByTimeAsync(800);
  expect(writes()).toBe(1);
});

it('stores a change of the settings alone', async () => {
  const { editor, writes } = await openProject();
  await editor.project.updateSettings({ settings: { canvasSize: { width: 1080, height: 1920 } } });
  await vi.advanceTimersByTimeAsync(800);
  expect(writes()).toBe(1);
});
