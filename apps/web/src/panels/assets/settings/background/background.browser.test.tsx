/*
 * Drives the settings view in a real browser and checks the project and its history behind it. The
 * first test picks a swatch's colour by dragging, then undoes, redoes and switches to a blur. The
 * second passes the gradients on offer through the renderer's parser.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { Mouse } from '../../../../../testing/mouse.ts';
import { show } from '../../../../../testing/view.tsx';
import { EditorCore } from '../../../../editor/core.ts';
import { parseCssGradient } from '../../../../render/frame/css-gradient.ts';
import { SettingsView } from '../settings-view.tsx';
import { patternCraftGradients, syntaxUIGradients } from './gradients.ts';

/**
 * Names are matched exactly, as a role query otherwise accepts a name that merely contains the
 * text.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });

test('a background is chosen, and a dragged colour is one step from the colour before', async () => {
  await page.viewport(1280, 900);
  EditorCore.reset();
  const { project, command } = EditorCore.getInstance();
  await project.createNewProject({ name: 'Test' });
  // Seeded without a history step, so canUndo starts out false. The upper case also checks that
  // the lower-case swatch is recognised as selected.
  await project.updateSettings({
    settings: { background: { type: 'color', color: '#FB2C36' } },
    pushHistory: false,
  });
  const background = () => project.getActive().settings.background;
  show(
    <div className="h-200 w-90">
      <SettingsView />
    </div>,
  );
  await page.getByRole('tab', { name: '배경' }).click();
  await button('단색').click();
  await expect.element(button('Select background #fb2c36')).toHaveAttribute('aria-pressed', 'true');

  await button('배경 색 직접 고르기').click();
  const hue = page.getByRole('slider', { name: '색조' });
  await hue.hover();
  const { left, top, width } = hue.element().getBoundingClientRect();
  const mouse = new Mouse();
  await mouse.drag({ x: left + 10, y: top + 8 }, { x: 0.62 * width });
  // Taken while the mouse button is still down, and compared again after redo.
  const blue = background();
  // The hue moves from red to blue while the strongest channel stays at fb: #FB2C36 becomes a
  // colour ending in fb with a low red. No step may exist yet.
  expect([blue, command.canUndo()]).toEqual([
    { type: 'color', color: expect.stringMatching(/^#[23].{3}fb$/i) },
    false,
  ]);
  await mouse.release();
  await expect.element(button('배경 색 직접 고르기')).toHaveAttribute('aria-pressed', 'true');
  // One undo has to reach the seeded colour and leave nothing further to undo, which shows that
  // the whole drag was a single step.
  command.undo();
  expect([background(), command.canUndo()]).toEqual([{ type: 'color', color: '#FB2C36' }, false]);
  command.redo();
  expect(background()).toEqual(blue);

  await button('배경 색 직접 고르기').click();
  await button('Select 중간 blur').click();
  expect(background()).toEqual({ type: 'blur', blurIntensity: 200 });
});

// The pattern cuts a stack into its gradients and passes over plain base colours. It ends at the
// first closing bracket, so colours written with brackets, such as rgb(), would be cut short. An
// entry without a gradient is tried as 'none' and so isn't passed over.
test('the renderer can read every gradient that is offered', () => {
  for (const css of [...patternCraftGradients, ...syntaxUIGradients])
    for (const layer of css.match(/\w+-gradient\([^)]*\)/g) ?? ['none'])
      expect(parseCssGradient(layer), layer).toBeTruthy();
});
