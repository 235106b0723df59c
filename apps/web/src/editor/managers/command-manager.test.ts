import { describe, expect, it, vi } from 'vitest';
import { clip, editorWith, seconds, spansOf } from '../../../testing/editor.ts';
import { buildTextElement } from '../../model/elements/builders.ts';
import { BatchCommand, Command, type CommandResult } from '../command.ts';

const text = (startTime = 0) => ({
  element: buildTextElement({ raw: {}, startTime }),
  placement: { mode: 'auto' } as const,
});

class Selects extends Command<CommandResult> {
  execute(): CommandResult {
    return this.input;
  }
}

describe('the history', () => {
  it('gives back on redo exactly what undo took away', async () => {
    const { editor } = await editorWith();
    const { timeline, command, scenes } = editor;
    timeline.insertElement(text());
    const inserted = scenes.getActiveScene().tracks;
    const [ref] = editor.selection.getSelectedElements();
    if (!ref) throw new Error('The new clip is not selected');
    timeline.updateElements({ updates: [{ ...ref, patch: { params: { content: 'X' } } }] });
    command.undo();
    command.undo();
    expect(scenes.getActiveScene().tracks.overlay).toEqual([]);
    command.redo();
    expect(scenes.getActiveScene().tracks).toBe(inserted);
    command.redo();
    expect(timeline.getElementByRef(ref)?.params.content).toBe('X');
    command.redo();
    command.undo();
    command.undo();
    timeline.insertElement(text());
    expect(command.canRedo()).toBe(false);
  });

  it('takes an edit back in its own scene, and opens that', async () => {
    const { editor } = await editorWith(clip('a', { from: 0, to: 2 }));
    const { timeline, command, scenes } = editor;
    const main = scenes.getActiveScene();
    const sceneId = await scenes.createScene({ name: 'B' });
    await scenes.switchToScene({ sceneId });
    timeline.insertElement(text());
    await scenes.switchToScene({ sceneId: main.id });
    command.undo();
    expect(scenes.getActiveScene()).toMatchObject({ id: sceneId, tracks: { overlay: [] } });
    expect(scenes.getScenes()[0]).toBe(main);
    // Now the scene itself goes, and the main one opens.
    command.undo();
    expect(scenes.getActiveScene().id).toBe(main.id);
    command.redo();
    expect(scenes.getActiveScene().id).toBe(main.id);
    command.redo();
    expect(scenes.getActiveScene().id).toBe(sceneId);
  });

  it('brings a deleted scene back where it was, and opens what was open', async () => {
    const { editor } = await editorWith();
    const { command, scenes } = editor;
    const main = scenes.getActiveScene().id;
    const ids = [await scenes.createScene({ name: 'B' }), await scenes.createScene({ name: 'C' })];
    await scenes.switchToScene({ sceneId: ids[0] ?? '' });
    await scenes.deleteScene({ sceneId: ids[0] ?? '' });
    expect(scenes.getActiveScene().id).toBe(main);
    command.undo();
    expect(scenes.getActiveScene().id).toBe(ids[0]);
    expect(scenes.getScenes().map(({ id }) => id)).toEqual([main, ...ids]);
    await expect(scenes.deleteScene({ sceneId: main })).rejects.toThrow('Cannot delete main scene');
  });

  it('leaves the open scene and later changes alone when a setting is taken back', async () => {
    const { editor } = await editorWith();
    const { command, scenes, project } = editor;
    const sceneId = await scenes.createScene({ name: 'B' });
    await project.updateSettings({ settings: { canvasSize: { width: 10, height: 10 } } });
    await project.updateSettings({
      settings: { fps: { numerator: 60, denominator: 1 } },
      pushHistory: false,
    });
    await scenes.switchToScene({ sceneId });
    command.undo();
    expect(scenes.getActiveScene().id).toBe(sceneId);
    expect(project.getActive().settings).toMatchObject({
      canvasSize: { width: 1920 },
      fps: { numerator: 60 },
    });
  });

  it('restores the selection only for commands that select', async () => {
    const { editor } = await editorWith(clip('a', { from: 0, to: 2 }), clip('b', { from: 2, to: 4 }));
    const { timeline, command, selection, scenes } = editor;
    const trackId = scenes.getActiveScene().tracks.main.id;
    const [a, b] = ['a', 'b'].map((elementId) => ({ trackId, elementId }));
    if (!a || !b) throw new Error();
    selection.setSelectedElements({ elements: [a] });
    timeline.deleteElements({ elements: [a] });
    expect(selection.getSelectedElements()).toEqual([]);
    command.undo();
    expect(selection.getSelectedElements()).toEqual([a]);
    selection.setSelectedElements({ elements: [b] });
    command.redo();
    command.undo();
    expect(selection.getSelectedElements()).toEqual([b]);
    timeline.updateElements({ updates: [{ ...a, patch: { name: 'new' } }] });
    selection.setSelectedElements({ elements: [a] });
    command.undo();
    expect(selection.getSelectedElements()).toEqual([a]);
  });

  it('runs a batch as one step that selects what its last selecting member says', async () => {
    const { editor } = await editorWith();
    const [first, second] = ['1', '2'].map((elementId) => ({
      selection: { selectedElements: [{ trackId: 't', elementId }] },
    }));
    if (!first || !second) throw new Error();
    const command = new BatchCommand([new Selects(first), new Selects(second), new Selects({})]);
    editor.command.execute({ command });
    expect(editor.selection.getSelectedElements()).toEqual(second.selection.selectedElements);
    editor.command.undo();
    expect(editor.command.canUndo()).toBe(false);
  });

  it('records nothing when a command fails', async () => {
    const { editor } = await editorWith(clip('a', { from: 0, to: 2 }));
    const { timeline, command, scenes } = editor;
    const { tracks } = scenes.getActiveScene();
    const move = { elementId: 'a', sourceTrackId: tracks.main.id, targetTrackId: 'text', newStartTime: 0 };
    const createTracks = [{ id: 'text', type: 'text', index: 0 } as const];
    expect(() => timeline.moveElements({ moves: [move], createTracks })).toThrow(
      'video elements cannot be placed on text tracks',
    );
    expect(scenes.getActiveScene().tracks).toBe(tracks);
    expect(command.canUndo()).toBe(false);
  });

  it('refuses a fraction of a tick, which no project could be stored with', async () => {
    const { editor } = await editorWith(clip('a', { from: 0, to: 2 }));
    const { timeline, command, scenes } = editor;
    const { tracks } = scenes.getActiveScene();
    const update = { trackId: tracks.main.id, elementId: 'a', patch: { startTime: 0.5 } };
    expect(() => timeline.updateElements({ updates: [update] })).toThrow('expected an integer tick count');
    expect(scenes.getActiveScene().tracks).toBe(tracks);
    expect(command.canUndo()).toBe(false);
  });
});

it('stores an edit although a panel fails to follow it', async () => {
  const { editor } = await editorWith();
  await editor.save.flush();
  const report = vi.spyOn(globalThis, 'queueMicrotask').mockImplementation(() => {});
  const { save, timeline } = editor;
  timeline.subscribe(() => {
    throw new Error('panel');
  });
  timeline.insertElement(text());
  expect(save.getIsDirty()).toBe(true);
  expect(report).toHaveBeenCalledOnce();
  report.mockRestore();
});

describe('ripple editing', () => {
  const clips = [clip('a', { from: 0, to: 2 }), clip('b', { from: 2, to: 4 }), clip('c', { from: 6, to: 8 })];

  it('closes the gap in the same step, and redo does what it did the first time', async () => {
    const { editor } = await editorWith(...clips);
    const { timeline, command, scenes } = editor;
    const trackId = scenes.getActiveScene().tracks.main.id;
    command.isRippleEnabled = true;
    timeline.deleteElements({ elements: [{ trackId, elementId: 'b' }] });
    expect(spansOf(editor)).toEqual([
      [0, 2],
      [4, 6],
    ]);
    command.undo();
    expect(spansOf(editor)).toEqual([
      [0, 2],
      [2, 4],
      [6, 8],
    ]);
    command.isRippleEnabled = false;
    command.redo();
    expect(spansOf(editor)).toEqual([
      [0, 2],
      [4, 6],
    ]);
  });

  it('leaves the end of a gesture as it was shown, also on redo', async () => {
    const { editor } = await editorWith(...clips);
    const { timeline, command } = editor;
    command.isRippleEnabled = true;
    timeline.previewElements({ updates: [{ elementId: 'b', updates: { duration: seconds(1) } }] });
    timeline.commitPreview();
    const shown = [
      [0, 2],
      [2, 3],
      [6, 8],
    ];
    expect(spansOf(editor)).toEqual(shown);
    command.undo();
    command.redo();
    expect(spansOf(editor)).toEqual(shown);
  });
});
