import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { waitFor } from '../../../../../../tests/patience.ts';
import { key } from '../../../../testing/keyframes.ts';
import { Mouse, nextFrame } from '../../../../testing/mouse.ts';
import { film, row, scene } from '../../../../testing/timeline.ts';
import { openTimeline } from '../../../../testing/timeline-page.tsx';
import { cancelInteraction } from '../../../lib/cancel-registry.ts';
import type { ScalarChannel } from '../../../model/animation/types.ts';
import { TICKS_PER_SECOND as SECOND } from '../../../model/time/media-time.ts';
import { useTimelineStore } from '../timeline-store.ts';

const mouse = new Mouse();
afterEach(() => mouse.hold(null));

/** Keys are named after their second. */
const channel = (...times: number[]) => ({
  keys: times.map((time) => key(time * SECOND, time / 4, { id: `${time}` })),
});

/** Two clips with the same keys, both opened: opacity in the first lane, x in the second. */
async function open(opacity: ScalarChannel = channel(0, 1, 2, 3)) {
  const animations = { opacity, 'transform.positionX': channel(1, 3) };
  useTimelineStore.setState({ expandedElementIds: new Set(['A', 'B']) });
  const timeline = await openTimeline(
    scene(row('main', film('A', 0, 5, { animations }), film('B', 5, 10, { animations }))),
  );
  const { editor, at } = timeline;
  const keysOf = (clip = 0, path = 'opacity') =>
    (editor.timeline.getPreviewTracks()?.main.elements[clip]?.animations?.[path] as ScalarChannel | undefined)
      ?.keys ?? [];
  return {
    ...timeline,
    keysOf,
    band: (time: number) => at(time, { below: -20 }),
    lane: (time: number, index = 0) => at(time, { below: 22.5 + 20 * index }),
    times: (clip = 0) => keysOf(clip).map(({ time }) => time / SECOND),
    chosen: () =>
      editor.selection
        .getSelectedKeyframes()
        .map((one) => `${one.elementId}${one.propertyPath === 'opacity' ? 'o' : 'x'}${one.keyframeId}`),
  };
}

test('a click selects a diamond and seeks there; Shift takes a range, Ctrl takes away', async () => {
  const { editor, band, lane, chosen } = await open();
  await mouse.click(band(4));
  await mouse.click(band(1));
  expect([chosen(), editor.playback.getCurrentTime()]).toEqual([['Ao1', 'Ax1'], SECOND]);
  // The same keys of the other clip are others.
  expect(document.querySelectorAll('[aria-label="Select keyframe"][aria-pressed="true"]')).toHaveLength(3);
  await mouse.hold('Shift');
  await mouse.click(lane(3));
  await mouse.hold('Control');
  await mouse.click(lane(2));
  expect(chosen()).toEqual(['Ao1', 'Ax1', 'Ao3']);
  await mouse.hold(null);
  await mouse.click(band(0.06)); // above the marker of the clip's head
  expect(chosen()).toEqual(['Ao0']);
});

test('an edge is pulled where a diamond covers it, too', async () => {
  const { editor, band, times, chosen, clips } = await open(channel(0, 1, 5));
  await mouse.click(band(4));
  await mouse.drag(band(4.94), { x: -100 });
  await mouse.release();
  expect([clips(), times(), chosen()]).toEqual([['A 0–3', 'B 3–8'], [0, 1, 3], []]);
  editor.command.undo();
  await mouse.drag(band(0.06), { x: 50 });
  await mouse.release();
  expect(clips()).toEqual(['A 1–5', 'B 5–10']);
});

test("a drag moves this clip's selected keys with their curve, in one step, and no farther than its end", async () => {
  const curve = { segmentToNext: 'bezier', rightHandle: { dt: 96000, dv: 0 } } as const;
  const { editor, lane, times, keysOf, chosen } = await open({
    keys: [key(SECOND, 0, { id: '1', ...curve }), key(2 * SECOND, 1, { id: '2' })],
  });
  await mouse.hold('Control');
  for (const time of [1, 2, 6]) await mouse.click(lane(time));
  await mouse.hold(null);
  await mouse.drag(lane(2), { x: 160, y: 20 });
  await mouse.release();
  expect([times(0), times(1), chosen()]).toEqual([
    [4.2, 5],
    [1, 2],
    ['Ao1', 'Ao2', 'Bo1'],
  ]);
  expect(keysOf()[0]).toMatchObject(curve);
  editor.command.undo();
  expect([times(), editor.command.canUndo()]).toEqual([[1, 2], false]);
});

test('an unselected key is dragged with Ctrl too, and Escape gives a drag up', async () => {
  const { lane, times } = await open();
  await mouse.hold('Control');
  await mouse.drag(lane(3), { x: 50 });
  await mouse.release();
  await mouse.drag(lane(2), { x: 50 });
  cancelInteraction();
  await mouse.release();
  expect(times()).toEqual([0, 1, 2, 4]);
});

test('a rubber band selects over the lanes, with Ctrl besides; a click beside the keys lets go', async () => {
  const { lane, chosen } = await open();
  await mouse.drag(lane(0.5), { x: 70, y: 20 });
  await mouse.release();
  await mouse.hold('Control');
  await mouse.drag(lane(8.5), { x: -30 });
  await mouse.release();
  expect(chosen()).toEqual(['Ao1', 'Ax1', 'Ao2', 'Bo3']);
  await mouse.hold(null);
  await mouse.click(lane(4));
  expect(chosen()).toEqual([]);
});

test('one curve shapes all selected segments in one step, and a handle shows its work before the release', async () => {
  localStorage.setItem('graph-editor-presets', '[{"id":');
  const { editor, band, button, keysOf } = await open();
  const handles = () => [keysOf()[1]?.rightHandle, keysOf(0, 'transform.positionX')[0]?.rightHandle];
  await mouse.click(band(4));
  await mouse.click(band(1));
  await button('Open graph editor').click();
  await button('천천히 시작').click();
  const eased = [
    { dt: 96000, dv: 0 },
    { dt: 192000, dv: 0 },
  ];
  expect(handles()).toEqual(eased);

  await page.getByRole('tab', { name: '저장됨' }).click();
  await button('저장').click();
  await button('저장').click();
  await expect.element(button('Custom 2')).toBeVisible();
  await expect.element(button('Custom 1')).toHaveAttribute('aria-pressed', 'false');

  const box = document.querySelector('[data-handle="0"]')?.getBoundingClientRect() ?? new DOMRect();
  await mouse.drag({ x: box.x + box.width / 2, y: box.y + box.height / 2 }, { x: -60, y: -60 });
  expect(handles()[0]?.dv).toBeGreaterThan(0);
  await userEvent.keyboard('{Escape}');
  await mouse.release();
  await waitFor(() => expect(handles()).toEqual(eased));
  editor.command.undo();
  await nextFrame();
  expect([handles(), editor.command.canUndo()]).toEqual([[undefined, undefined], false]);
});
