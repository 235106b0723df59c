import { execFileSync } from 'node:child_process';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { test } from 'vitest';
import { newUser, press, visit } from '../tests/e2e/visitor.ts';

async function save(page: Page, name: string): Promise<void> {
  await page.mouse.move(0, 0);
  await page.waitForTimeout(2000); // for thumbnails and waveforms
  await sharp(await page.screenshot())
    .png({ palette: true })
    .toFile(`docs/${name}.png`);
}

test('the Studio', async () => {
  const { page, frame } = await newUser();
  await page.goto('/studio/image');
  await frame.getByText('샘플 · 이미지', { exact: true }).click();
  for (const prompt of ['가을 축제 포스터', '비 오는 밤으로']) {
    await frame.getByRole('textbox', { name: '프롬프트' }).fill(prompt);
    await press(frame, '▷');
    await frame.getByAltText(prompt).waitFor();
  }
  await save(page, 'studio');
});

test('the editor', async () => {
  const sources = '-f lavfi -i mandelbrot=s=1280x720 -f lavfi -i sine=220,tremolo=2:1,volume=5 -t 8';
  const encoding = '-pix_fmt yuv420p -preset ultrafast -movflags frag_keyframe -f mp4 -';
  const buffer = execFileSync('ffmpeg', `-v error ${sources} ${encoding}`.split(' '), { maxBuffer: 2 ** 28 });
  const page = await visit('/editor/editor');
  const assets = page.getByRole('region', { name: '자산' });
  await assets.locator('input[type=file]').setInputFiles({ name: '무늬.mp4', mimeType: 'video/mp4', buffer });
  await press(assets, '무늬.mp4 타임라인에 추가');
  await press(assets, '자동화');
  await press(assets, /자막 자동 만들기/);
  const captions = Buffer.from('1\n00:00:00,000 --> 00:00:03,000\n끝없이 이어지는 무늬');
  await assets.locator('input[type=file]').setInputFiles({ name: 'a.srt', mimeType: '', buffer: captions });
  const timeline = page.getByRole('region', { name: 'Timeline' });
  await timeline.getByText('끝없이').waitFor();
  await timeline.getByText('무늬.mp4').click();
  await press(page, '색보정');
  await press(assets, '효과');
  await save(page, 'editor');
});
