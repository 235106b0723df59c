/** People who use one machine after each other, and sessions that end. */
import { chromium, type Page, type Route } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { freePort } from '../../desktop/src/testing.ts';
import { PASSWORD, school } from '../../service/testing/service.ts';
import { CHROMIUM_FLAGS, findChromium } from '../../tools/chromium.mjs';
import { newUser, press } from './visitor.ts';

async function signIn(page: Page, user_id: string): Promise<void> {
  await page.getByLabel('아이디').fill(user_id);
  await page.getByLabel('비밀번호', { exact: true }).fill('a long password');
  await page.keyboard.press('Enter');
  await page.getByLabel('아이디').waitFor({ state: 'detached' });
}

test('a session that ends takes no work along, and the next user sees nothing of the last one', async () => {
  const [{ page, frame, user_id }, next] = [await newUser(), await newUser()];
  page.removeAllListeners('response'); // without a session, the answer is 401
  await page.goto('/studio/canvas');
  await press(frame, /이미지$/);
  await press(frame, /빈 이미지 노드/);
  await page.context().clearCookies();
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  await signIn(page, user_id);
  await press(frame, '저장');
  await frame.getByRole('dialog').getByRole('textbox').fill('포스터');
  await page.keyboard.press('Enter');
  await frame.getByText('내 워크플로우로 저장했습니다').waitFor();
  // The list has been read anew: else that would find the session ended, before the tool does.
  await page.getByRole('link', { name: '포스터' }).waitFor();

  await page.context().clearCookies();
  await page.getByRole('link', { name: '파일 도구' }).click();
  await signIn(page, user_id);
  await frame.getByRole('heading', { name: '파일 변환 도구' }).waitFor();

  await page.goto('/studio/video?prompt=비밀');
  const prompt = () => frame.getByRole('textbox', { name: '프롬프트' }).inputValue();
  await expect.poll(prompt).toBe('비밀');
  await press(page, '로그아웃');
  await signIn(page, next.user_id);
  await page.getByRole('link', { name: '비디오' }).click();
  await expect.poll(prompt).toBe('');
  await page.goBack();
  expect(await page.locator('iframe:visible').getAttribute('src')).not.toContain('prompt');
});

test('whoever could not load the editor can sign out', async () => {
  const { page } = await newUser();
  page.removeAllListeners('response'); // without a session, the answer is 401
  await page.route('**/editor', (route) => route.abort());
  await page.goto('/studio/edit');
  await expect.poll(() => page.frames().map((one) => one.url())).toContain('chrome-error://chromewebdata/');
  await press(page, '로그아웃');
  await page.getByLabel('아이디').waitFor();
});

test('what was pressed is sent though another tool is chosen right after it', async () => {
  const [{ page, frame, user_id }, colleague] = [await newUser(), await newUser()];
  const slowly = (route: Route) => setTimeout(() => route.continue().catch(() => {}), 2000);
  const listOf = async (path: string) => (await page.request.get(`/api/${path}`)).json();
  await page.goto('/studio/tools');
  await press(frame, /^JPG로 변환/);
  const chooser = page.waitForEvent('filechooser');
  await press(frame, /내 PC에서 고르기/);
  await (await chooser).setFiles('desktop/resources/icon.png');
  await page.route('**/api/tools/**', slowly);
  await press(frame, '변환');
  await page.getByRole('link', { name: '이미지' }).click();
  await expect.poll(() => listOf('generations')).toMatchObject([{ prompt: 'icon.jpg' }]);

  const data = { user_ids: [colleague.user_id], name: '' };
  await page.request.post('/api/messages/contacts', { data: { user_id: colleague.user_id } });
  const { room_id } = await (await page.request.post('/api/messages/rooms', { data })).json();
  await page.goto('/studio/mail');
  await press(frame, new RegExp(colleague.user_id));
  await frame.getByLabel('메시지 입력').fill('안녕');
  await page.route(`**/api/messages/rooms/${room_id}/messages`, slowly);
  await page.keyboard.press('Enter');
  await page.getByRole('link', { name: '이미지' }).click();
  const messages = () => listOf(`messages/rooms/${room_id}/messages?after=0`);
  await expect.poll(messages).toMatchObject([{ sender_id: user_id, body: '안녕' }]);
});

test('a tool that is opening just as somebody else signs in orders nothing for them', async () => {
  const [{ page }, next] = [await newUser(), await newUser()];
  page.removeAllListeners('response'); // the order is refused
  await page.route('**/gen?embed=text*', async (route) => {
    const data = { user_id: next.user_id, password: 'a long password' };
    await page.request.post('/api/auth/login', { data });
    await route.continue();
  });
  await page.goto('/studio/text?prompt=안녕');
  // The page is covered by then: the press stands for one that came just before.
  const order = `[...document.querySelectorAll('button:enabled')].find((one) => one.textContent === '▷')?.click();
    document.body.textContent`;
  const tool = () => page.frames().find((one) => one.url().includes('/gen'));
  await expect.poll(() => tool()?.evaluate(order)).toContain('로그인한 계정이 바뀌었어요');
  expect(await (await next.page.request.get('/api/credits/balance')).json()).toEqual({ balance: 1000 });
});

test('the way back leads an operator to what they were typing, and nobody to it who comes after them', async () => {
  const port = await freePort();
  const publicOrigin = `http://127.0.0.1:${port}`;
  await school({ port, publicOrigin, pagesFolder: 'frontend/out' });
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: CHROMIUM_FLAGS,
    // Pages that are shown again as they were left, as every user's browser does.
    ignoreDefaultArgs: ['--disable-back-forward-cache'],
  });
  onTestFinished(() => browser.close());
  const page = await browser.newPage({ baseURL: publicOrigin });
  await page.request.post('/api/auth/login', { data: { user_id: 'boss', password: PASSWORD } });
  await page.goto('/admin');
  const notice = page.getByPlaceholder('사용자에게 보여줄 메시지를 입력하세요');
  await notice.fill('내일 점검');
  await page.getByRole('link', { name: '← Studio' }).click();
  await page.getByRole('button', { name: '로그아웃' }).waitFor();
  await page.goBack({ waitUntil: 'commit' });
  expect(await notice.inputValue()).toBe('내일 점검');

  await page.goForward({ waitUntil: 'commit' });
  await press(page, '로그아웃');
  await page.getByLabel('아이디').waitFor();
  await page.goBack({ waitUntil: 'commit' });
  expect(await notice.count()).toBe(0);
  await page.waitForURL(`${publicOrigin}/`);
});
