import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { waitFor } from '../../../../../../tests/patience.ts';
import { Mouse, nextFrame } from '../../../../testing/mouse.ts';
import { film, findRef, picture, row, scene } from '../../../../testing/timeline.ts';
import { openTimeline } from '../../../../testing/timeline-page.tsx';
import type { EditorCore } from '../../../editor/core.ts';
import type { TimelineDragData } from '../../../model/timeline/drag-source.ts';
import { edgeFadeSpan } from '../../../model/timeline/edge-fades.ts';
import { useTimelineStore } from '../timeline-store.ts';
import { applyDefaultTransition } from './edits.ts';

const mouse = new Mouse();
beforeEach(() => useTimelineStore.setState({ selectedEditPoint: null }));

const twoClips = () => scene(row('main', picture('A', 0, 5), picture('B', 5, 8)));
const clipsOf = (editor: EditorCore) => editor.scenes.getActiveScene().tracks.main.elements;
const choose = (name: string) => page.getByRole('menuitem', { name }).click();
const selectedPoint = () => useTimelineStore.getState().selectedEditPoint;

test('a selected cut takes the default transition, and its badge is dragged longer on both sides', async () => {
  const { editor, at, selected } = await openTimeline(twoClips());
  await mouse.click(at(2));
  await mouse.click(at(5));
  expect(selected()).toEqual([]);
  applyDefaultTransition(editor);
  await nextFrame();
  await mouse.drag(at(5.3), { x: 25 });
  await expect.element(page.getByRole('button', { name: '전환 2.00초' })).toBeVisible();
  expect(clipsOf(editor)[0]?.transitionOut).toEqual({ type: 'dissolve', duration: 120000 });
  await mouse.release();
  expect([clipsOf(editor)[0]?.transitionOut?.duration, selectedPoint()]).toEqual([240000, null]);
});

test('an exit grows to the left, as far as its clip goes, and its menu removes it', async () => {
  const { editor, at } = await openTimeline(twoClips());
  const span = () => edgeFadeSpan({ element: clipsOf(editor)[1] ?? picture('', 0, 0), side: 'tail' });
  await mouse.click(at(8), 'right');
  await choose('기본 전환 적용 (페이드 아웃)');
  await waitFor(() => expect(document.querySelector('[role="menu"]')).toBeNull());
  await mouse.drag(at(7.5), { x: -300 });
  await mouse.release();
  expect(span()).toBe(360000);
  await mouse.click(at(7), 'right');
  await choose('삭제');
  expect(span()).toBeNull();
});

test('a press on a marker or the middle of a badge trims the clip beneath', async () => {
  const transitionOut = { type: 'no longer known', duration: 120000 };
  const { editor, at, clips } = await openTimeline(
    scene(row('main', { ...picture('A', 0, 5), transitionOut }, picture('B', 5, 8))),
  );
  await mouse.click(at(2));
  await mouse.drag(at(4.94), { x: 50 });
  await mouse.release();
  await mouse.drag(at(5.94, { below: 22 }), { x: 50 });
  await mouse.release();
  expect([clips(), selectedPoint()]).toEqual([['A 0–7', 'B 7–10'], null]);
  await mouse.click(at(7.3), 'right');
  await choose('삭제');
  expect(clipsOf(editor)[0]).not.toHaveProperty('transitionOut');
});

test('a point stays selected out of view, but not when its cut is gone', async () => {
  const { editor, at, button } = await openTimeline(
    scene(row('main', picture('A', 0, 5), picture('B', 5, 8), picture('C', 200, 201))),
  );
  await mouse.click(at(5));
  button('A').element().closest('.overflow-auto')?.scrollTo({ left: 5000 });
  await expect.element(button('A')).not.toBeInTheDocument();
  expect(selectedPoint()).toMatchObject({ elementId: 'A', kind: 'cut' });
  editor.timeline.deleteElements({ elements: [findRef(twoClips(), 'B')] });
  expect(selectedPoint()).toBeNull();
});

test("a clip's menu acts on the cut of the half that was clicked", async () => {
  const { editor, at } = await openTimeline(
    scene(row('main', film('A', 0, 2), film('B', 2, 6), film('C', 6, 8))),
  );
  await mouse.click(at(3), 'right');
  expect(document.querySelector('[data-clip-side="before"]')).not.toBeNull();
  await choose('앞쪽 경계');
  expect(clipsOf(editor).map(({ transitionOut }) => transitionOut?.type)).toEqual([
    'dissolve',
    undefined,
    undefined,
  ]);
});

function drop(editor: EditorCore, dragData: TimelineDragData, { x, y }: { x: number; y: number }) {
  const init = { dataTransfer: new DataTransfer(), clientX: x, clientY: y, bubbles: true, cancelable: true };
  editor.timeline.dragSource.begin({ dataTransfer: init.dataTransfer, dragData });
  for (const type of ['dragover', 'drop'])
    document.elementFromPoint(x, y)?.dispatchEvent(new DragEvent(type, init));
  editor.timeline.dragSource.end();
}

test('a dropped transition goes to the cut on its half of the clip, or nowhere', async () => {
  const { editor, at } = await openTimeline(twoClips());
  const dragData = { type: 'transition', id: 'slide-up', name: '', transitionType: 'slide-up' } as const;
  drop(editor, dragData, at(7));
  expect(editor.command.canUndo()).toBe(false);
  drop(editor, dragData, at(6));
  expect(clipsOf(editor)[0]?.transitionOut?.type).toBe('slide-up');
});

test('every dropped template moves, also the second one at the same time', async () => {
  const { editor, at } = await openTimeline(twoClips());
  const dragData = { type: 'text', id: '', name: '', content: '', templateId: 'credits-roll' } as const;
  for (const below of [-40, 0]) {
    drop(editor, dragData, at(2, { below }));
    await nextFrame();
  }
  const titles = editor.scenes.getActiveScene().tracks.overlay.map(({ elements }) => elements[0]);
  const title = {
    startTime: 240000,
    duration: 1440000,
    animations: { 'transform.positionY': expect.anything() },
  };
  expect(titles).toMatchObject([title, title]);
});
