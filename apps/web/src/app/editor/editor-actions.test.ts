/*
 * Runs the editor's actions against a real editor core with a small film and checks the clips, the
 * playhead and the selection afterwards. Setup builds a new editor for every test, but the
 * timeline store and the selection scopes live outside it, so tests that touch those put them back
 * themselves. Within a test, `undo` restores the film between cuts.
 */
import { beforeEach, expect, test } from 'vitest';
import { clip, editorWith, seconds, spansOf } from '../../../testing/editor.ts';
import type { EditorCore } from '../../editor/core.ts';
import { activateScope } from '../../lib/selection-scope.ts';
import { getDisplayTracks } from '../../model/project/scene-tracks.ts';
import { useTimelineStore } from '../../panels/timeline/timeline-store.ts';
import { makeEditorActions } from './editor-actions.ts';

let editor: EditorCore;
let act: ReturnType<typeof makeEditorActions>;

/** Two clips on the main track: A from 0 to 4 and B from 6 to 8; one above them from 0 to 8. */
beforeEach(async () => {
  ({ editor } = await editorWith(clip('A', { from: 0, to: 4 }), clip('B', { from: 6, to: 8 })));
  const element = clip('above', { from: 0, to: 8 });
  editor.timeline.insertElement({ element, placement: { mode: 'auto', trackType: 'video' } });
  // Tests start with nothing selected, which is what sends a cut to the main track.
  editor.selection.clearSelection();
  act = makeEditorActions(editor);
});

const now = () => editor.playback.getCurrentTime() / seconds(1);
const goTo = (time: number) => editor.playback.seek({ time: seconds(time) });
const select = (name: string) => {
  const elements = getDisplayTracks(editor.scenes.getActiveScene()).flatMap((track) =>
    track.elements.filter((one) => one.name === name).map(({ id }) => ({ trackId: track.id, elementId: id })),
  );
  editor.selection.setSelectedElements({ elements });
};
/**
 * Counts the pieces on the first overlay track, where the clip `above` lands.
 */
const countAbove = () => editor.scenes.getActiveScene().tracks.overlay[0]?.elements.length;

test('seeking stays within the film, and steps are whole frames', () => {
  goTo(0.5);
  // One second back from 0.5 would be -0.5, so the playhead stops at 0.
  act['seek-backward']?.();
  expect(now()).toBe(0);
  act['jump-forward']?.();
  expect(now()).toBe(5);
  // Given seconds replace the usual 5: 5 + 7 = 12, held at the film's end of 8.
  act['jump-forward']?.({ seconds: 7 });
  expect(now()).toBe(8);
  act['frame-step-forward']?.();
  expect(now()).toBe(8);
  void editor.project.updateSettings({ settings: { fps: { numerator: 30_000, denominator: 1001 } } });
  act['frame-step-backward']?.();
  // A frame lasts 1001/30000 of a second; at 120,000 ticks a second that is 4004 ticks.
  expect(editor.playback.getCurrentTime()).toBe(seconds(8) - 4004);
  act['stop-playback']?.();
  expect(now()).toBe(0);
});

test('a cut takes the selected clips under the playhead, else the one of the main track', () => {
  goTo(2);
  act.split?.();
  expect(spansOf(editor)).toEqual([
    [0, 2],
    [2, 4],
    [6, 8],
  ]);
  editor.command.undo();
  select('above');
  act.split?.();
  // With `above` selected only it is cut, into two pieces, while the main track keeps its two
  // clips.
  expect([countAbove(), spansOf(editor).length]).toEqual([2, 2]);
  editor.command.undo();
  // B starts at 6 and the playhead is at 2, so the selection does not count and A is cut instead,
  // losing its part from 2 to 4.
  select('B');
  act['split-right']?.();
  expect(spansOf(editor)).toEqual([
    [0, 2],
    [6, 8],
  ]);
  editor.command.undo();
  editor.selection.clearSelection();
  // The main track is empty between 4 and 6, and the unselected clip above is not cut in its
  // place.
  goTo(5);
  act.split?.();
  expect(spansOf(editor)).toHaveLength(2);
});

test('with ripple editing the playhead follows the piece that a cut keeps', () => {
  editor.command.isRippleEnabled = true;
  useTimelineStore.setState({ rippleEditingEnabled: true });
  goTo(3);
  select('A');
  act['split-left']?.();
  // Reset before the expectations, so that a failing one does not leave ripple editing on for
  // later tests.
  useTimelineStore.setState({ rippleEditingEnabled: false });
  // A loses 0 to 3; its last second moves from 3 to the start, and the playhead moves with it.
  expect(spansOf(editor)[0]).toEqual([0, 1]);
  expect(now()).toBe(0);
});

test('Escape takes back one level of the selection at a time, wherever it is', () => {
  let assets = ['asset'];
  const release = activateScope({
    entry: { hasSelection: () => assets.length > 0, clear: () => (assets = []) },
  });
  act['deselect-all']?.();
  expect(assets).toEqual([]);
  // Once the scope is released, the next `deselect-all` reaches the timeline's own selection.
  release();
  act['select-all']?.();
  expect(editor.selection.getSelectedElements()).toHaveLength(3);
  act['deselect-all']?.();
  expect(editor.selection.getSelectedElements()).toEqual([]);
});

test('selected points of a mask are deleted instead of their clip', () => {
  const ref = { trackId: editor.scenes.getActiveScene().tracks.main.id, elementId: 'A' };
  const path = ['a', 'b'].map((id) => ({ id, x: 0, y: 0, inX: 0, inY: 0, outX: 0, outY: 0 }));
  const masks = [{ id: 'mask', type: 'freeform', params: { path } }];
  editor.timeline.updateElements({ updates: [{ ...ref, patch: { masks } }] });
  // The clip is selected as well as its point, so the deletion has to choose between them.
  select('A');
  editor.selection.setSelectedMaskPoints({ selection: { ...ref, maskId: 'mask', pointIds: ['a'] } });
  act['delete-selected']?.();
  expect(editor.timeline.getElementByRef(ref)).toMatchObject({
    masks: [{ params: { path: [{ id: 'b' }] } }],
  });
  // With the point gone the clip is still selected, so the selection steps back one level instead
  // of emptying.
  expect(editor.selection.getActiveSelectionKind()).toBe('elements');
});
