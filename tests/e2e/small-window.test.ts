import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { picture } from '../../service/testing/media.ts';
import { signUp, visit } from './visitor.ts';

/** The texts in a place, its own included, that have less room than they need. */
const cutIn = (place: Locator) =>
  place.evaluate((root) =>
    [root, ...root.querySelectorAll('.truncate')]
      .filter((one) => one.scrollWidth > one.clientWidth || one.scrollHeight > one.clientHeight + 2)
      .map((one) => one.textContent),
  );

const middleOf = (place: Locator) =>
  place.evaluate((element) => {
    const { left, right } = element.getBoundingClientRect();
    return (left + right) / 2;
  });

test('the editor in the Studio fits a window of 1280 × 720, and turns dark with it', async () => {
  const page = await visit('/signup', { viewport: { width: 1280, height: 720 } });
  await signUp(page);
  await page.goto('/studio/edit');
  const editor = page.frameLocator('iframe:visible').frameLocator('iframe:visible');
  const button = (name: string) => editor.getByRole('button', { name, exact: true });
  await button('첫 프로젝트 만들기').click();
  // Of no usual size: the toolbar has to spell it out.
  const file = { name: 'a.png', mimeType: 'image/png', buffer: await picture(1200, 1000).png().toBuffer() };
  await editor.getByRole('region', { name: '자산' }).locator('input[type=file]').setInputFiles(file);
  await button('a.png 타임라인에 추가').click();
  await button('마스크').waitFor();

  await expect.poll(() => cutIn(page.getByRole('navigation', { name: '도구' }))).toEqual([]);
  await expect.poll(() => cutIn(editor.getByRole('navigation', { name: '자산 종류' }))).toEqual([]);
  await expect.poll(() => cutIn(editor.getByRole('region', { name: '속성' }))).toEqual([]);
  for (const word of ['가져오기', '라이브러리']) expect((await button(word).innerText()).trim()).toBe(word);
  const toolbar = editor.getByRole('toolbar', { name: '미리보기 도구' });
  expect(await toolbar.getByRole('slider').isVisible()).toBe(true);
  expect(await middleOf(button('재생'))).toBeCloseTo(await middleOf(toolbar), 0);

  await page.getByTitle('프로필 설정').click();
  await page.getByRole('button', { name: '다크' }).click();
  const groundOf = (body: Locator) => body.evaluate((element) => getComputedStyle(element).backgroundColor);
  await editor.locator('html.dark').waitFor();
  expect(await groundOf(editor.locator('body'))).toBe(await groundOf(page.locator('body')));
});
