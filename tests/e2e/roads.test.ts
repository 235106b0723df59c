/** The long roads, from one end of the application to the other. */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { emptyService, PASSWORD } from '../../service/testing/service.ts';
import { newUser, press, visit } from './visitor.ts';

/** The colour of a film at a second, at a place given in shares of its width and height. */
function colorAt(film: Buffer, second: number, x: number, y: number): number[] {
  // As a file: a program that ends before it has read a longer film breaks the pipe.
  const file = join(mkdtempSync(join(tmpdir(), 'film-')), 'film.mp4');
  writeFileSync(file, film);
  const pixel = `format=rgb24,crop=2:2:iw*${x}:ih*${y},scale=1:1`;
  const args = [
    '-v',
    'error',
    '-i',
    file,
    '-ss',
    `${second}`,
    '-frames:v',
    '1',
    '-vf',
    pixel,
    '-f',
    'rawvideo',
    '-',
  ];
  return [...execFileSync('ffmpeg', args)];
}

test('a picture becomes a film, is edited, exported, converted and shared', async () => {
  const [{ page, frame }, colleague] = [await newUser(), await newUser()];
  await page.goto('/studio/image');
  await frame.getByText('샘플 · 이미지', { exact: true }).click();
  await frame.getByRole('textbox', { name: '프롬프트' }).fill('바닷가');
  await press(frame, '▷');
  await frame.getByAltText('바닷가').hover();
  await frame.getByText('🎬 비디오로').click();
  await page.waitForURL('**/video?*'); // the button of the page that is being left has the same name
  await press(frame, /^생성 \d+ 크레딧/);
  await frame.locator('video').waitFor();

  await page.getByRole('link', { name: '라이브러리' }).click();
  await page.waitForURL('**/library');
  await frame.locator('article:has(video)').hover();
  const opening = page.context().waitForEvent('page');
  await frame.locator('article:has(video)').getByTitle('편집기에서 열기').click();
  const editor = await opening;
  const assets = editor.getByRole('region', { name: '자산' });
  await press(assets, /mp4 타임라인에 추가/);

  await press(editor, '색보정');
  await editor.getByRole('combobox', { name: 'Corvela 프리셋' }).click();
  await editor.getByRole('option', { name: '세피아 톤' }).click();
  await press(editor, '마스크');
  await editor.getByRole('button', { name: '마스크 추가' }).first().click();
  await editor.getByRole('menuitem', { name: '원' }).click();
  await editor.evaluate(() => (document.activeElement as HTMLElement).blur());
  for (let frames = 0; frames < 24; frames++) await editor.keyboard.press('ArrowRight');
  await editor.keyboard.press('s');
  await press(editor, '편집점 1.00초');
  await editor.keyboard.press('Control+Shift+D');
  await editor
    .getByRole('region', { name: 'Timeline' })
    .getByTitle(/1\.00초 — 끌면/)
    .waitFor();
  await press(assets, '자동화');
  await press(assets, /자막 자동 만들기/);
  const captions = Buffer.from('1\n00:00:00,000 --> 00:00:02,000\n여름 바다');
  await assets
    .locator('input[type=file]')
    .setInputFiles({ name: 'a.srt', mimeType: 'text/plain', buffer: captions });
  await editor.getByRole('region', { name: 'Timeline' }).getByText('여름 바다').waitFor();

  await press(editor, '내보내기');
  const dialog = editor.getByRole('dialog');
  await dialog.getByRole('textbox', { name: '이름' }).fill('완성');
  await dialog.getByRole('checkbox', { name: /파일로/ }).uncheck();
  await dialog.getByRole('checkbox', { name: /라이브러리/ }).check();
  await press(dialog, '내보내기');
  await editor.getByText(/내보냈어요 — .*TAVO 라이브러리/).waitFor();

  await page.reload();
  const [item] = await (await page.request.get('/api/generations')).json();
  const film = await (await page.request.get(item.outputs[0])).body();
  expect(Math.max(...colorAt(film, 0.2, 0.05, 0.05)), 'outside the mask').toBeLessThan(8);
  const [red = 0, green = 0, blue = 0] = colorAt(film, 0.2, 0.5, 0.3);
  expect(red > green && green > blue, `sepia inside it: ${[red, green, blue]}`).toBe(true);

  await frame.getByRole('article', { name: /완성/ }).click({ button: 'right' });
  await frame.getByRole('menuitem', { name: /연결 프로그램/ }).click();
  await frame.getByRole('menuitem', { name: '🛠️ 도구 — 파일 변환' }).click();
  await press(frame, /^GIF/);
  await press(frame, '변환');
  await frame.getByText(/\.gif$/).waitFor();

  await page.goto('/studio/mail');
  await press(frame, '새 채팅');
  await frame.getByLabel('상대 아이디 입력').fill(colleague.user_id);
  await press(frame, '＋ 추가');
  await press(frame, '대화 시작');
  await frame.getByLabel('메시지 입력').waitFor();
  await page.goto('/studio/library');
  await frame.getByRole('article').first().hover();
  await frame.getByTitle('메시지로 공유').first().click();
  await press(frame, new RegExp(colleague.user_id));
  await frame.getByText('공유했어요').waitFor();

  await colleague.page.goto('/studio/mail');
  await press(colleague.frame, /생성물을 공유했어요/);
  await colleague.frame.locator('img[src$=".gif"]').evaluate((picture: HTMLImageElement) => picture.decode());
});

test('an invited user runs a workflow of the market, and the operator sees what it cost', async () => {
  // A service of its own: only an empty one takes a first operator.
  const { origin } = await emptyService({ pagesFolder: 'frontend/out' });
  const operator = await visit('/signup', { baseURL: origin });
  await operator.request.post('/api/auth/bootstrap', { data: { user_id: 'boss', password: PASSWORD } });
  await operator.goto('/admin');
  await press(operator, '계정 관리');
  await press(operator, '발급');
  const code = await operator.getByTitle('클릭하면 복사').first().textContent();

  const page = await visit('/signup', { baseURL: origin });
  await page.getByLabel('가입 코드').fill(code ?? '');
  await page.getByLabel('아이디').fill('kim');
  await page.getByLabel('비밀번호', { exact: true }).fill(PASSWORD);
  await page.keyboard.press('Enter');
  await page.getByText(/1,?000 크레딧/).waitFor();
  await page.goto('/studio/market');
  const frame = page.frameLocator('iframe:visible');
  await press(frame.getByRole('article', { name: '포스터' }), '실행');
  await frame.getByText('예상 차감: 6 크레딧').waitFor();
  await press(frame, '확인');
  await frame.getByAltText('가을 축제').waitFor();
  await press(frame, '완료');
  await frame.getByText('✓ 완료').waitFor();
  await page.getByText('994 크레딧').waitFor();

  await press(operator, '크레딧 관리');
  await operator.getByRole('row', { name: /^kim.* 994 / }).waitFor();
  await press(operator, 'API 지출·손익');
  await operator
    .getByRole('row', { name: /^sample-image.*\$0\.04.* 6 / })
    .first()
    .waitFor();
});
