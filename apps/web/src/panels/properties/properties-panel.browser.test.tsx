import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { makeGate } from '../../../testing/editor.ts';
import { key } from '../../../testing/keyframes.ts';
import { nextFrame } from '../../../testing/mouse.ts';
import { openPanel } from '../../../testing/properties-page.tsx';
import { clip } from '../../../testing/scenes.ts';
import { getElementKeyframes } from '../../model/animation/queries.ts';
import { buildTextElement } from '../../model/elements/builders.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import type { ElementParams } from '../../model/params/types.ts';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import { insertCaptionChunksAsTextTrack } from '../../transcription/insert-captions.ts';

const picture = (params: ElementParams = {}) => clip('image', [0, 5], { opacity: 0.5, ...params });

test('a value follows the drag and is one step of the history; Escape takes it back', async () => {
  const { editor, drag, release, params, numberOf } = await openPanel(picture());
  drag('불투명도', 10, 10);
  expect(params('opacity')).toEqual([0.5]);
  expect(editor.timeline.getPreviewTracks()?.main.elements[0]?.params.opacity).toBe(0.7);
  await expect.element(numberOf('불투명도')).toHaveTextContent('70%');
  release();
  expect(params('opacity')).toEqual([0.7]);
  editor.command.undo();
  expect([params('opacity'), editor.command.canUndo()]).toEqual([[0.5], false]);

  drag('불투명도', 30);
  document.dispatchEvent(new Event('pointerlockchange')); // all that the page hears of Escape
  expect(editor.timeline.isPreviewActive()).toBe(false);
  release();
  expect([params('opacity'), editor.command.canUndo()]).toEqual([[0.5], false]);
});

test('a click lets type a sum; leaving the number as it is changes nothing', async () => {
  const { editor, params, numberOf } = await openPanel(picture({ 'transform.scaleX': 1 / 3 }));
  await numberOf('불투명도').click();
  await userEvent.keyboard('2*30{Enter}');
  expect(params('opacity')).toEqual([0.6]);
  editor.command.undo();

  await numberOf('크기 X').click();
  await userEvent.keyboard('{Enter}');
  expect([params('transform.scaleX'), editor.command.canUndo()]).toEqual([[1 / 3], false]);
});

test('with keys, a change sets the key at the playhead; the last key leaves its value behind', async () => {
  const { editor, params, seek, numberOf, getElement } = await openPanel(picture());
  const key = page.getByRole('button', { name: '불투명도 키프레임 켜기/끄기' });
  const enter = async (text: string) => {
    await numberOf('불투명도').click();
    await userEvent.keyboard(`${text}{Enter}`);
  };
  const times = () =>
    (getElement().animations?.opacity as { keys: { time: number }[] } | undefined)?.keys.map(
      ({ time }) => time / TICKS_PER_SECOND,
    );
  await key.click();
  seek(2);
  await expect.element(key).toHaveAttribute('aria-pressed', 'false');
  await enter('100');
  expect([times(), params('opacity')]).toEqual([[0, 2], [0.5]]);
  seek(1);
  await expect.element(numberOf('불투명도')).toHaveTextContent('75%');

  await page.getByRole('button', { name: '이전 키프레임으로' }).click();
  expect(editor.playback.getCurrentTime()).toBe(0);
  await key.click();
  await page.getByRole('button', { name: '다음 키프레임으로' }).click();
  await key.click();
  expect([times(), params('opacity')]).toEqual([undefined, [1]]);
});

test('beneath a fade, a change is of the clip itself, and the fade leads to it', async () => {
  const keys = [key(0, 0, { id: 'tavo-anim-in-0' }), key(60000, 0.5, { id: 'tavo-anim-in-1' })];
  const faded = { ...picture(), animations: { opacity: { keys } } };
  const { params, numberOf, getElement } = await openPanel(faded);
  await expect.element(numberOf('불투명도')).toHaveTextContent('50%');
  await numberOf('불투명도').click();
  await userEvent.keyboard('80{Enter}');
  const shown = getElementKeyframes({ animations: getElement().animations }).map(({ value }) => value);
  expect([params('opacity'), shown]).toEqual([[0.8], [0, 0.8]]);
});

test('the key of a pair adds what is missing, then takes both', async () => {
  const { getElement } = await openPanel(picture());
  const animated = () => Object.keys(getElement().animations ?? {});
  const key = page.getByRole('button', { name: '위치 키프레임 켜기/끄기' });
  await key.click();
  expect(animated()).toEqual(['transform.positionX', 'transform.positionY']);
  await key.click();
  expect(animated()).toEqual([]);
});

test('a reset brings the defaults back in one step, but leaves animated values alone', async () => {
  const { editor, params } = await openPanel(picture({ 'transform.rotate': 30, 'crop.top': 0.2 }));
  const reset = page.getByRole('button', { name: '이 섹션 초기화' }).first();
  await page.getByRole('button', { name: '회전 키프레임 켜기/끄기' }).click();
  await reset.click();
  expect(params('transform.rotate', 'crop.top')).toEqual([30, 0]);
  await reset.click();
  editor.command.undo();
  expect(params('crop.top')).toEqual([0.2]);
});

test('the size changes both sides, in proportion', async () => {
  const { editor, drag, release, params, numberOf } = await openPanel(
    picture({ 'transform.scaleX': 0.5, 'transform.scaleY': 2 }),
  );
  drag('전체 크기', -100);
  release();
  expect(params('transform.scaleX', 'transform.scaleY')).toEqual([0.25, 1]);

  editor.command.undo();
  await numberOf('전체 크기').click();
  await userEvent.keyboard('100{Enter}'); // by way of 1 %, where both sides are as small as they can be
  expect(params('transform.scaleX', 'transform.scaleY')).toEqual([0.25, 1]);
});

test('a drag of a keyed value adds one key, however far the playhead moves meanwhile', async () => {
  const { drag, release, seek, getElement } = await openPanel(picture());
  await page.getByRole('button', { name: '불투명도 키프레임 켜기/끄기' }).click();
  drag('불투명도');
  for (const second of [1, 2, 3]) {
    seek(second);
    await nextFrame();
    document.dispatchEvent(new PointerEvent('pointermove', { movementX: 5, buttons: 1 }));
  }
  release();
  expect(getElement().animations?.opacity).toMatchObject({ keys: [{ value: 0.5 }, { value: 0.65 }] });
});

const title = () => ({ ...buildTextElement({ raw: {}, startTime: 0 }), id: 'title' }) as TrackElement;

test('a title shows whole syllables while it is typed, and is one step however the field is left', async () => {
  const { editor, params } = await openPanel(title());
  const shown = () => editor.timeline.getPreviewTracks()?.main.elements[0]?.params.content;
  const field = page.getByRole('textbox', { name: '내용' });
  await field.fill('안녕');
  expect([shown(), params('content')]).toEqual(['안녕', ['기본 텍스트']]);

  const element = field.element() as HTMLTextAreaElement;
  const compose = (type: string) =>
    element.dispatchEvent(new CompositionEvent(type, { bubbles: true, data: '' }));
  compose('compositionstart');
  await field.fill('안녕ㅎ');
  expect(shown()).toBe('안녕');
  await field.fill('안녕하');
  compose('compositionend');
  expect(shown()).toBe('안녕하');

  // A press on a surface that keeps the focus where it is, such as the ruler.
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect(params('content')).toEqual(['안녕하']);
  editor.command.undo();
  expect(params('content')).toEqual(['기본 텍스트']);
  await expect.element(field).toHaveValue('기본 텍스트');

  await field.fill('다시');
  editor.selection.clearSelection();
  await expect.poll(() => params('content')).toEqual(['다시']);
});

test('captions that land while a title is typed take neither its text nor the next keys', async () => {
  const { editor, params, undoAll } = await openPanel(title());
  const field = page.getByRole('textbox', { name: '내용' });
  await field.fill('긴');
  insertCaptionChunksAsTextTrack({ editor, captions: [{ text: '자막', startTime: 0, duration: 1 }] });
  await nextFrame();
  await userEvent.keyboard(' 제모{Backspace}목');
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect(params('content')).toEqual(['긴 제목']);
  expect(editor.scenes.getActiveScene().tracks.overlay).toHaveLength(1);
  expect([undoAll(), params('content')]).toEqual([2, ['기본 텍스트']]);
});

test('a font that arrives while a title is typed leaves the text as it is, and is taken back alone', async () => {
  const { editor, params } = await openPanel(title());
  const gate = makeGate();
  vi.spyOn(document.fonts, 'load').mockImplementation(() => gate.opened.then(() => []));
  onTestFinished(() => void vi.restoreAllMocks());
  await page.getByRole('button', { name: '글꼴' }).click();
  await page.getByRole('button', { name: 'Black Han Sans' }).click();
  await page.getByRole('textbox', { name: '내용' }).fill('새 제목');
  gate.open();
  await expect.poll(() => params('fontFamily')).toEqual(['Black Han Sans']);
  expect(editor.timeline.getPreviewTracks()?.main.elements[0]?.params.content).toBe('새 제목');
  editor.command.undo();
  expect([params('fontFamily'), params('content')]).toEqual([['Pretendard'], ['새 제목']]);
});

test('switches show what depends on them', async () => {
  const { params } = await openPanel(title());
  const width = page.getByTitle('외곽선 두께 — 끌어서');
  await expect.element(width).not.toBeInTheDocument();
  await page.getByRole('switch', { name: '외곽선' }).click();
  await expect.element(width).toBeInTheDocument();
  expect(params('stroke.enabled')).toEqual([true]);
});

test('a type remembers its tab', async () => {
  const { editor } = await openPanel(clip('video', [0, 5], {}, { mediaId: 'film' }));
  const tabs = page.getByRole('navigation');
  const tab = (name: string) => tabs.getByRole('button', { name, exact: true });
  await expect.element(tab('동영상')).toHaveAttribute('aria-pressed', 'true');
  await tab('오디오').click();
  editor.selection.clearSelection();
  await expect.element(page.getByText('여기는 비어 있어요')).toBeVisible();
  editor.selection.setSelectedElements({ elements: [{ trackId: 'main', elementId: 'video 0' }] });
  await expect.element(tab('오디오')).toHaveAttribute('aria-pressed', 'true');
});

test('a typed colour is kept at a press elsewhere; one that is left as it was is no step', async () => {
  const { params, undoAll } = await openPanel(title());
  const field = page.getByRole('textbox').nth(1);
  await field.click();
  await userEvent.keyboard('{Enter}');
  await field.fill('00ff00');
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect([params('color'), undoAll()]).toEqual([['#00ff00'], 1]);
});
