import { expect, onTestFinished, test } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import { waitFor } from '../../../../../tests/patience.ts';
import { asset } from '../../../testing/editor.ts';
import { key } from '../../../testing/keyframes.ts';
import { Mouse, nextFrame } from '../../../testing/mouse.ts';
import { imageFile } from '../../../testing/scenes.ts';
import { film, picture, row, scene, sound, soundRow } from '../../../testing/timeline.ts';
import { openTimeline } from '../../../testing/timeline-page.tsx';
import { listenForShortcuts } from '../../actions/key-listener.ts';
import { AddBookmarksCommand } from '../../editor/commands/bookmarks.ts';
import { hasFade } from '../../model/animation/audio-fades.ts';
import type { OverlayTrack } from '../../model/project/types.ts';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import { useTimelineStore } from './timeline-store.ts';

const mouse = new Mouse();

const manyClips = (count: number) =>
  scene(row('main', ...Array.from({ length: count }, (_, at) => picture(`${at}`, at * 4, at * 4 + 4))));

const playhead = () => page.getByRole('slider', { name: 'Timeline playhead' });
const leftOf = (element: Element) => element.getBoundingClientRect().left;

async function turnWheel(times: number, options: WheelEventInit) {
  const target = document.elementFromPoint(700, 300);
  const event = () => new WheelEvent('wheel', { bubbles: true, cancelable: true, ...options });
  for (let turn = 0; turn < times; turn++) expect(target?.dispatchEvent(event())).toBe(false);
  await nextFrame();
}

test('a zoom keeps the playhead in its place, and one frame zooms once', async () => {
  const { editor } = await openTimeline(manyClips(100));
  editor.playback.seek({ time: 8 * TICKS_PER_SECOND });
  const before = leftOf(playhead().element());
  await turnWheel(10, { ctrlKey: true, deltaY: -120 });
  const { zoomLevel } = editor.project.getTimelineViewState();
  expect(zoomLevel).toBeCloseTo(Math.exp(0.1), 6);
  expect(leftOf(playhead().element())).toBeCloseTo(before, -0.5);
});

test('only the clips in view are in the page, wherever one scrolls', async () => {
  const { button } = await openTimeline(manyClips(1000));
  await expect.element(button('0')).toBeVisible();
  expect(document.querySelectorAll('[data-track-id="main"] > button').length).toBeLessThan(20);
  await turnWheel(50, { shiftKey: true, deltaY: 1000 });
  // 50 steps of at most 40 pixels
  await expect.element(button('10')).toBeVisible();
  await expect.element(button('0')).not.toBeInTheDocument();
  const track = document.querySelector('[data-track-id="main"]');
  expect(leftOf(button('12').element()) - leftOf(track as Element)).toBeCloseTo(48 * 50 + 1.5, 0);
});

test('among many narrow clips one still sees which are hidden, where transitions are, and an opened one whole', async () => {
  const clips = Array.from({ length: 100 }, (_, at) =>
    film(`${at}`, at / 5, (at + 1) / 5, {
      hidden: at % 10 === 3,
      ...(at % 10 === 6 && { transitionOut: { type: 'dissolve', duration: TICKS_PER_SECOND / 10 } }),
      ...(at === 8 && { animations: { opacity: { keys: [key(0, 0)] } } }),
    }),
  );
  useTimelineStore.setState({ expandedElementIds: new Set(['8']) });
  onTestFinished(() => void useTimelineStore.setState({ expandedElementIds: new Set() }));
  const { button } = await openTimeline(scene(row('main', ...clips)));
  await expect.element(page.getByRole('button', { name: 'Select keyframe' })).toBeVisible();
  await expect.element(button('7')).not.toBeInTheDocument();
  const parts = (look: string) =>
    document.querySelector(`[data-track-id="main"] path.${look}`)?.getAttribute('d')?.match(/M/g)?.length;
  expect([parts('opacity-50'), parts('stroke-white')]).toEqual([10, 10]);
});

test('the arrow keys move the focused playhead by frames, within the timeline', async () => {
  const { editor } = await openTimeline(manyClips(1));
  const press = (key: string) =>
    playhead()
      .element()
      .dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  press('ArrowRight');
  press('ArrowRight');
  expect(editor.playback.getCurrentTime()).toBe(8000);
  for (let step = 0; step < 3; step++) press('ArrowLeft');
  expect(editor.playback.getCurrentTime()).toBe(0);

  onTestFinished(listenForShortcuts({ canPaste: () => false }));
  (playhead().element() as HTMLElement).focus();
  await userEvent.keyboard('{ArrowRight}');
  expect(editor.playback.getCurrentTime()).toBe(0); // the shortcut's own step, which nothing here takes
});

test('the view follows a playhead that a key sends out of it', async () => {
  const { editor, button } = await openTimeline(manyClips(100));
  editor.playback.seek({ time: 400 * TICKS_PER_SECOND });
  await expect.element(button('99')).toBeVisible();
  expect(leftOf(playhead().element())).toBeLessThan(1280);
});

test('what is held at the edge stays under the pointer while the view scrolls along', async () => {
  const { button, middleOf } = await openTimeline(manyClips(100));
  const tracks = button('5').element().closest('.overflow-auto') as Element;
  const edge = { x: tracks.getBoundingClientRect().right - 5, y: middleOf('5').y };
  const holdAtEdge = async (from: { x: number; y: number }) => {
    await mouse.drag(from, { x: edge.x - from.x });
    const before = tracks.scrollLeft;
    await waitFor(() => expect(tracks.scrollLeft).toBeGreaterThan(before + 100));
  };
  await holdAtEdge(middleOf('5'));
  const { left, right } = button('5').element().getBoundingClientRect();
  expect((left + right) / 2).toBeCloseTo(edge.x, -1);
  await mouse.release();
  const ruler = document.querySelector('[aria-label="Timeline ruler"]') as Element;
  const y = ruler.getBoundingClientRect().top + 5;
  await holdAtEdge({ x: edge.x - 200, y });
  expect(leftOf(playhead().element())).toBeCloseTo(edge.x, -2);
  await mouse.release();

  // A slow click means the place that was clicked.
  const before = tracks.scrollLeft;
  await mouse.moveTo({ x: edge.x, y });
  await mouse.press();
  for (let frame = 0; frame < 10; frame++) await nextFrame();
  await mouse.release();
  expect(tracks.scrollLeft).toBe(before);
});

test('a marker is dragged to another time, and a click on it seeks there', async () => {
  const { editor, at } = await openTimeline(manyClips(3));
  await editor.scenes.toggleBookmark({ time: 3 * TICKS_PER_SECOND });
  const { top } = page.getByRole('button', { name: '3.0초 마커' }).element().getBoundingClientRect();
  await mouse.drag({ x: at(3).x, y: top + 6 }, { x: 100 });
  await mouse.release();
  expect(editor.scenes.getActiveScene().bookmarks).toEqual([{ time: 5 * TICKS_PER_SECOND }]);
  await mouse.click({ x: at(5).x, y: top + 6 });
  expect(editor.playback.getCurrentTime()).toBe(5 * TICKS_PER_SECOND);

  // A span is a bar between the halves of its flag.
  const time = 5 * TICKS_PER_SECOND;
  await editor.scenes.updateBookmark({ time, updates: { duration: TICKS_PER_SECOND } });
  await nextFrame();
  const bar = page.getByRole('button', { name: '5.0초 마커' }).element().firstElementChild;
  expect(bar?.getBoundingClientRect()).toMatchObject({ left: at(5).x, width: 50, height: 12.5 });
});

test('of thousands of markers only those in sight are drawn, and the one that is edited', async () => {
  const { editor } = await openTimeline(manyClips(400));
  const times = Array.from({ length: 4000 }, (_, beat) => (beat * TICKS_PER_SECOND) / 2);
  editor.command.execute({ command: new AddBookmarksCommand(times) });
  const marker = (seconds: string) => page.getByRole('button', { name: `${seconds}초 마커`, exact: true });
  const count = () => document.querySelectorAll('[aria-label$="초 마커"]').length;
  await expect.element(marker('3.0')).toBeVisible();
  await marker('3.0').dblClick();
  await page.getByRole('textbox', { name: '메모' }).fill('후렴');
  editor.playback.seek({ time: 1500 * TICKS_PER_SECOND });
  await expect.element(marker('1500.0')).toBeVisible();
  expect(count()).toBeLessThan(100);
  await expect.element(page.getByRole('textbox', { name: '메모' })).toHaveFocus();

  // From far away, plain markers lie on top of each other, but one with a note is still found.
  await userEvent.keyboard('{Escape}{Escape}');
  for (let turn = 0; turn < 50; turn++) await turnWheel(1, { ctrlKey: true, deltaY: 120 });
  editor.playback.seek({ time: 0 });
  await expect.element(marker('3.0')).toBeInTheDocument();
  expect(count()).toBeLessThan(500);
});

test('a clip is as loud as its line is dragged, and one undo takes it back', async () => {
  const { editor, button } = await openTimeline(
    scene(row('main', picture('A', 0, 2)), { audio: [soundRow('sounds', sound('sound', 0, 8))] }),
  );
  const volume = () => editor.scenes.getActiveScene().tracks.audio[0]?.elements[0]?.params.volume;
  const line = page.getByTitle('끌어서 클립 볼륨 조절').element().getBoundingClientRect();
  await mouse.drag({ x: line.left + 50, y: line.top + 7 }, { y: -40 });
  expect(volume()).toBeUndefined();
  await expect.element(page.getByText('20.0 dB')).toBeVisible();
  await mouse.release();
  expect(volume()).toBe(20);
  await expect.element(button('sound')).toBeVisible();
  editor.command.undo();
  expect(volume()).toBeUndefined();
});

test('the volume line stays on its clip when another one on the row is opened', async () => {
  const keyed = { ...sound('keyed', 0, 4), animations: { volume: { keys: [key(0, 0)] } } };
  const { button } = await openTimeline(
    scene(row('main', picture('A', 0, 2)), { audio: [soundRow('sounds', keyed, sound('plain', 5, 9))] }),
  );
  const boxes = () => [button('plain'), page.getByTitle('끌어서 클립 볼륨 조절')].map(boxOf);
  const boxOf = (one: Locator) => one.element().getBoundingClientRect();
  const [clip, line] = boxes();
  useTimelineStore.getState().toggleElementExpanded('keyed');
  await waitFor(() =>
    expect(boxes()).toMatchObject([{ height: (clip?.height ?? 0) + 20 }, { top: line?.top }]),
  );
});

/** Drags are the browser's own: what the panel sees of one are its events. */
function dragTo(
  { x: clientX, y: clientY }: { x: number; y: number },
  { dataTransfer = new DataTransfer(), end = 'drop' } = {},
) {
  const target = page.getByRole('region', { name: 'Timeline' }).element();
  const options = { bubbles: true, cancelable: true, dataTransfer, clientX, clientY };
  for (const type of ['dragenter', 'dragover', end]) target.dispatchEvent(new DragEvent(type, options));
}

test('an asset lands on the row under the pointer, or opens one where it does not fit', async () => {
  const photo = asset({ id: 'photo', name: 'photo.png', type: 'image', url: 'data:,' });
  const above = row('above', picture('P', 0, 2)) as OverlayTrack;
  const tracks = scene(row('main', picture('A', 0, 5)), { overlay: [above] });
  const { editor, clips, at } = await openTimeline(tracks, [photo]);
  const { dragSource } = editor.timeline;
  const drop = (place: { x: number; y: number }, end?: string) => {
    const dragData = { type: 'media', id: 'photo', name: 'photo.png', mediaType: 'image' } as const;
    dragSource.begin({ dataTransfer: new DataTransfer(), dragData });
    dragTo(place, { end });
    dragSource.end();
  };
  const added = () => clips().map((line) => line.replace(/[\w-]{36}/g, 'new'));

  drop(at(4, { below: -70 }));
  expect(added()).toEqual(['above:P 0–2', 'above:new 4–9', 'A 0–5']);
  drop(at(3, { below: -10 }));
  expect(added()).toEqual(['above:P 0–2', 'above:new 4–9', 'new:new 3–8', 'A 0–5']);
  editor.command.undo();
  const before = ['above:P 0–2', 'above:new 4–9', 'A 0–5'];
  expect(added()).toEqual(before);

  const line = page.getByTestId('drop-line');
  drop(at(3, { below: -10 }), 'dragover');
  await expect.element(line).toBeInTheDocument();
  drop(at(3, { below: -10 }), 'dragend'); // Escape
  await expect.element(line).not.toBeInTheDocument();
  expect(added()).toEqual(before);
});

test('files from outside become clips at the playhead, each where there is room', async () => {
  const { editor, clips, at } = await openTimeline(scene(row('main')));
  const dataTransfer = new DataTransfer();
  for (const _ of [1, 2]) dataTransfer.items.add(await imageFile(16, 9, () => {}));
  dragTo(at(5), { dataTransfer });
  await waitFor(() => expect(clips()).toHaveLength(2));
  expect(clips().map((line) => line.replace(/[\w-]{36}/g, 'new'))).toEqual(['new:new 0–5', 'new 0–5']);
  expect(editor.media.getAssets()).toHaveLength(2);
});

test('the menu of a clip groups the selected ones; a later click selects them together', async () => {
  const { editor, selected, middleOf } = await openTimeline(manyClips(3));
  await mouse.click(middleOf('0'));
  await mouse.hold('Shift');
  await mouse.click(middleOf('1'));
  await mouse.hold(null);
  await mouse.click(middleOf('1'), 'right');
  await page.getByRole('menuitem', { name: '그룹으로 묶기 (2개)' }).click();
  editor.selection.clearSelection();
  await waitFor(() => expect(document.querySelector('[role="menu"]')).toBeNull());
  await mouse.click(middleOf('1'));
  expect(selected()).toEqual(['1', '0']);
});

test('the toolbar freezes the frame under the playhead; the menu fades the sound at the chosen end', async () => {
  const { editor, button, clips, at } = await openTimeline(scene(row('main', film('A', 2, 8))));
  editor.playback.seek({ time: 4 * TICKS_PER_SECOND });
  await button('정지 프레임 (재생 헤드에서 3초)').click();
  expect(clips().map((line) => line.replace(/[\w-]{36}/, 'new'))).toEqual(['A 2–4', 'new 4–7', 'new 7–11']);

  await mouse.click(at(3), 'right');
  await page.getByRole('menuitem', { name: '오디오 페이드' }).click();
  await page.getByRole('menuitem', { name: '0.5초' }).last().click();
  const [element] = editor.scenes.getActiveScene().tracks.main.elements;
  const sides = (['in', 'out'] as const).filter((side) => element && hasFade({ element, side }));
  expect(sides).toEqual(['out']);
});
