import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { Mouse } from '../../../testing/mouse.ts';
import { picture, read, row, scene } from '../../../testing/timeline.ts';
import { show } from '../../../testing/view.tsx';
import { EditorCore } from '../../editor/core.ts';
import { cancelInteraction } from '../../lib/cancel-registry.ts';
import type { SceneTracks } from '../../model/project/types.ts';
import { TimelinePanel } from './timeline-panel.tsx';
import { useTimelineStore } from './timeline-store.ts';

const mouse = new Mouse();

/** One second is 50 pixels wide. */
async function openTimeline(tracks: SceneTracks) {
  await page.viewport(1280, 600);
  EditorCore.reset();
  const editor = EditorCore.getInstance();
  await editor.project.createNewProject({ name: 'Test' });
  editor.timeline.updateTracks(tracks);
  show(
    <div className="h-120">
      <TimelinePanel />
    </div>,
  );
  await expect.element(page.getByRole('button', { name: 'A', exact: true })).toBeVisible();
  const boxOf = (name: string) =>
    page.getByRole('button', { name, exact: true }).element().getBoundingClientRect();
  return {
    editor,
    clips: () => read(editor.scenes.getActiveScene().tracks).map((line) => line.replace('main:', '')),
    selected: () => editor.selection.getSelectedElements().map(({ elementId }) => elementId),
    middleOf: (name: string) => {
      const { left, top, width, height } = boxOf(name);
      return { x: left + width / 2, y: top + height / 2 };
    },
    /** Just inside: at the edge itself the next clip's handle begins. */
    rightEdgeOf: (name: string) => {
      const { right, top, height } = boxOf(name);
      return { x: right - 3, y: top + height / 2 };
    },
  };
}

const threeClips = () => scene(row('main', picture('A', 0, 5), picture('B', 5, 8), picture('C', 9, 10)));

beforeEach(() => {
  useTimelineStore.setState({ snappingEnabled: false, rippleEditingEnabled: false });
});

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

test('Escape during a trim leaves nothing behind', async () => {
  const { editor, clips, middleOf, rightEdgeOf } = await openTimeline(threeClips());
  await mouse.click(middleOf('A'));
  await mouse.drag(rightEdgeOf('A'), { x: 50 });
  expect(cancelInteraction()).toBe(true);
  await mouse.release();
  expect(clips()).toEqual(['A 0–5', 'B 5–8', 'C 9–10']);
  expect([editor.command.canUndo(), editor.timeline.isPreviewActive()]).toEqual([false, false]);
});

test('a clip dropped into the main track makes room for itself and alone is selected', async () => {
  const { clips, selected, middleOf } = await openTimeline(threeClips());
  await mouse.drag(middleOf('C'), { x: -150 });
  await mouse.release();
  expect(clips()).toEqual(['A 0–5', 'C 5–6', 'B 6–9']);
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
