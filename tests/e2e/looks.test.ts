import { execFileSync } from 'node:child_process';
import { buffer } from 'node:stream/consumers';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { INVERTING_CUBE } from '../../apps/web/testing/luts.ts';
import { visit } from './visitor.ts';

test('a look-up table is in the first frame that is exported after a reload', async () => {
  const page = await visit('/editor/editor');
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const create = { width: 640, height: 360, channels: 3, background: '#c86432' } as const;
  const picture = { name: 'a.png', mimeType: 'image/png', buffer: await sharp({ create }).png().toBuffer() };
  await page.getByRole('region', { name: '자산' }).locator('input[type=file]').setInputFiles(picture);
  await button('a.png 타임라인에 추가').click();
  await button('색보정').click();
  await page.getByTitle('크리에이티브 펴기').click();
  await page.getByRole('combobox', { name: '룩 LUT' }).click();
  const choosing = page.waitForEvent('filechooser');
  await page.getByRole('option', { name: '찾아보기…' }).click();
  await (await choosing).setFiles({
    name: 'negative.cube',
    mimeType: 'text/plain',
    buffer: Buffer.from(INVERTING_CUBE),
  });
  await page.getByText('LUT 를 넣었어요: negative.cube').waitFor();

  // Until the edit is stored, the editor asks whoever reloads, which this browser answers by itself.
  const leaving = () => dispatchEvent(new Event('beforeunload', { cancelable: true }));
  await expect.poll(() => page.evaluate(leaving)).toBe(true);
  await page.reload();
  await button('내보내기').click();
  const downloading = page.waitForEvent('download');
  await page.getByRole('dialog').getByRole('button', { name: '내보내기', exact: true }).click();
  const firstPixel = '-frames:v 1 -vf format=rgb24,scale=1:1 -f rawvideo -'.split(' ');
  const input = await buffer(await (await downloading).createReadStream());
  const color = execFileSync('ffmpeg', ['-v', 'error', '-i', '-', ...firstPixel], { input });
  expect(
    Math.max(...[55, 155, 205].map((value, channel) => Math.abs(value - (color[channel] ?? 0)))),
  ).toBeLessThan(5);
});
