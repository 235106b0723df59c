import { describe, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openPanel } from '../../../testing/properties-page.tsx';
import { clip } from '../../../testing/scenes.ts';
import { applyEffectToClip } from '../../editor/apply-effect.ts';
import { appliedPresets } from '../../model/animation/preset-keys.ts';
import type { VideoElement } from '../../model/elements/types.ts';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';

const button = (name: string) => page.getByRole('button', { name, exact: true });

describe('the speed', () => {
  async function openSpeed() {
    const panel = await openPanel(
      clip('video', [0, 4], {}, { mediaId: 'film', sourceDuration: 4 * TICKS_PER_SECOND }),
    );
    await panel.openTab('속도');
    const state = () => {
      const { retime, duration } = panel.getElement() as VideoElement;
      return [retime, duration / TICKS_PER_SECOND];
    };
    return { ...panel, state, field: page.getByRole('textbox', { name: '속도' }) };
  }

  test('changes the length in one step; at 1 with the pitch left alone there is no record', async () => {
    const { field, state, undoAll } = await openSpeed();
    await field.click();
    await userEvent.keyboard('abc{Enter}');
    await field.click();
    await userEvent.keyboard('4/2{Enter}');
    expect(state()).toEqual([{ rate: 2, maintainPitch: false }, 2]);
    await button('기본값으로').click();
    expect(state()).toEqual([undefined, 4]);
    await page.getByRole('switch', { name: '음높이 유지 안 함' }).click();
    expect(state()).toEqual([{ rate: 1, maintainPitch: true }, 4]);
    await field.click();
    await userEvent.keyboard('2{Enter}');
    expect(state()).toEqual([{ rate: 2, maintainPitch: true }, 2]);
    expect(undoAll()).toBe(4);
  });

  test('is dragged finely below 1, also while its field has the focus', async () => {
    const { field, state, release } = await openSpeed();
    await field.click();
    button('Drag to adjust value')
      .element()
      .dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, buttons: 1 }));
    for (const movementX of [500, -40, -40])
      document.dispatchEvent(new PointerEvent('pointermove', { movementX, buttons: 1 }));
    await expect.element(field).toHaveValue('0.50');
    expect(state()).toEqual([undefined, 4]);
    release();
    expect(state()).toEqual([{ rate: 0.5, maintainPitch: false }, 8]);
  });

  test('gets its length also when the field vanishes while it is typed', async () => {
    const { editor, field, state, undoAll } = await openSpeed();
    await field.click();
    await userEvent.keyboard('2');
    editor.selection.clearSelection();
    await expect.poll(state).toEqual([{ rate: 2, maintainPitch: false }, 2]);
    expect([editor.timeline.isPreviewActive(), undoAll()]).toEqual([false, 1]);
  });
});

test('a border comes back as wide as it was', async () => {
  const { params, numberOf } = await openPanel(clip('graphic', [0, 5], {}, { definitionId: 'rectangle' }));
  await expect.element(button('테두리')).toHaveAttribute('aria-expanded', 'false');
  await button('테두리 켜기').click();
  expect(params('strokeWidth')).toEqual([2]);
  await button('테두리').click();
  await numberOf('너비').click();
  await userEvent.keyboard('7{Enter}');
  await button('테두리 끄기').click();
  expect(params('strokeWidth')).toEqual([0]);
  await button('테두리 켜기').click();
  expect(params('strokeWidth')).toEqual([7]);
});

test('what is applied to a clip is adjusted, switched off, reset and removed', async () => {
  const { editor, openTab, getElement, drag, release } = await openPanel(clip('image', [0, 5]));
  await openTab('효과');
  await expect.element(page.getByText('걸린 효과가 없습니다.')).toBeVisible();
  for (const effectType of ['blur', 'anim:zoom-out', 'anim:zoom-in', 'mosaic'])
    applyEffectToClip({ editor, trackId: 'main', elementId: getElement().id, effectType });
  const effects = () => (getElement() as VideoElement).effects;

  await expect.element(button('0.5초').first()).toHaveAttribute('aria-pressed', 'true');
  await button('1초').last().click();
  await expect.element(button('1초').last()).toHaveAttribute('aria-pressed', 'true');
  await button('등장 빼기').click();
  expect([...appliedPresets({ element: getElement() })]).toEqual([['out', 'zoom-out']]);

  drag('강도', 10);
  release();
  await button('블러 켜기/끄기').click();
  expect(effects()).toMatchObject([{ enabled: false, params: { intensity: 25 } }]);
  await button('이 섹션 초기화').last().click();
  expect(effects()).toMatchObject([{ enabled: false, params: { intensity: 15 } }]);

  for (const name of ['블러', '모자이크', '퇴장']) await button(`${name} 빼기`).click();
  await expect.element(page.getByText('걸린 효과가 없습니다.')).toBeVisible();
});

test('an effect clip has the values of its effect', async () => {
  const { drag, release, params, numberOf } = await openPanel(
    clip('effect', [0, 5], {}, { effectType: 'blur' }),
  );
  await expect.element(numberOf('강도')).toHaveTextContent('15');
  drag('강도', 5);
  release();
  expect(params('intensity')).toEqual([20]);
});

test('an unknown effect or shape shows its type, and the effect can be removed', async () => {
  const effects = [{ id: 'a', type: 'sparkle', params: {}, enabled: true }];
  const { openTab, getElement } = await openPanel(
    clip('graphic', [0, 5], {}, { definitionId: 'blob', effects }),
  );
  await expect.element(button('blob')).toBeVisible();
  await openTab('효과');
  await button('sparkle 빼기').click();
  expect(getElement()).toMatchObject({ effects: [] });
});
