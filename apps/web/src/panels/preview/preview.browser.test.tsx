import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { key } from '../../../testing/keyframes.ts';
import { filmFile, readNumber } from '../../../testing/media.ts';
import { Mouse, nextFrame, type Place } from '../../../testing/mouse.ts';
import { clip, imageFile, mediaAsset, sceneTracks } from '../../../testing/scenes.ts';
import { show } from '../../../testing/view.tsx';
import { EditorCore } from '../../editor/core.ts';
import { cancelInteraction } from '../../lib/cancel-registry.ts';
import { getElementKeyframes } from '../../model/animation/queries.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import type { ElementParams } from '../../model/params/types.ts';
import type { MediaAsset } from '../../model/project/types.ts';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import type { PreviewOverlayInstance } from '../../model/timeline/preview-overlays.ts';
import { renderQueue } from '../../render/render-queue.ts';
import { TooltipProvider } from '../../ui/tooltip.tsx';
import { PreviewPanel } from './preview-panel.tsx';

const mouse = new Mouse();
let mediaAssets: MediaAsset[];

beforeAll(async () => {
  const photo = await imageFile(400, 200, (context) => context.fillRect(0, 0, 400, 200));
  mediaAssets = [
    mediaAsset('photo', photo, { width: 400, height: 200 }),
    mediaAsset('film', await filmFile({ frames: 60 }), { width: 320, height: 180 }),
  ];
});

/** A picture of 400 × 200 canvas pixels. */
const photo = (id: string, x: number, y: number, more: ElementParams = {}) => {
  const scale = 400 / 1920;
  const place = { 'transform.positionX': x, 'transform.positionY': y };
  const params = { 'transform.scaleX': scale, 'transform.scaleY': scale, ...place, ...more };
  return clip('image', [0, 2], params, { id, mediaId: 'photo' });
};

/** A canvas of 1920 × 1080 at half its size. */
const openPreview = (...clips: TrackElement[]) => openPreviewWith([], ...clips);

async function openPreviewWith(overlays: readonly PreviewOverlayInstance[], ...clips: TrackElement[]) {
  await page.viewport(1000, 720);
  EditorCore.reset();
  const editor = EditorCore.getInstance();
  await editor.project.createNewProject({ name: 'Test' });
  editor.media.setAssets({ assets: mediaAssets });
  editor.timeline.updateTracks(sceneTracks([], ...clips.map((one) => [one])));
  const close = show(
    <TooltipProvider>
      <div style={{ width: 978, height: 660 }}>
        <PreviewPanel overlayControls={[]} overlayInstances={overlays} onOverlayVisibilityChange={() => {}} />
      </div>
    </TooltipProvider>,
  );
  const surface = page.getByRole('application', { name: 'Preview canvas' });
  await expect.element(surface).toBeVisible();
  await expect.poll(() => document.querySelector('canvas')?.getBoundingClientRect().width).toBe(960);
  const params = (id: string) => {
    const { tracks } = editor.scenes.getActiveScene();
    const all = tracks.overlay.flatMap(({ elements }): readonly TrackElement[] => elements);
    return all.find((one) => one.id === id)?.params ?? {};
  };
  return {
    editor,
    params,
    close,
    /** Where a canvas point, counted from the middle, is on the screen. */
    at: (x: number, y: number): Place => {
      const { left, top, width, height } = surface.element().getBoundingClientRect();
      return { x: left + width / 2 + x / 2, y: top + height / 2 + y / 2 };
    },
    select: (...ids: string[]) =>
      editor.selection.setSelectedElements({
        elements: ids.map((elementId) => ({
          elementId,
          trackId: editor.timeline.findTrackIdForElement({ elementId }) ?? '',
        })),
      }),
    selected: () => editor.selection.getSelectedElements().map(({ elementId }) => elementId),
    place: (id: string) => [params(id)['transform.positionX'], params(id)['transform.positionY']],
    guides: () =>
      [...document.querySelectorAll<HTMLElement>('[data-snap-line]')].map((line) => line.dataset.snapLine),
  };
}

test('a dragged picture snaps to the middle; with Shift it moves freely', async () => {
  const { editor, at, place, guides } = await openPreview(photo('A', 0, 0));
  await mouse.drag(at(0, 0), { x: 3 });
  expect(guides()).toContain('vertical');
  await mouse.release();
  expect([place('A'), guides()]).toEqual([[0, 0], []]);
  await mouse.hold('Shift');
  await mouse.drag(at(0, 0), { x: 3 });
  expect(guides()).toEqual([]);
  await mouse.release();
  await mouse.hold(null);
  expect(place('A')).toEqual([6, 0]);
  editor.command.undo();
  expect(place('A')).toEqual([0, 0]);
});

test('a click takes the topmost clip, a drag the selected one with all others that are selected', async () => {
  const { at, select, selected, place } = await openPreview(
    photo('low', 0, 0),
    photo('high', 100, 0),
    photo('aside', -600, 300),
  );
  select('low', 'aside');
  await mouse.drag(at(50, 0), { x: 100, y: 50 });
  await mouse.release();
  expect([place('low'), place('high'), place('aside')]).toEqual([
    [200, 100],
    [100, 0],
    [-400, 400],
  ]);
  expect(selected()).toEqual(['low', 'aside']);
  await mouse.click(at(150, 50));
  expect(selected()).toEqual(['high']);
  // Dragging empty ground changes nothing, a click there selects nothing.
  await mouse.drag(at(700, -400), { x: 30 });
  await mouse.release();
  expect(selected()).toEqual(['high']);
  await mouse.click(at(700, -400));
  expect(selected()).toEqual([]);
});

test('a turned picture is taken only where it is seen; Escape puts it back', async () => {
  const { editor, at, selected, place, guides } = await openPreview(
    photo('A', 0, 0, { 'transform.rotate': 90 }),
  );
  await mouse.click(at(150, 0));
  expect(selected()).toEqual([]);
  await mouse.drag(at(0, 150), { x: 200, y: 100 });
  expect([selected(), editor.timeline.isPreviewActive()]).toEqual([['A'], true]);
  expect(cancelInteraction()).toBe(true);
  await mouse.moveBy({ x: 50 });
  await mouse.release();
  expect([place('A'), guides(), editor.command.canUndo(), selected()]).toEqual([[0, 0], [], false, ['A']]);
});

test.each([
  ['a corner scales both ways', {}, [200, 100], [80, 40], [360 / 1920, 360 / 1920].map((s) => s * 2)],
  ['the right edge widens', {}, [200, 0], [40, 0], [560 / 1920, 400 / 1920]],
  ['past the middle an edge mirrors', {}, [200, 0], [-170, 0], [-280 / 1920, 400 / 1920]],
  [
    'the right edge of a turned picture lies below',
    { 'transform.rotate': 90 },
    [0, 200],
    [0, 40],
    [560 / 1920, 400 / 1920],
  ],
  [
    'a mirrored picture has its right edge at the left',
    { 'transform.scaleX': -400 / 1920 },
    [-200, 0],
    [-40, 0],
    [-560 / 1920, 400 / 1920],
  ],
])('%s', async (_name, more, from, by, expected) => {
  const { editor, at, select, params, place } = await openPreview(photo('A', 37, 21, more));
  select('A');
  await mouse.hold('Shift');
  await mouse.drag(at(37 + (from[0] ?? 0), 21 + (from[1] ?? 0)), { x: by[0], y: by[1] });
  await mouse.release();
  await mouse.hold(null);
  expect(params('A')['transform.scaleX']).toBeCloseTo(expected[0] ?? 0, 2);
  expect(params('A')['transform.scaleY']).toBeCloseTo(expected[1] ?? 0, 2);
  expect(place('A')).toEqual([37, 21]);
  editor.command.undo();
  expect(editor.command.canUndo()).toBe(false);
});

test('a dragged corner takes the place of the keys of the size, and of no others', async () => {
  const keys = (value: number) => ({ keys: [key(0, value)] });
  const size = keys(400 / 1920);
  const animations = { 'transform.scaleX': size, 'transform.scaleY': size, opacity: keys(1) };
  const { editor, at, select } = await openPreview({ ...photo('A', 0, 0), animations });
  select('A');
  await mouse.drag(at(200, 100), { x: 80, y: 40 });
  await mouse.release();
  const [scaled] = editor.scenes.getActiveScene().tracks.overlay[0]?.elements ?? [];
  expect(scaled?.animations).toEqual({ opacity: animations.opacity });
});

test('a corner dragged within an entrance changes the size to which that leads', async () => {
  const size = 400 / 1920;
  const entrance = [key(0, 0.5 * size, { id: 'tavo-anim-in-0' }), key(60000, size, { id: 'tavo-anim-in-1' })];
  const animations = { 'transform.scaleX': { keys: entrance }, 'transform.scaleY': { keys: entrance } };
  const { editor, at, select, params } = await openPreview({ ...photo('A', 0, 0), animations });
  select('A');
  await mouse.hold('Shift');
  await mouse.drag(at(100, 50), { x: 30, y: 15 });
  await mouse.release();
  await mouse.hold(null);
  expect(params('A')['transform.scaleX']).toBeCloseTo(1.6 * size, 2);
  const [scaled] = editor.scenes.getActiveScene().tracks.overlay[0]?.elements ?? [];
  const sizes = getElementKeyframes({ animations: scaled?.animations }).map(
    ({ value }) => Number(value) / size,
  );
  expect(sizes.slice(0, 2)).toEqual([expect.closeTo(0.8, 1), expect.closeTo(1.6, 1)]);
});

test('a picture scaled to nothing can be pulled open again', async () => {
  const nothing = { 'transform.scaleX': 0, 'transform.scaleY': 0 };
  const { at, select, params } = await openPreview(photo('A', 0, 0, nothing));
  select('A');
  await mouse.hold('Shift');
  await mouse.drag(at(0, 0), { y: 100 });
  await mouse.release();
  await mouse.hold(null);
  expect(params('A')['transform.scaleY']).toBeCloseTo(400 / 960, 2);
  expect(params('A')['transform.scaleX']).toBe(0.01);
});

const title = (params: ElementParams) =>
  clip('text', [0, 2], { content: '제목', fontFamily: 'Arial', fontSize: 10, ...params }, { id: 'T' });

test('a text that stands beside its position is scaled about its own middle too', async () => {
  const { editor, select, params } = await openPreview(title({ textAlign: 'left' }));
  const boxOf = () => document.querySelector('[aria-hidden] svg')?.getBoundingClientRect() ?? new DOMRect();
  select('T');
  await nextFrame();
  const { x, y, width, height } = boxOf();
  await mouse.hold('Shift');
  await mouse.drag({ x: x + width, y: y + height }, { x: width / 2, y: height / 2 });
  await mouse.release();
  await mouse.hold(null);
  const box = boxOf();
  expect(params('T')['transform.scaleX']).toBeCloseTo(2, 1);
  expect([box.x + box.width / 2, box.y + box.height / 2]).toEqual([
    expect.closeTo(x + width / 2, 0),
    expect.closeTo(y + height / 2, 0),
  ]);
  editor.command.undo();
  expect(params('T')['transform.positionX']).toBeUndefined();
});

test('a text is typed on the picture and is one step, also when the film starts', async () => {
  const { editor, at, params, close } = await openPreview(title({}));
  const field = page.getByRole('textbox', { name: '텍스트 편집' });
  const open = () => userEvent.dblClick(page.getByRole('application'), { position: { x: 480, y: 270 } });
  await open();
  await userEvent.keyboard('하나{Enter}둘');
  expect(params('T').content).toBe('제목');
  await mouse.click(at(-800, -400));
  expect([params('T').content, field.elements().length]).toEqual(['하나\n둘', 0]);
  editor.command.undo();
  expect([params('T').content, editor.command.canUndo()]).toEqual(['제목', false]);

  await open();
  await userEvent.keyboard('{Escape}');
  await expect.element(field).not.toBeInTheDocument();
  expect(editor.command.canUndo()).toBe(false);

  await open();
  await userEvent.keyboard('셋');
  editor.playback.play();
  editor.playback.pause();
  expect(params('T').content).toBe('셋');
  await expect.element(field).not.toBeInTheDocument();

  // A press on a surface that keeps the focus where it is, such as the ruler or a trim handle.
  await open();
  await userEvent.keyboard('바깥');
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect([params('T').content, document.activeElement]).toEqual(['바깥', document.body]);
  await expect.element(field).not.toBeInTheDocument();

  await open();
  await userEvent.keyboard('넷');
  close();
  expect(params('T').content).toBe('넷');
});

test('what lands while a text is typed on the picture takes neither the text nor the field', async () => {
  const { editor, params, select, selected } = await openPreview(title({}), photo('A', 600, 300));
  select('T');
  await userEvent.dblClick(page.getByRole('application'), { position: { x: 480, y: 270 } });
  await userEvent.keyboard('긴 제목');
  const { timeline } = editor;
  const trackId = timeline.findTrackIdForElement({ elementId: 'T' }) ?? '';
  timeline.duplicateElements({ elements: [{ trackId, elementId: 'A' }] });
  const patch = { params: { color: '#ff0000' } };
  timeline.updateElements({ updates: [{ trackId, elementId: 'T', patch }] });
  expect(selected()).toEqual(['T']);
  await userEvent.keyboard('{Backspace}목');
  await userEvent.keyboard('{Escape}');
  expect(params('T')).toMatchObject({ content: '긴 제목', color: '#ff0000' });
  editor.command.undo();
  expect(params('T')).toMatchObject({ content: '제목', color: '#ff0000' });
});

test('the wheel zooms with Ctrl and pans what is larger than the panel; so does the middle button', async () => {
  const { at, guides } = await openPreview(photo('A', 0, 0));
  const surface = page.getByRole('application').element();
  const wheel = (deltaY: number, ctrlKey = false) => {
    const event = new WheelEvent('wheel', { deltaY, ctrlKey, bubbles: true, cancelable: true });
    surface.dispatchEvent(event);
    return event.defaultPrevented;
  };
  const picture = () => document.querySelector('canvas')?.getBoundingClientRect() ?? new DOMRect();
  expect(wheel(100)).toBe(false);
  expect([wheel(-100, true), wheel(-100, true)]).toEqual([true, true]);
  await expect.poll(() => picture().width).toBeCloseTo(960 * Math.exp(0.1), 1);

  const { x } = picture();
  await mouse.moveTo(at(0, 0));
  await mouse.press('middle');
  await mouse.moveBy({ x: 20 });
  await mouse.release();
  expect([picture().x, guides()]).toEqual([expect.closeTo(x + 20, 1), []]);
  await userEvent.click(surface, { button: 'right' });
  await page.getByRole('menuitem', { name: '화면에 맞추기' }).click();
  await expect.poll(() => picture().width).toBe(960);
});

test('the canvas shows the frame at the playhead, and draws no frame twice', async () => {
  const film = clip('video', [0, 2], {}, { id: 'film', mediaId: 'film' });
  const { editor } = await openPreview(film);
  const shown = () => readNumber(document.querySelector('canvas') as HTMLCanvasElement);
  const seek = (seconds: number) => editor.playback.seek({ time: Math.round(seconds * TICKS_PER_SECOND) });
  seek(0.5);
  await expect.poll(shown).toBe(15);
  let next = 0.5;
  const drawsAfterSeek = async () => {
    let draws = 0;
    const stop = renderQueue.onFinished(() => draws++);
    next = next === 0.5 ? 0.51 : 0.5;
    seek(next);
    await nextFrame();
    await nextFrame();
    stop();
    return draws;
  };
  // The thumbnail of a save may come in between, once.
  await expect.poll(async () => (await drawsAfterSeek()) + (await drawsAfterSeek())).toBe(0);
  // At the very end the last frame stays.
  seek(2);
  await expect.poll(shown).toBe(59);
  // A picture of another time goes over the same canvas.
  await editor.renderer.renderFrameDataUrl({ time: 0 });
  await expect.poll(shown).toBe(59);
});

test('a font that arrives late is seen by itself', async () => {
  const { select } = await openPreview(title({ content: '늦은 글꼴', fontFamily: 'Late' }));
  select('T');
  const look = () => ({
    picture: document.querySelector('canvas')?.toDataURL(),
    boxWidth: document.querySelector('[aria-hidden] svg')?.getBoundingClientRect().width,
  });
  const drawn = new Promise<void>((resolve) => {
    onTestFinished(renderQueue.onFinished((user) => user === 'preview' && resolve()));
  });
  await renderQueue.run('thumbnail', async () => {});
  await drawn;
  const before = look();
  const file = new URL(
    '../../../../../node_modules/pretendard/dist/web/static/woff2/Pretendard-Black.woff2',
    import.meta.url,
  );
  const face = new FontFace('Late', `url(${file})`);
  document.fonts.add(face);
  onTestFinished(() => void document.fonts.delete(face));
  await face.load();
  await expect.poll(() => look().picture).not.toBe(before.picture);
  await expect.poll(() => look().boxWidth).not.toBe(before.boxWidth);
});

test('what the page lays over the picture stands on it, in the panel or in a corner', async () => {
  const piece = (id: string, mount: PreviewOverlayInstance['mount']): PreviewOverlayInstance => ({
    id,
    mount,
    render: () => <div id={id} style={{ minWidth: 50, minHeight: 20, height: '100%' }} />,
  });
  await openPreviewWith([
    piece('picture', { kind: 'scene' }),
    piece('beside', { kind: 'scene', x: 30 }),
    piece('panel', { kind: 'viewport' }),
    piece('second', { kind: 'hud', anchor: 'bottom-left', order: 1 }),
    piece('lowest', { kind: 'hud', anchor: 'bottom-left', order: 0 }),
  ]);
  const panel = page.getByRole('application').element().getBoundingClientRect();
  const boxOf = (id: string) => {
    const { left, bottom, width, height } =
      document.getElementById(id)?.getBoundingClientRect() ?? new DOMRect();
    return { left: left - panel.left, up: panel.bottom - bottom, width, height };
  };
  const below = (panel.height - 540) / 2;
  expect(boxOf('picture')).toEqual({ left: 0, up: below, width: 960, height: 540 });
  expect(boxOf('beside')).toMatchObject({ left: 30, width: 50, height: 20 });
  expect(boxOf('panel')).toEqual({ left: 0, up: 0, width: panel.width, height: panel.height });
  expect(boxOf('lowest')).toEqual({ left: 8, up: 8, width: 50, height: 20 });
  expect(boxOf('second')).toEqual({ left: 8, up: 34, width: 50, height: 20 });
});

test('a typed time moves the playhead; one that cannot be read stays to be mended', async () => {
  const { editor } = await openPreview(photo('A', 0, 0));
  await page.getByTitle('Click to edit time').click();
  const field = page.getByRole('textbox', { name: 'Edit time' });
  await field.fill('soon');
  await userEvent.keyboard('{Enter}');
  await expect.element(field).toBeInvalid();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByTitle('Click to edit time')).toHaveTextContent('00:00:00:00');
  await page.getByTitle('Click to edit time').click();
  await field.fill('1:15');
  await userEvent.keyboard('{Enter}');
  expect(editor.playback.getCurrentTime()).toBe(1.5 * TICKS_PER_SECOND);
});

test('another picture size is one step and starts at fit', async () => {
  const { editor } = await openPreview(photo('A', 0, 0));
  const size = () => editor.project.getActive().settings.canvasSize;
  await page.getByRole('combobox', { name: '영상 비율' }).click();
  await page.getByRole('option', { name: '직접 입력…' }).click();
  await page.getByRole('spinbutton', { name: '가로' }).fill('721');
  await page.getByRole('spinbutton', { name: '세로' }).fill('481');
  await expect.element(page.getByRole('dialog')).toHaveTextContent('→ 720×480');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('combobox', { name: '영상 비율' })).toHaveTextContent('720×480');
  expect(size()).toEqual({ width: 720, height: 480 });
  editor.command.undo();
  expect(size()).toEqual({ width: 1920, height: 1080 });
});

test('a frame goes to the library once, under the name of its file', async () => {
  await openPreview(photo('A', 0, 0));
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json({}));
  onTestFinished(() => fetch.mockRestore());
  const uploads = () => fetch.mock.calls.filter(([address]) => address === '/api/uploads/editor');
  const menu = page.getByRole('button', { name: '컷 추출' });
  await menu.click();
  await page.getByRole('menuitem', { name: 'TAVO 라이브러리에 저장' }).click();
  await expect.poll(uploads).toHaveLength(1);
  const sent = await new Response(uploads()[0]?.[1]?.body).json();
  expect([sent.name, sent.data_url.slice(0, 22)]).toEqual(['Test-00-00-00-00', 'data:image/png;base64,']);
  await expect.element(menu).toBeEnabled();
  expect(uploads()).toHaveLength(1);
});

test('while the graphics card is lost the preview says so, and then shows its picture again', async () => {
  await openPreview(photo('A', 0, 0));
  const canvas = document.querySelector('canvas');
  const card = canvas?.getContext('webgl2')?.getExtension('WEBGL_lose_context');
  const message = page.getByRole('status').filter({ hasText: '그래픽 장치와 연결이 끊겼어요' });
  const lost = new Promise((resolve) => canvas?.addEventListener('webglcontextlost', resolve));
  card?.loseContext();
  await lost;
  await expect.element(message).toBeVisible();
  card?.restoreContext();
  await expect.element(message).not.toBeInTheDocument();
});
