import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { waitFor } from '../../../../../tests/patience.ts';
import { Mouse, nextFrame } from '../../../testing/mouse.ts';
import { film, findRef, picture, row, scene, sound, soundRow } from '../../../testing/timeline.ts';
import { openTimeline } from '../../../testing/timeline-page.tsx';
import { cancelInteraction } from '../../lib/cancel-registry.ts';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';

const mouse = new Mouse();

const threeClips = () => scene(row('main', picture('A', 0, 5), picture('B', 5, 8), picture('C', 9, 10)));

test('a longer clip pushes on what follows it; one undo takes all back', async () => {
  const { editor, clips, middleOf, rightEdgeOf } = await openTimeline(threeClips());
  await mouse.click(middleOf('A'));
  await mouse.drag(rightEdgeOf('A'), { x: 50 });
  await mouse.release();
  expect(clips()).toEqual(['A 0–6', 'B 6–9', 'C 10–11']);
  editor.command.undo();
  expect(clips()).toEqual(['A 0–5', 'B 5–8', 'C 9–10']);
  expect(editor.command.canUndo()).toBe(false);
});

test('an edge stays under the pointer when the view is scrolled during a trim', async () => {
  const clips = scene(row('main', picture('A', 0, 5), picture('B', 30, 60)));
  const timeline = await openTimeline(clips);
  await mouse.click(timeline.middleOf('A'));
  await mouse.drag(timeline.rightEdgeOf('A'), { x: 50 });
  document.querySelector('[data-track-id]')?.closest('.overflow-auto')?.scrollBy({ left: 100 });
  await nextFrame();
  await mouse.moveBy({ x: 50 });
  await mouse.release();
  expect(timeline.clips()).toEqual(['A 0–9', 'B 30–60']);
});

test.each(['trim', 'move'])('Escape during a %s leaves nothing behind', async (gesture) => {
  const { editor, clips, middleOf, rightEdgeOf } = await openTimeline(threeClips());
  await mouse.click(middleOf('A'));
  await mouse.drag(gesture === 'trim' ? rightEdgeOf('A') : middleOf('A'), { x: 350 });
  expect(cancelInteraction()).toBe(true);
  await mouse.release();
  expect(clips()).toEqual(['A 0–5', 'B 5–8', 'C 9–10']);
  expect([editor.command.canUndo(), editor.timeline.isPreviewActive()]).toEqual([false, false]);
  expect(cancelInteraction()).toBe(false);
});

test('a drag that is given up leaves the selection alone; so does a trim after a menu', async () => {
  const { editor, clips, selected, middleOf, rightEdgeOf } = await openTimeline(threeClips());
  const { tracks } = editor.scenes.getActiveScene();
  editor.selection.setSelectedElements({ elements: ['A', 'C'].map((id) => findRef(tracks, id)) });
  await mouse.drag(middleOf('A'), { x: 350 });
  cancelInteraction();
  await mouse.release();
  expect(selected()).toEqual(['A', 'C']);
  await mouse.click(middleOf('A'), 'right');
  await userEvent.keyboard('{Escape}');
  await waitFor(() => expect(document.querySelector('[role="menu"]')).toBeNull());
  await mouse.drag(rightEdgeOf('C'), { x: -25 });
  await mouse.release();
  expect([selected(), clips()]).toEqual([
    ['A', 'C'],
    ['A 0–4.5', 'B 5–8', 'C 9–9.5'],
  ]);
});

test('a drag whose button was let go outside the window is given up', async () => {
  const { clips, middleOf } = await openTimeline(threeClips());
  await mouse.drag(middleOf('C'), { x: 150 });
  window.dispatchEvent(new MouseEvent('mousemove', { buttons: 0 }));
  await mouse.release();
  expect(clips()).toEqual(['A 0–5', 'B 5–8', 'C 9–10']);
});

test('undo or delete under the hand ends the gesture', async () => {
  const { editor, clips, middleOf, rightEdgeOf } = await openTimeline(threeClips());
  const ref = findRef(editor.scenes.getActiveScene().tracks, 'C');
  editor.timeline.updateElements({ updates: [{ ...ref, patch: { startTime: 20 * TICKS_PER_SECOND } }] });
  await nextFrame();
  await mouse.click(middleOf('C'));
  await mouse.drag(rightEdgeOf('C'), { x: 50 });
  editor.command.undo();
  await mouse.moveBy({ x: 50 });
  await mouse.release();
  expect(clips()).toEqual(['A 0–5', 'B 5–8', 'C 9–10']);

  await mouse.drag(middleOf('C'), { x: 150 });
  editor.timeline.deleteElements({ elements: [ref] });
  await mouse.moveBy({ x: 50 });
  await mouse.release();
  expect([clips(), cancelInteraction()]).toEqual([['A 0–5', 'B 5–8'], false]);
});

test('a clip dropped into the main track makes room for itself and alone is selected', async () => {
  const { editor, clips, selected, middleOf } = await openTimeline(threeClips());
  await mouse.drag(middleOf('C'), { x: -150 });
  // Those that give way are shown where they will stand.
  expect(middleOf('B').x - middleOf('A').x).toBe(50 * 5);
  await mouse.release();
  expect(clips()).toEqual(['A 0–5', 'C 5–6', 'B 6–9']);
  expect(selected()).toEqual(['C']);
  editor.command.undo();
  editor.command.redo();
  expect(selected()).toEqual(['C']);
});

test('clips that are trimmed together never overlap', async () => {
  const { clips, middleOf, rightEdgeOf } = await openTimeline(threeClips());
  await mouse.click(middleOf('A'));
  await mouse.hold('Shift');
  await mouse.click(middleOf('B'));
  await mouse.hold(null);
  await mouse.drag(rightEdgeOf('A'), { x: 50 });
  await mouse.release();
  expect(clips()).toEqual(['A 0–5', 'B 5–8', 'C 9–10']);
});

test('a film and its sound are selected and moved together, and shown where they stop', async () => {
  const grouped = { groupId: 'g' };
  const tracks = scene(row('main', film('film', 0, 4, grouped)), {
    audio: [soundRow('sounds', { ...sound('sound', 0, 4), ...grouped }, sound('voice', 6, 9))],
  });
  const { clips, selected, middleOf, at } = await openTimeline(tracks);
  await mouse.click(at(2));
  expect(selected()).toEqual(['film', 'sound']);
  await mouse.drag(middleOf('film'), { x: 150 });
  expect(middleOf('film').x).toBeCloseTo(at(4).x, 0);
  await mouse.release();
  expect(clips()).toEqual(['film 2–6', 'sounds:sound 2–6', 'sounds:voice 6–9']);
});

test('a rubber band selects what it touches; with Shift it adds', async () => {
  const { selected, at } = await openTimeline(threeClips());
  await mouse.drag(at(8.5), { x: -50 });
  await mouse.release();
  expect(selected()).toEqual(['B']);
  await mouse.hold('Shift');
  await mouse.drag(at(8.5), { x: 40 });
  await mouse.hold(null);
  await mouse.release();
  expect(selected()).toEqual(['B', 'C']);
});

test('a click seeks to the frame under it; a scrub snaps to edges', async () => {
  const { editor, selected, at, middleOf } = await openTimeline(threeClips());
  const seconds = () => editor.playback.getCurrentTime() / TICKS_PER_SECOND;
  await mouse.click(middleOf('A'));
  await mouse.click(at(8.52));
  expect(seconds()).toBeCloseTo(8.533, 3);
  expect(selected()).toEqual([]);

  const { top } = document.querySelector('[aria-label="Timeline ruler"]')?.getBoundingClientRect() ?? {
    top: 0,
  };
  await mouse.click({ x: at(5.06).x, y: top + 5 });
  expect(seconds()).toBeCloseTo(5.067, 3);
  await mouse.drag({ x: at(3).x, y: top + 5 }, { x: 103 });
  expect(seconds()).toBe(5);
  await mouse.release();
  expect(editor.playback.getIsScrubbing()).toBe(false);
});
