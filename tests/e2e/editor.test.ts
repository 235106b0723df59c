import { buffer } from 'node:stream/consumers';
import { ALL_FORMATS, BufferSource, Input } from 'mediabunny';
import { chromium, type Page } from 'playwright';
import { expect, inject, onTestFinished, test } from 'vitest';
import { toySpeechModel } from '../../apps/web/testing/toy-models.ts';
import { voice } from '../../apps/web/testing/voice.ts';
import { CHROMIUM_FLAGS, findChromium } from '../../tools/chromium.mjs';
import { PATIENCE_MS, visit } from './visitor.ts';

const nameOf = (page: Page) => page.getByRole('textbox', { name: '프로젝트 이름' });
const timelineOf = (page: Page) => page.getByRole('region', { name: 'Timeline' });

async function addTitle(page: Page): Promise<void> {
  await page.getByRole('button', { name: '텍스트', exact: true }).first().click();
  await page.getByRole('button', { name: '기본 텍스트 타임라인에 추가' }).click();
}

/** Korean speech as a file of uncompressed sound. */
function makeSpeech({ seconds }: { seconds: number }): Buffer {
  const rate = 8000;
  const samples = Int16Array.from(voice('ko', seconds, rate), (sample) => 20000 * sample);
  const header = Buffer.alloc(44);
  header.write('RIFF    WAVEfmt ');
  header.write('data', 36);
  const numbers = { 4: 36 + samples.byteLength, 16: 16, 24: rate, 28: rate * 2, 40: samples.byteLength };
  for (const [place, value] of Object.entries(numbers)) header.writeUInt32LE(value, Number(place));
  // Plain samples, one channel, two bytes each, sixteen bits.
  for (const [place, value] of [
    [20, 1],
    [22, 1],
    [32, 2],
    [34, 16],
  ] as const)
    header.writeUInt16LE(value, place);
  return Buffer.concat([header, Buffer.from(samples.buffer)]);
}

test('a first visit gets a project of its own, under an address that lasts', async () => {
  const page = await visit('/editor/projects');
  await page.goto('/editor/editor');
  await expect.poll(() => nameOf(page).inputValue()).toBe('Untitled Project');
  expect(page.url()).toMatch(/\/editor\/editor\?p=[\da-f-]{36}$/);

  await nameOf(page).click();
  await page.keyboard.type('여행');
  await page.keyboard.press('Escape');
  expect(await nameOf(page).inputValue()).toBe('Untitled Project');
  await page.reload();
  await expect.poll(() => nameOf(page).inputValue()).toBe('Untitled Project');

  await page.goBack();
  expect(page.url()).toMatch(/\/projects$/);
  await expect.poll(() => page.locator('main a').count()).toBe(1);
});

test('without a GPU, too, a project keeps what was done right before it was closed', async () => {
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: [...CHROMIUM_FLAGS.slice(1), '--disable-gpu', '--disable-3d-apis'],
  });
  onTestFinished(() => browser.close());
  const page = await browser.newPage({ baseURL: inject('origin'), viewport: { width: 1440, height: 900 } });
  page.setDefaultTimeout(PATIENCE_MS);
  await page.goto('/editor/editor');
  await page.getByText('크롬에서 열면 가장 잘 돌아갑니다.').waitFor();
  await addTitle(page);
  await page.getByRole('button', { name: 'TAVO' }).click();
  await page.getByRole('menuitem', { name: '프로젝트 닫기' }).click();
  await page.locator('main a').first().click();
  await timelineOf(page).getByText('기본 텍스트').waitFor();
});

test('a film with a picture, a title and sound is exported by mouse alone', async () => {
  const page = await visit('/editor/editor');
  const dialog = page.getByRole('dialog');
  const startExport = () => dialog.getByRole('button', { name: '내보내기', exact: true }).click();
  const openExport = () => page.getByRole('button', { name: '내보내기' }).click();
  const choose = async (field: string, option: string) => {
    await dialog.getByRole('combobox', { name: field }).first().click();
    await page.getByRole('option', { name: option }).click();
  };

  // The first film goes into the media, as material for the second.
  await addTitle(page);
  await openExport();
  await choose('해상도', '480p');
  await dialog.getByRole('checkbox', { name: /파일로/ }).click();
  await startExport();
  await page.getByText('내보냈어요 — 편집기 미디어').waitFor();

  await page.getByRole('button', { name: '미디어', exact: true }).click();
  const sound = { name: '소리.wav', mimeType: 'audio/wav', buffer: makeSpeech({ seconds: 5 }) };
  await page.getByRole('region', { name: '자산' }).locator('input[type=file]').setInputFiles(sound);
  for (const name of ['Untitled Project.mp4', '소리.wav']) {
    await page.getByRole('button', { name: `${name} 타임라인에 추가` }).click();
  }

  await openExport();
  await dialog.getByRole('checkbox', { name: /편집기 미디어/ }).click();
  const downloading = page.waitForEvent('download');
  await Promise.all([dialog.getByText(/^[1-9]\d?%$/).waitFor(), startExport()]);
  const download = await downloading;
  expect(download.suggestedFilename()).toBe('Untitled Project.mp4');

  const file = await buffer(await download.createReadStream());
  const film = new Input({ source: new BufferSource(file), formats: ALL_FORMATS });
  const picture = await film.getPrimaryVideoTrack();
  expect([await picture?.getDisplayWidth(), await picture?.getDisplayHeight()]).toEqual([1920, 1080]);
  expect(await film.getPrimaryAudioTrack()).not.toBeNull();
  expect(await film.computeDuration()).toBeCloseTo(5, 1);
});

test('speech becomes captions; the model is all that comes from outside, and nothing comes before it is needed', async () => {
  const page = await visit('/editor/projects');
  const model = toySpeechModel({ timesWords: true });
  const asked: string[] = [];
  page.context().on('request', (request) => asked.push(request.url()));
  await page.context().route('**/resolve/main/**', (route) => {
    const file = model[route.request().url().split('/resolve/main/')[1] ?? ''];
    return route.fulfill({ body: Buffer.from(file ?? []), headers: { 'Access-Control-Allow-Origin': '*' } });
  });
  await page.goto('/editor/editor');
  const sound = { name: '말.wav', mimeType: 'audio/wav', buffer: makeSpeech({ seconds: 10 }) };
  await page.getByRole('region', { name: '자산' }).locator('input[type=file]').setInputFiles(sound);
  for (const name of ['말.wav 타임라인에 추가', /^자동화$/, '자막 자동 만들기'])
    await page.getByRole('button', { name }).click();
  expect(asked.filter((url) => /onnx|vision/.test(url))).toEqual([]);

  await page.getByRole('button', { name: '자막 생성' }).click();
  await timelineOf(page).getByText('안녕하세요').waitFor();
  expect(
    asked.filter((url) => !url.includes(inject('origin')) && !/^data:|\/whisper-small\//.test(url)),
  ).toEqual([]);
});
