/*
 * Drives the mounted preview and properties panel with mouse and keyboard, and checks the masks
 * stored in the editor, the handles on the screen and the rendered pixels. Each test begins with
 * open, which resets the editor and returns helpers tied to that fresh state. Places are mostly
 * given in canvas pixels from the middle and turned into screen places by at, while drags are
 * given in screen pixels, each worth two on the canvas.
 */
import { beforeAll, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Mouse, nextFrame, type Place } from '../../../../testing/mouse.ts';
import { clip, imageFile, mediaAsset, sceneTracks } from '../../../../testing/scenes.ts';
import { show } from '../../../../testing/view.tsx';
import { EditorCore } from '../../../editor/core.ts';
import { cancelInteraction } from '../../../lib/cancel-registry.ts';
import { plus, turn } from '../../../lib/points.ts';
import type { ImageElement } from '../../../model/elements/types.ts';
import type { FreeformPathPoint, StoredMaskParams } from '../../../model/masks/types.ts';
import type { ElementParams } from '../../../model/params/types.ts';
import type { MediaAsset } from '../../../model/project/types.ts';
import { CanvasRenderer } from '../../../render/canvas-renderer.ts';
import { renderQueue } from '../../../render/render-queue.ts';
import { TooltipProvider } from '../../../ui/tooltip.tsx';
import { PropertiesPanel } from '../../properties/properties-panel.tsx';
import { usePropertiesStore } from '../../properties/properties-store.ts';
import { PreviewPanel } from '../preview-panel.tsx';

const SIZE = { width: 1920, height: 1080 };
const REF = { trackId: 'main', elementId: 'photo' };
const mouse = new Mouse();
let photo: MediaAsset;

beforeAll(async () => {
  const file = await imageFile(1920, 1080, (context) => {
    // One solid colour lets readDrawn tell the picture from the background by the red channel
    // alone.
    context.fillStyle = 'red';
    context.fillRect(0, 0, 1920, 1080);
  });
  photo = mediaAsset('photo', file, SIZE);
});

const middleOf = (element: Element): Place => {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
};

/** A picture that fills the canvas, seen at half its size, beside its masks tab. */
async function open(mask?: { type: string; params?: StoredMaskParams }, params: ElementParams = {}) {
  await page.viewport(1280, 720);
  // Without a reset, masks, selection and undo steps of the test before would leak into this one
  // and spoil countSteps.
  EditorCore.reset();
  const editor = EditorCore.getInstance();
  await editor.project.createNewProject({ name: 'Test' });
  editor.media.setAssets({ assets: [photo] });
  // The mask is spread last, so its own params replace the empty ones. Without a mask the clip
  // gets undefined here, not an empty list.
  const masks = mask && [{ id: 'mask', params: {}, ...mask }];
  editor.timeline.updateTracks(
    sceneTracks([clip('image', [0, 2], params, { id: 'photo', mediaId: 'photo', masks })]),
  );
  editor.selection.setSelectedElements({ elements: [REF] });
  usePropertiesStore.getState().setActiveTab({ elementType: 'image', tabId: 'masks' });
  show(
    <TooltipProvider>
      <div style={{ display: 'grid', gridTemplate: '660px / 978px 300px' }}>
        <PreviewPanel overlayControls={[]} overlayInstances={[]} onOverlayVisibilityChange={() => {}} />
        <PropertiesPanel />
      </div>
    </TooltipProvider>,
  );
  // Layout settles after mounting. The middle measured below, and the halving in at, hold only
  // once the canvas of 1920 is shown 960 wide.
  await expect.poll(() => document.querySelector('canvas')?.getBoundingClientRect().width).toBe(960);
  const middle = middleOf(page.getByRole('application', { name: 'Preview canvas' }).element());
  // Looked up on each call, so that a test sees the clip as the latest edit left it.
  const element = () => editor.timeline.getElementByRef(REF) as ImageElement;
  const values = () => element().masks?.[0]?.params ?? {};
  return {
    editor,
    element,
    values,
    path: () => values().path as readonly FreeformPathPoint[],
    /** Where a canvas point, counted from the middle, is on the screen. */
    at: (x: number, y: number): Place => plus(middle, { x: x / 2, y: y / 2 }),
    // Counts by undoing all there is and redoing as many steps, which leaves the editor at the
    // state it had. Steps that were already undone before the call are not counted.
    countSteps: () => {
      let steps = 0;
      for (; editor.command.canUndo(); steps++) editor.command.undo();
      for (let step = 0; step < steps; step++) editor.command.redo();
      return steps;
    },
    /** Says of places on the screen whether the picture is drawn there. */
    readDrawn: () =>
      renderQueue.run('snapshot', async () => {
        const node = editor.renderer.getRenderTree();
        if (!node) throw new Error('No tree');
        // As large as the canvas on the screen, so that one pixel here stands for one screen
        // pixel.
        const targetCanvas = new OffscreenCanvas(960, 540);
        const renderer = new CanvasRenderer({
          width: 960,
          height: 540,
          fps: { numerator: 30, denominator: 1 },
        });
        await renderer.renderToCanvas({ node, time: 0, targetCanvas });
        const context = targetCanvas.getContext('2d');
        // The middle of the screen canvas is pixel 480, 270 of the rendered one. A place outside
        // it reads as 0 and so counts as not drawn.
        return ({ x, y }: Place) =>
          (context?.getImageData(x - middle.x + 480, y - middle.y + 270, 1, 1).data[0] ?? 0) > 128;
      }),
  };
}

const handles = () => [...document.querySelectorAll('[data-mask-handles] button')];
const field = (name: string) => page.getByRole('textbox', { name, exact: true });

async function type(name: string, text: string) {
  await field(name).click();
  await userEvent.keyboard(`${text}{Enter}`);
}

test('the menu shows a mask under the pointer, and keeps only the one that is chosen', async () => {
  const { editor, element, values, countSteps, at } = await open();
  // The hovered shape lives only in the preview tracks; this is undefined when no preview is going
  // on.
  const shown = () =>
    (editor.timeline.getPreviewTracks()?.main.elements[0] as ImageElement | undefined)?.masks?.[0]?.type;
  const item = (name: string) => page.getByRole('menuitem', { name, exact: true });
  await page.getByRole('button', { name: '마스크 추가' }).last().click();
  await item('원').hover();
  await item('하트').hover();
  expect(shown()).toBe('heart');
  // Leaving the menu for the canvas has to drop the preview without leaving a step in the history.
  await mouse.moveTo(at(0, 0));
  expect([shown(), countSteps()]).toEqual([undefined, 0]);
  await item('사각형').click();
  // The new rectangle is a square on the canvas: 0.3375 × 1920 and 0.6 × 1080 are both 648.
  expect([values(), countSteps()]).toMatchObject([{ width: expect.closeTo(0.3375, 6), height: 0.6 }, 1]);
  await expect.element(page.getByRole('button', { name: '마스크 추가' })).toBeDisabled();

  await page.getByRole('button', { name: '사각형 마스크 지우기' }).click();
  expect([element().masks, item('원').query()]).toEqual([[], null]);
  await page.getByRole('button', { name: '마스크 추가' }).first().click();
  await item('별').hover();
  await userEvent.keyboard('{ArrowUp}');
  await expect.element(item('마름모')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  expect(element().masks).toMatchObject([{ type: 'diamond' }]);
});

test('a dragged edge is one step and shows in the fields; Escape, a lost pointer or another edit give it up', async () => {
  const { editor, values, at, countSteps } = await open({ type: 'rectangle', params: { width: 0.3375 } });
  await mouse.hold('Shift');
  // The right edge lies at 0.3375 × 1920 / 2 = 324. A drag of 48 on the screen is 96 on the
  // canvas, and as the centre stays, both sides move: the width gains 2 × 96 / 1920 = 0.1. The
  // field shows 43.75 percent rounded to 44.
  await mouse.drag(at(324, 0), { x: 48 });
  await expect.element(field('너비')).toHaveValue('44');
  await mouse.release();
  await mouse.hold(null);
  const dragged = values();
  expect(dragged).toMatchObject({ width: expect.closeTo(0.4375, 4), centerX: 0 });
  const cancelPointer = () =>
    document
      .querySelector('[data-mask-handles] g')
      ?.dispatchEvent(new PointerEvent('pointercancel', { bubbles: true }));
  // Kept out of the history, so that the count at the end of the test covers only the first drag.
  const edit = () =>
    editor.timeline.updateElements({ updates: [{ ...REF, patch: { name: 'other' } }], pushHistory: false });
  // Each way ends the drag while the button is still down. The move and release that follow must
  // not bring it back to life.
  for (const giveUp of [cancelInteraction, cancelPointer, edit]) {
    // The edge now lies at 0.4375 × 1920 / 2 = 420.
    await mouse.drag(at(420, 0), { x: 48 });
    expect(editor.timeline.isPreviewActive()).toBe(true);
    giveUp();
    await mouse.moveBy({ x: 10 });
    await mouse.release();
    // Compared by identity: the stored params must be the very same object, not merely an equal
    // one.
    expect(values()).toBe(dragged);
  }
  // A press and release without a move must not add a step either.
  await mouse.click(at(420, 0));
  // Beside the mask a press neither moves the clip nor lets go of it.
  await mouse.drag(at(-800, -400), { x: 48 });
  await mouse.release();
  expect([countSteps(), editor.selection.getSelectedElements()]).toEqual([1, [REF]]);
});

test('typed numbers are held to their range; a text stays as it is typed', async () => {
  const { values, countSteps } = await open({ type: 'text', params: { rotation: 12.5 } });
  // 120 is held to 100, which is stored as 1000: the field shows a tenth of the stored feather.
  await type('페더', '120');
  await expect.element(field('페더')).toHaveValue('100');
  // Number fields work out sums: 20 percent is stored as 0.2.
  await type('X', '(5+5)*2');
  // What is left in the field is no number, so the rotation keeps its 12.5 and no step is added.
  // The three steps are those of feather, X and content.
  await type('회전', '7{Backspace}abc');
  // It looks like a sum, but a text field must store it unchanged.
  await field('내용').fill('12+3');
  await userEvent.tab();
  expect(values()).toMatchObject({ feather: 1000, centerX: 0.2, rotation: 12.5, content: '12+3' });
  expect(countSteps()).toBe(3);
});

test('a drag with Shift does not give the keys back to the field that was typed in last', async () => {
  const { at } = await open({ type: 'star' });
  await type('회전', '10');
  await mouse.hold('Shift');
  // Pressing on the preview takes the focus from the field, and letting go of Shift must not
  // return it.
  await mouse.drag(at(0, 0), { x: 20 });
  await mouse.release();
  await mouse.hold(null);
  expect(document.activeElement).toBe(document.body);
});

test('the pen draws a path, closes it, and adds, selects and moves points', async () => {
  const { editor, values, path, at, countSteps } = await open({ type: 'freeform' });
  const selected = () => editor.selection.getSelectedMaskPointSelection()?.pointIds ?? [];
  // The third click falls on the first point, but two points can't be closed, so the path stays
  // open with both. Its middle is at 96 / 1920 = 0.05.
  for (const place of [at(0, 0), at(192, 0), at(0, 0)]) await mouse.click(place);
  expect(values()).toMatchObject({ centerX: expect.closeTo(0.05), closed: false, path: { length: 2 } });
  // A third point makes closing possible, so this time the click on the first point closes the
  // path. Three points and the closing make four steps.
  for (const place of [at(192, 400), at(0, 0)]) await mouse.click(place);
  expect([values().closed, countSteps()]).toEqual([true, 4]);

  // One screen pixel beside the segment from (192, 0) to (192, 400), which is near enough to
  // insert a point between its ends, at index 2.
  await mouse.click(at(194, 200));
  const inserted = path()[2]?.id;
  expect([path().length, selected()]).toEqual([4, [inserted]]);
  editor.timeline.deleteFreeformPathMaskPoints({ ...REF, maskId: 'mask', pointIds: selected() });
  // Takes back the deletion, then the insertion, and then inserts again: the point must return
  // under its old id and be selected again.
  for (const step of ['undo', 'undo', 'redo'] as const) editor.command[step]();
  await nextFrame();
  expect([path()[2]?.id, selected()]).toEqual([inserted, [inserted]]);
  // Repeats the deletion, after which the selection must not name the lost point.
  editor.command.redo();
  expect([path().length, selected()]).toEqual([3, []]);

  await mouse.hold('Shift');
  // With Shift each click adds a point to the selection or takes it out. The first point is
  // clicked twice and drops out, which leaves the third and the second in the order of their
  // clicks.
  for (const place of [at(0, 0), at(192, 400), at(192, 0), at(0, 0)]) await mouse.click(place);
  expect(selected()).toEqual([path()[2]?.id, path()[1]?.id]);
  // The press is on the segment between the two selected points. With Shift it inserts no point
  // but moves the whole mask by 192 canvas pixels, so centerX goes from 0.05 to 0.05 + 192 / 1920
  // = 0.15.
  await mouse.drag(at(192, 200), { x: 96 });
  await mouse.release();
  await mouse.hold(null);
  expect([path().length, values().centerX]).toEqual([3, expect.closeTo(0.15)]);
  // The first point moved along to x = 192. Another 200 to the left and 100 up on the screen bring
  // it to 192 − 400 = −208 and −200, and dragging it without Shift selects it alone.
  await mouse.drag(at(192, 0), { x: -200, y: -100 });
  await mouse.release();
  expect(middleOf(handles()[2] as Element)).toEqual({
    x: expect.closeTo(at(-208, -200).x, 0),
    y: expect.closeTo(at(-208, -200).y, 0),
  });
  expect(selected()).toEqual([path()[0]?.id]);
  // Leaving the masks tab takes the handles away, and the point selection has to go with them.
  usePropertiesStore.getState().setActiveTab({ elementType: 'image', tabId: 'transform' });
  await expect.poll(selected).toEqual([]);
});

test.each<ElementParams>([
  { 'transform.flipX': true },
  { 'transform.scaleY': -0.8, 'transform.positionX': 100 },
])(
  'on a clip that is turned, cropped and %j the outline lies on the star, which follows the pointer',
  async (mirrored) => {
    const star = {
      type: 'star',
      params: { centerX: 0.1, centerY: 0.05, width: 0.4, height: 0.5, rotation: 20 },
    };
    const { readDrawn } = await open(star, { 'transform.rotate': 30, 'crop.left': 0.4, ...mirrored });
    const outline = () => document.querySelector('[data-mask-handles] path') as SVGPathElement;
    const starCenter = () => middleOf(outline().ownerSVGElement as Element);
    const expectOutlineOnEdge = async () => {
      const isDrawn = await readDrawn();
      const center = starCenter();
      // Samples the middles of ten equal stretches of the outline, at 5, 15 and on to 95 percent
      // of its length.
      for (let step = 0.5; step < 10; step++) {
        const own = outline().getPointAtLength((outline().getTotalLength() * step) / 10);
        // The screen matrix carries the turning and mirroring of the outline, so the sample can be
        // compared with rendered pixels.
        const { x, y } = own.matrixTransform(outline().getScreenCTM() ?? undefined);
        const at = (share: number) => ({
          x: center.x + (x - center.x) * share,
          y: center.y + (y - center.y) * share,
        });
        // A tenth nearer to the centre the picture has to show, and a tenth farther out it must
        // not.
        expect([isDrawn(at(0.9)), isDrawn(at(1.1))]).toEqual([true, false]);
      }
    };
    await expectOutlineOnEdge();
    const [start, corner] = [starCenter(), middleOf(handles()[2] as Element)];
    await mouse.hold('Shift');
    await mouse.drag(start, { x: 40, y: -20 });
    await mouse.release();
    await mouse.hold(null);
    // A precision of 0 allows less than half a pixel of difference.
    const moved = ({ x, y }: Place) => ({ x: expect.closeTo(x + 40, 0), y: expect.closeTo(y - 20, 0) });
    expect([starCenter(), middleOf(handles()[2] as Element)]).toEqual([moved(start), moved(corner)]);
    await expectOutlineOnEdge();
  },
);

test.each([0, 90, 30])(
  'on a clip turned by %i° the dividing line goes to the edges of the canvas',
  async (rotation) => {
    const { at } = await open(
      { type: 'split' },
      { 'transform.rotate': rotation, 'transform.flipX': true, 'transform.scaleX': 1.5 },
    );
    // The line's point lies midway between its two handles.
    const point = () => {
      const [a, b] = handles().map(middleOf) as [Place, Place];
      return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 };
    };
    await mouse.hold('Shift');
    // Both drags overshoot the canvas. The first reaches 2 × 485 = 970 and is held at 960; the
    // second goes from y = 80 by −640 to −560 and is held at −540.
    for (const [way, end] of [
      [{ x: 485, y: 40 }, at(960, 80)],
      [{ x: -600, y: -320 }, at(-240, -540)],
    ] as const) {
      await mouse.drag(point(), way);
      await mouse.release();
      expect(point()).toEqual({ x: expect.closeTo(end.x, 0), y: expect.closeTo(end.y, 0) });
    }
    await mouse.hold(null);
  },
);

test('guides are lines of the turned clip', async () => {
  const { at, values } = await open(
    { type: 'ellipse', params: { centerX: 0.2, centerY: 0.3, width: 0.1, height: 0.1 } },
    {
      'transform.rotate': 90,
      'transform.flipX': true,
      'transform.scaleX': 0.5,
      'transform.scaleY': 0.5,
      'transform.positionY': 100,
    },
  );
  // The mask's centre is 384, 324 from the clip's middle. Half scale and the flip make that −192,
  // 162, and then come the turn and the clip's shift of 100.
  const from = plus(turn(-192, 162, 90), { x: 0, y: 100 });
  // The centre starts at y = −92, and 2 × 94 = 188 brings it to 96. That is 4 short of the clip's
  // middle line at 100, near enough to snap onto it.
  await mouse.drag(at(from.x, from.y), { y: 94 });
  const [guide, ...others] = document.querySelectorAll('[data-snap-line]');
  const { top, height } = (guide as Element).getBoundingClientRect();
  // The clip's upright middle line lies flat after the turn, hence a height of 1. A precision of
  // −0.3 allows about one pixel, as half of 10 to the power 0.3 is nearly 1.
  expect([top, height, others]).toEqual([expect.closeTo(at(0, 100).y, -0.3), expect.closeTo(1), []]);
  await mouse.release();
  expect(values().centerX).toBe(0);
});

test('a mask of an unknown type leaves the clip whole and can be given a shape; a flat clip has no handles', async () => {
  const { editor, element, at, readDrawn } = await open({ type: 'blob' });
  await expect.element(page.getByRole('button', { name: 'blob 마스크 지우기' })).toBeEnabled();
  // This place is close to the canvas corner, so it is drawn only if the unknown mask hides
  // nothing.
  expect([handles(), (await readDrawn())(at(-900, -500))]).toEqual([[], true]);
  await page.getByRole('combobox', { name: '마스크 모양' }).click();
  await page.getByRole('option', { name: '영화 띠' }).click();
  // The mask keeps its id, so the shape is changed in place and not added as a second mask.
  expect(element().masks).toMatchObject([{ id: 'mask', type: 'cinematic-bars' }]);
  await expect.poll(() => handles().length).toBe(4);
  // A scale of 0 gives a drawn box without width, for which findMaskTarget returns null.
  editor.timeline.previewElements({ updates: [{ ...REF, updates: { params: { 'transform.scaleX': 0 } } }] });
  await expect.poll(() => handles().length).toBe(0);
});
