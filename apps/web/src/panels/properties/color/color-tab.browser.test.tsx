/*
 * Drives the colour tab in a real browser, with mouse input on its sliders, curves, wheels and
 * menus. openColorTab opens the panel on an image element with the given parameters; the tests
 * then act on the page and compare what is shown with the stored parameters and the undo history.
 * Several of them rest on the same rule: a drag shows its value at once but stores it at its end,
 * as one undo step.
 */
import { expect, test } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import { INVERTING_CUBE } from '../../../../testing/luts.ts';
import { Mouse } from '../../../../testing/mouse.ts';
import { openPanel } from '../../../../testing/properties-page.tsx';
import { clip } from '../../../../testing/scenes.ts';
import { cancelInteraction } from '../../../lib/cancel-registry.ts';
import { CORVELA_DEFAULTS, readCorvelaValues } from '../../../model/color/grade.ts';
import type { ElementParams } from '../../../model/params/types.ts';

async function openColorTab(params: ElementParams = {}, section?: string) {
  const panel = await openPanel(clip('image', [0, 5], params));
  await panel.openTab('색보정');
  if (section) {
    // The basic section starts open and is folded to leave only the wanted one. The button titles
    // change with the state, so each is found by the action it offers at that moment.
    await page.getByTitle('기본 보정 접기').click();
    await page.getByTitle(`${section} 펴기`).click();
  }
  const mouse = new Mouse();
  return {
    ...panel,
    mouse,
    // A function, so that a call reads the element as it is then, after the edits so far.
    values: () => readCorvelaValues(panel.getElement().params),
    // The first click is a press and release of its own, so a control handles two presses before
    // its double-click handler runs. The curve editor depends on that.
    async doubleClick(place: { x: number; y: number }) {
      await mouse.click(place);
      await mouse.press('left', 2);
      await mouse.release(2);
    },
  };
}

/** In shares of the control, from its upper left corner. */
function placeIn(control: Locator, x: number, y = 0.5) {
  const { left, top, width, height } = control.element().getBoundingClientRect();
  return { x: left + x * width, y: top + y * height };
}

test('a drag switches the grade on in one step, and stores old values in their new form', async () => {
  const { mouse, params, undoAll } = await openColorTab({ 'color.fade': 30 });
  const slider = page.getByRole('slider', { name: '노출' });
  await mouse.drag(placeIn(slider, 0.6), { x: 500 });
  await expect.element(slider).toHaveAttribute('aria-valuenow', '5');
  // The button is still held: the slider shows 5, yet nothing is stored.
  expect(params('color.exposure')).toEqual([undefined]);
  await mouse.release();
  expect(params('color.exposure', 'color.enabled', 'color.fadedFilm', 'color.fade')).toEqual([
    5,
    true,
    30,
    undefined,
  ]);
  await expect.element(page.getByText('색보정 켜짐')).toBeVisible();
  // The value, the switch and the move of 30 from 'color.fade' to 'color.fadedFilm' are undone
  // together.
  expect(undoAll()).toBe(1);
  await expect.element(slider).toHaveAttribute('aria-valuenow', '0');
});

test('Escape takes a drag back, a cancelled pointer keeps it, a double click gives the default', async () => {
  const { mouse, values, doubleClick } = await openColorTab({ 'color.saturation': 40 });
  const slider = page.getByRole('slider', { name: '채도' });
  await mouse.drag(placeIn(slider, 0.9), { x: 500 });
  // The running value is thrown away before the release, so the release has nothing to store.
  cancelInteraction();
  await mouse.release();
  await expect.element(slider).toHaveAttribute('aria-valuenow', '40');

  await mouse.drag(placeIn(slider, 0.9), { x: 500 });
  document.dispatchEvent(new PointerEvent('pointercancel'));
  // Checked before the release, so it is the cancelled pointer itself that stored the value.
  expect(values().saturation).toBe(200);
  await mouse.release();

  await doubleClick(placeIn(slider, 0.1));
  expect(values().saturation).toBe(100);
});

test('a preset replaces the whole grade in one step', async () => {
  // The preset names neither of these, so both must be back at their defaults afterwards.
  const { values, undoAll } = await openColorTab({ 'color.contrast': 30, 'color.lookLut': 'lib:a' });
  await page.getByRole('combobox', { name: 'Corvela 프리셋' }).click();
  await page.getByRole('option', { name: '세피아 톤' }).click();
  const about = (...numbers: number[]) => numbers.map((number) => expect.closeTo(number, 4));
  expect(values()).toEqual({
    ...CORVELA_DEFAULTS,
    look: 'monochrome',
    wheelMidtones: about(0.3031, 0.175),
    wheelHighlights: about(0.1414, 0.1414),
  });
  expect(undoAll()).toBe(1);
});

test('a double click deletes a point of a curve, spares its ends, and beside the points makes it straight', async () => {
  const { mouse, params, values, doubleClick } = await openColorTab({}, '커브');
  const curve = page.getByLabelText('RGB 커브');
  await mouse.drag(placeIn(curve, 0.5), { y: -60 });
  await mouse.release();
  await mouse.click(placeIn(curve, 0.2, 0.9));
  // New points are appended, so slice(2) skips the two ends. At the full width of 260 pixels, 60
  // up from the middle is 0.5 + 60 / 260, about 0.73.
  expect(values().curveLuma.slice(2).flat()).toEqual(
    [0.5, 0.73, 0.2, 0.1].map((value) => expect.closeTo(value, 1)),
  );
  await doubleClick(placeIn(curve, 0.2, 0.9));
  // Less than 4 pixels from the corner, so this hits the end point [1, 1], which stays: three
  // points remain.
  await doubleClick(placeIn(curve, 0.99, 0.01));
  expect(values().curveLuma).toHaveLength(3);
  // No point is near, so the whole curve goes, including the point that the first press has just
  // added.
  await doubleClick(placeIn(curve, 0.8, 0.8));
  expect(params('color.curveLuma')).toEqual(['[[0,0],[1,1]]']);

  await doubleClick(placeIn(page.getByLabelText('색상 커브').first(), 0.5));
  expect(values().hueVsSat).toEqual([]);
});

test('a wheel keeps its puck within reach, and has its lightness at the left', async () => {
  const { mouse, values, doubleClick } = await openColorTab({}, '색상 휠 & 매치');
  const wheel = page.getByLabelText('미드톤 색상 휠');
  // The pull goes far past the ring, and the puck stops at a length of 1, straight up.
  await mouse.drag(placeIn(wheel, 0.56), { y: -100 });
  await mouse.release();
  // The press begins on the lightness bar, so moving sideways off it does not start moving the
  // puck. The pull runs past the lower end and stops at -100.
  await mouse.drag(placeIn(wheel, 0.04), { x: 40, y: 100 });
  await mouse.release();
  expect(values()).toMatchObject({
    wheelMidtones: [expect.closeTo(0, 1), expect.closeTo(1)],
    wheelMidtonesL: -100,
  });
  await doubleClick(placeIn(wheel, 0.8));
  expect(values()).toMatchObject({ wheelMidtones: [0, 0], wheelMidtonesL: -100 });
});

test('a table is imported and chosen; a broken one says why and changes nothing', async () => {
  const { values, editor } = await openColorTab({ 'color.inputLut': 'lib:gone' });
  const picker = page.getByRole('combobox', { name: '입력 LUT' });
  const upload = (name: string, text: string) =>
    userEvent.upload(document.querySelector('input[type=file]') as Element, new File([text], name));
  await expect.element(picker).toHaveTextContent('(없는 LUT)');
  // A size of 2 asks for 2 × 2 × 2 = 8 rows, and this text has none.
  await upload('broken.cube', 'LUT_3D_SIZE 2');
  await expect.element(page.getByText('LUT 를 못 읽었어요 — expected 8 table rows, found 0')).toBeVisible();
  expect(editor.command.canUndo()).toBe(false);

  // The random comment makes the text unlike any table imported before, so the first upload is
  // new, and the second, the same text under another name, is recognised.
  const text = `# ${crypto.randomUUID()}\n${INVERTING_CUBE}`;
  await upload('negative.cube', text);
  await expect.element(picker).toHaveTextContent('negative');
  await upload('again.cube', text);
  await expect.element(page.getByText('이미 있던 LUT 를 골랐어요: again.cube')).toBeVisible();
  await picker.click();
  await expect.element(page.getByRole('option', { name: 'negative (2³)' }).first()).toBeVisible();
  await page.getByRole('option', { name: '없음' }).click();
  expect(values().inputLut).toBe('');
});
