import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { picture } from '../../service/testing/media.ts';
import { emptyService, PASSWORD } from '../../service/testing/service.ts';
import { newUser, press, visit } from './visitor.ts';

test('a picture is converted, shared and saved by a colleague, whose copy outlives the original', async () => {
  const [kim, lee] = [await newUser(), await newUser()];
  await kim.page.goto('/');
  await kim.page.getByRole('link', { name: 'Studio 열기' }).click();
  await kim.page.getByRole('link', { name: '파일 도구' }).first().click();
  await press(kim.frame, /^JPG로 변환/);
  const chooser = kim.page.waitForEvent('filechooser');
  await press(kim.frame, /내 PC에서 고르기/);
  await (await chooser).setFiles({
    name: '소풍.png',
    mimeType: 'image/png',
    buffer: await picture(40, 30).png().toBuffer(),
  });
  await press(kim.frame, '변환');
  await kim.frame.getByText('소풍.jpg').waitFor();

  await kim.page.goto('/studio/mail');
  await press(kim.frame, '새 채팅');
  await kim.frame.getByLabel('상대 아이디 입력').fill(lee.user_id);
  await press(kim.frame, '＋ 추가');
  await press(kim.frame, '대화 시작');
  await kim.frame.getByLabel('메시지 입력').waitFor();
  await kim.page.goto('/studio/library');
  await kim.frame.getByRole('article').hover();
  await kim.frame.getByTitle('메시지로 공유').click();
  await press(kim.frame, new RegExp(lee.user_id));
  await kim.frame.getByText('공유했어요').waitFor();

  await lee.page.goto('/studio/mail');
  await press(lee.frame, new RegExp(kim.user_id));
  await press(lee.frame, '보관함에 저장');
  await lee.frame.getByText('저장됨 ✓').waitFor();
  const [original] = await (await kim.page.request.get('/api/generations')).json();
  expect((await kim.page.request.delete(`/api/generations/${original.id}`)).ok()).toBe(true);
  const [copy] = await (await lee.page.request.get('/api/generations')).json();
  expect((await lee.page.request.get(copy.outputs[0])).headers()['content-type']).toBe('image/jpeg');
});

test('the first operator invites someone, grants credits, stops generation and helps to a new password', async () => {
  // A service of its own: only an empty one takes a first operator.
  const { origin, dataFolder, stranger } = await emptyService({ pagesFolder: 'frontend/out' });
  const page = await visit('/signup', { baseURL: origin });
  // Being signed out is answered with 401.
  page.removeAllListeners('response');
  await page.goto('/admin');
  await press(page, '로그인');
  await page.getByText('첫 관리자 계정을 만드세요').waitFor();
  await page.getByLabel('아이디').fill('boss');
  await page.getByLabel('비밀번호', { exact: true }).fill(PASSWORD);
  await page.keyboard.press('Enter');
  await page.getByRole('link', { name: '관리자' }).click();

  await press(page, '계정 관리');
  await page.getByLabel('발급 개수').clear();
  await press(page, '발급');
  await page.getByText('안 쓴 코드 1개 · 가입 화면 열림').waitFor();
  const kim = stranger();
  await kim.does('POST /auth/signup', {
    user_id: 'kim',
    password: PASSWORD,
    code: await page.getByTitle('클릭하면 복사').textContent(),
  });

  const answer = async (inKimsRow: string, text: string) => {
    await page.getByRole('row', { name: /^kim/ }).getByRole('button', { name: inKimsRow }).click();
    await page.getByRole('dialog').getByRole('textbox').fill(text);
    await page.keyboard.press('Enter');
  };
  await press(page, '크레딧 관리');
  await answer('지급/차감', '12');
  await page.getByText('1012').waitFor();

  const generate = () =>
    kim.status('POST /generate/jobs', { model_id: 'sample-chat', params: { prompt: '안녕' } });
  await press(page, 'API 지출·손익');
  await press(page, '생성 중단');
  await page.keyboard.press('Enter');
  await page.getByText('중단됨').waitFor();
  expect([await generate(), await kim.balance()]).toEqual([503, 1012]);
  await press(page, '생성 재개');
  await page.getByText('켜짐').waitFor();
  expect(await generate()).toBe(200);

  await press(page, '계정 관리');
  await page.getByText('가입 화면 닫힘').waitFor();
  await answer('＋이메일', 'kim@school.test');
  await page.getByText('kim@school.test').waitFor();
  await kim.does('POST /auth/reset/request', { account: 'kim' });
  const [letter = ''] = readdirSync(join(dataFolder, 'outbox'));
  await page.goto(/\/reset\S+/.exec(readFileSync(join(dataFolder, 'outbox', letter), 'utf8'))?.[0] ?? '');
  await page.getByLabel('새 비밀번호', { exact: true }).fill('a new password');
  await press(page, '비밀번호 변경');
  await page.getByText('비밀번호가 서로 다릅니다.').waitFor();
  await page.getByLabel('새 비밀번호 확인').fill('a new password');
  await press(page, '비밀번호 변경');
  await page.getByText('비밀번호가 변경됐어요').waitFor();

  await page.request.post('/api/auth/login', { data: { user_id: 'kim', password: 'a new password' } });
  await page.goto('/admin');
  await page.getByRole('banner').getByText('kim').waitFor();
  expect(page.url()).toBe(`${origin}/`);
});
