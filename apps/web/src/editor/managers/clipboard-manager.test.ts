import { expect, it } from 'vitest';
import { asset, clip, editorWith, seconds } from '../../../testing/editor.ts';
import { getElementKeyframes } from '../../model/animation/queries.ts';
import type { EditorCore } from '../core.ts';

const onMain = (editor: EditorCore, elementId: string) => ({
  trackId: editor.scenes.getActiveScene().tracks.main.id,
  elementId,
});

it('pastes clips with their distances above the track they came from, as a group of their own', async () => {
  const { editor } = await editorWith(
    clip('a', { from: 4, to: 5 }, { groupId: 'g' }),
    clip('b', { from: 6, to: 7 }, { groupId: 'g' }),
  );
  const { clipboard, selection, scenes, playback, command } = editor;
  expect(clipboard.copy()).toBe(false);
  selection.setSelectedElements({
    elements: [onMain(editor, 'a'), onMain(editor, 'b'), onMain(editor, 'gone')],
  });
  expect(clipboard.copy()).toBe(true);
  playback.seek({ time: seconds(4) });
  clipboard.paste();
  clipboard.paste({ time: seconds(10) });
  const { main, overlay } = scenes.getActiveScene().tracks;
  expect(main.elements.map(({ id }) => id)).toEqual(['a', 'b']);
  const copies = overlay.flatMap((track) => [...track.elements]);
  expect(copies.map(({ startTime }) => startTime)).toEqual([4, 6, 10, 12].map(seconds));
  expect(new Set(copies.map(({ id }) => id)).size).toBe(4);
  const groups = copies.map(({ groupId }) => groupId);
  expect([groups[0] === groups[1], groups[2] === groups[3], new Set([...groups, 'g']).size]).toEqual([
    true,
    true,
    3,
  ]);
  expect(selection.getSelectedElements().map(({ elementId }) => elementId)).toEqual(
    copies.slice(2).map(({ id }) => id),
  );
  command.undo();
  command.undo();
  expect(scenes.getActiveScene().tracks.overlay).toEqual([]);
});

it('brings the file of a clip along into another project, once', async () => {
  const { editor, stored } = await editorWith(clip('a', { from: 0, to: 1 }));
  const { clipboard, selection, project, media, command } = editor;
  const file = new File(['film'], 'film.mp4');
  await media.store({ projectId: project.getActive().metadata.id, asset: asset({ file }) });
  selection.setSelectedElements({ elements: [onMain(editor, 'a')] });
  clipboard.copy();
  const projectId = await project.createNewProject({ name: 'Other' });
  clipboard.paste();
  clipboard.paste();
  expect(media.getAssets()).toMatchObject([{ id: 'film', file }]);
  expect([...(stored.media.get(projectId)?.keys() ?? [])]).toEqual(['film']);
  command.undo();
  command.undo();
  expect(media.getAssets()).toEqual([]);
});

it('pastes keyframes at the playhead, curves included, on any clip that has the value', async () => {
  const { editor } = await editorWith(clip('a', { from: 0, to: 5 }), clip('b', { from: 10, to: 15 }));
  const { clipboard, selection, timeline, playback } = editor;
  const path = { ...onMain(editor, 'a'), propertyPath: 'opacity' };
  const curve = { leftHandle: null, rightHandle: { dt: 4000, dv: 0.5 }, segmentToNext: 'bezier' } as const;
  timeline.upsertKeyframes({
    keyframes: [
      { ...path, time: seconds(2), value: 0.2, keyframeId: 'x' },
      { ...path, time: seconds(3), value: 0.3, keyframeId: 'y' },
    ],
  });
  timeline.updateKeyframeCurves({
    keyframes: [{ ...path, keyframeId: 'x', componentKey: 'value', patch: curve }],
  });
  const keyframes = ['x', 'y'].map((keyframeId) => ({ ...path, keyframeId }));
  selection.setSelectedKeyframes({
    keyframes: [...keyframes, { ...keyframes[0], ...onMain(editor, 'b') } as never],
  });
  expect(clipboard.copy()).toBe(false);
  selection.setSelectedKeyframes({ keyframes });
  expect(clipboard.copy()).toBe(true);
  selection.setSelectedElements({ elements: [onMain(editor, 'b')] });
  playback.seek({ time: seconds(11) });
  expect(clipboard.paste()).toBe(true);
  const animations = timeline.getElementByRef(onMain(editor, 'b'))?.animations;
  expect(getElementKeyframes({ animations }).map(({ time, value }) => [time, value])).toEqual([
    [seconds(1), 0.2],
    [seconds(2), 0.3],
  ]);
  expect(animations?.opacity).toMatchObject({
    keys: [{ rightHandle: curve.rightHandle, segmentToNext: 'bezier' }, {}],
  });
});

it('puts copies on new tracks above everything, and copied sound just below the main track', async () => {
  const { editor } = await editorWith(clip('a', { from: 0, to: 1 }));
  const { timeline, scenes } = editor;
  const [first] = timeline.duplicateElements({ elements: [onMain(editor, 'a')] });
  const second = timeline.duplicateElements({ elements: [onMain(editor, 'a'), first ?? onMain(editor, '')] });
  const { overlay } = scenes.getActiveScene().tracks;
  expect(overlay.map(({ elements }) => elements[0]?.name)).toEqual([
    'a (copy)',
    'a (copy) (copy)',
    'a (copy)',
  ]);
  expect(second.map(({ trackId }) => overlay.findIndex(({ id }) => id === trackId))).toEqual([1, 0]);
});

it('ties the copies of grouped clips to each other, not to the originals', async () => {
  const { editor } = await editorWith(
    clip('a', { from: 0, to: 1 }, { groupId: 'g' }),
    clip('b', { from: 1, to: 2 }, { groupId: 'g' }),
  );
  const copies = editor.timeline.duplicateElements({ elements: [onMain(editor, 'a'), onMain(editor, 'b')] });
  const [first, second] = copies.map((copy) => editor.timeline.getElementByRef(copy)?.groupId);
  expect(first).toBe(second);
  expect([undefined, 'g']).not.toContain(first);
});
