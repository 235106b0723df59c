import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { picture, row, scene } from '../../../../testing/timeline.ts';
import { openTimeline } from '../../../../testing/timeline-page.tsx';

test('another scene opens with nothing selected; all but the main one can be deleted, one step each', async () => {
  const { editor, button, selected } = await openTimeline(scene(row('main', picture('A', 0, 5))));
  const names = () => editor.scenes.getScenes().map(({ name }) => name);
  const inSheet = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true });
  for (const name of ['둘', '셋']) await editor.scenes.createScene({ name });
  await button('A').click();
  await button('장면').click();
  await inSheet('둘').click();
  expect([editor.scenes.getActiveScene().name, selected()]).toEqual(['둘', []]);

  for (const name of ['Select', '기본 장면', '둘', '셋']) await inSheet(name).click();
  await expect.element(inSheet('Delete (3)')).toBeDisabled();
  for (const name of ['기본 장면', 'Delete (2)', 'Delete']) await inSheet(name).click();
  await expect.element(inSheet('Select')).toBeVisible();
  expect([names(), editor.scenes.getActiveScene().name]).toEqual([['기본 장면'], '기본 장면']);
  editor.command.undo();
  expect(names()).toEqual(['기본 장면', '셋']);
});
