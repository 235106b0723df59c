import type { Page, Route } from 'playwright';
import { expect, inject, test } from 'vitest';
import { pdf, picture } from '../../service/testing/media.ts';
import { holdJobs, jobsOf } from './canvas-user.ts';
import { press, signUp, visit } from './visitor.ts';

/** A new user in a tool of the Studio, with the jobs that they start. */
async function openTool(tool: string) {
  const page = await visit('/signup');
  await signUp(page);
  const jobs = jobsOf(page);
  await page.goto(`/studio/${tool}`);
  const frame = page.frameLocator('iframe:visible');
  const send = async (text: string) => {
    await frame.getByRole('textbox', { name: '프롬프트' }).fill(text);
    await frame.getByRole('button', { name: '▷' }).click();
  };
  return { page, frame, jobs, send };
}

const libraryOf = async (page: Page, query: string) =>
  (await page.request.get(`/api/generations?${query}`)).json();

test('a picture is changed by words, becomes a film that outlives a reload, and opens in the editor', async () => {
  const { page, frame, jobs, send } = await openTool('image');
  await frame.getByText('샘플 · 이미지', { exact: true }).click();
  await send('고양이 한 마리');
  const first = await frame.getByAltText('고양이 한 마리').getAttribute('src');
  await page.getByText('994 크레딧').waitFor();
  await send('비 오는 밤으로');
  await frame.getByAltText('비 오는 밤으로').hover();
  expect(jobs).toMatchObject([
    { params: { prompt: '고양이 한 마리' }, session_id: expect.stringMatching(/^s_/) },
    {
      params: { prompt: '고양이 한 마리\n\n비 오는 밤으로', ref_images: [first] },
      session_id: jobs[0]?.session_id,
    },
  ]);

  await frame.getByText('🎬 비디오로').last().click();
  await frame.getByRole('button', { name: '5초' }).click();
  const started = page.waitForResponse('**/api/generate/jobs');
  await frame.getByRole('button', { name: '생성 38 크레딧' }).click();
  await started;
  await page.reload();
  await expect.poll(() => libraryOf(page, 'modality=video')).toHaveLength(1);
  expect(jobs).toHaveLength(3);

  await page.getByRole('link', { name: '라이브러리' }).click();
  await page.waitForURL('**/library');
  const film = frame.locator('article:has(video)');
  await film
    .locator('video')
    .evaluate((video: HTMLVideoElement) => Object.assign(video, { muted: true }).play());
  const opened = page.context().waitForEvent('page');
  await film.getByTitle('편집기에서 열기').click();
  const name = (await opened).getByRole('textbox', { name: '프로젝트 이름' });
  expect(await name.inputValue()).toBe('비 오는 밤으로');
});

test('a film loses its first picture only with the file, and says so', async () => {
  const { page, frame, send } = await openTool('image?prompt=고래');
  page.removeAllListeners('response'); // the file's is 404
  await send('고래');
  await frame.getByAltText('고래').hover();
  await frame.getByText('🎬 비디오로').click();
  await page.waitForURL('**/video?*');
  const first = frame.locator('img[src*="/files/"]');
  await first.waitFor();
  await page.getByRole('link', { name: '라이브러리' }).click();
  await frame.getByRole('article').getByTitle('삭제').click();
  await press(frame, '확인');
  await frame.getByRole('article').waitFor({ state: 'detached' });
  await page.goBack();
  await frame.getByText('넣어 둔 이미지가 삭제돼서 뺐어요.').waitFor();
  expect(await first.count()).toBe(0);
});

test('the most that one tool may hand to another arrives', async () => {
  const prompt = '가'.repeat(2000);
  const query = new URLSearchParams({
    prompt,
    frame: `${inject('origin')}/tavo-logo.png?${'가'.repeat(1400)}`,
    np: JSON.stringify({ note: '가'.repeat(580) }),
  });
  const { frame } = await openTool(`video?${query}`);
  expect(await frame.getByRole('textbox', { name: '프롬프트' }).inputValue()).toBe(prompt);
});

test('a chat takes documents, scans and pictures, is folded when long, and goes on after reopening', async () => {
  const { page, frame, jobs, send } = await openTool('text');
  const answers = frame.getByRole('table');
  const attach = async (...files: [string, string, Buffer][]) => {
    const chooser = page.waitForEvent('filechooser');
    await frame.getByTitle('첨부 — 라이브러리/PC').click();
    await frame.getByText('PC에서 업로드').click();
    await (await chooser).setFiles(files.map(([name, mimeType, buffer]) => ({ name, mimeType, buffer })));
  };
  await frame.getByRole('button', { name: '샘플 · 채팅' }).click();
  await frame.getByRole('menuitemradio').last().click();

  await attach(['스캔.pdf', 'application/pdf', pdf(...'123456')]);
  await frame.getByText('스캔 PDF 라 앞 4쪽을 이미지로 첨부했어요 (전체 6쪽').waitFor();
  await attach(['수업.pdf', 'application/pdf', pdf('Plants make their food from light, water and air.')]);
  await frame.getByText('📄 수업.txt').waitFor();
  await send('가'.repeat(4000));
  await answers.waitFor();
  expect(jobs[0]?.params).toMatchObject({
    prompt: expect.stringContaining('Plants make'),
    images: { length: 4 },
  });

  const png = await picture(8, 8).png().toBuffer();
  await attach(...Array(6).fill(['사진.png', 'image/png', png]));
  await expect.poll(() => frame.getByLabel('첨부 제거').count()).toBe(4);
  const long = '나'.repeat(4000);
  await frame.getByRole('textbox', { name: '프롬프트' }).fill(long);
  // A summary costs more than the question alone, and nobody is charged more than was shown.
  await frame.getByTitle('4 크레딧 차감됩니다').waitFor();
  await send(long);
  await answers.nth(1).waitFor();
  expect(jobs.slice(1)).toMatchObject([
    { save: false, model_id: 'sample-chat' },
    { params: { prompt: expect.stringMatching(/^\[이전 대화 요약\]/) } },
  ]);

  await page.getByRole('complementary').getByRole('link').click();
  await page.waitForURL(/rsid/);
  await send('이어서');
  await frame.getByRole('blockquote').getByText('이어서').waitFor();
  expect(jobs.at(-1)).toMatchObject({
    session_id: jobs[0]?.session_id,
    params: { prompt: expect.stringMatching(/^\[이전 대화 요약\][\s\S]*나나나[\s\S]*이어서/) },
  });
  expect(await libraryOf(page, 'modality=chat')).toHaveLength(3);
});

test('a chat that is open in two windows keeps what both have asked at once', async () => {
  const { page, frame, send } = await openTool('text');
  await send('하나');
  await page.getByRole('complementary').getByRole('link').click();
  await page.waitForURL(/rsid/);
  const quotes = frame.getByRole('blockquote');
  await quotes.waitFor();

  const other = await page.context().newPage();
  await other.goto(page.url());
  const box = other.frameLocator('iframe:visible').getByRole('textbox', { name: '프롬프트' });
  await other.frameLocator('iframe:visible').getByRole('blockquote').waitFor();
  await box.fill('둘');
  await Promise.all([send('셋'), box.press('Enter')]);
  await expect.poll(() => libraryOf(page, 'modality=chat')).toHaveLength(3);
  await page.reload();
  await expect.poll(async () => (await quotes.allTextContents()).sort()).toEqual(['둘', '셋', '하나']);
});

test('a question is asked though another tool is chosen right after it', async () => {
  const { page, frame, send } = await openTool('text');
  await frame.getByTitle('차감됩니다').waitFor();
  const slowly = (route: Route) => setTimeout(() => route.continue(), 3000);
  await page.route('**/api/models/estimate*', slowly);
  await send('안녕');
  await page.getByRole('link', { name: '이미지' }).click();
  await expect.poll(() => libraryOf(page, 'modality=text')).toHaveLength(1);
});

/** Whatever is ordered runs until it is told to fail. */
async function holdFailingJob(page: Page): Promise<() => void> {
  let state = 'running';
  const reply = (route: Route) => route.fulfill({ json: { job_id: 'j', state, error: '점검 중이에요.' } });
  await page.route(/\/api\/generate\/jobs(\/j)?$/, reply);
  return () => {
    state = 'failed';
  };
}

test.each(['text', 'image'])(
  'a first %s that failed while its page was away has its words back',
  async (tool) => {
    const { page, frame, send } = await openTool(tool);
    if (tool === 'image') await frame.getByText('샘플 · 이미지', { exact: true }).click();
    const fail = await holdFailingJob(page);
    await Promise.all([page.waitForResponse('**/api/generate/jobs'), send('안녕')]);
    await page.getByRole('link', { name: '메시지' }).click();
    await page.waitForURL('**/mail');
    await frame.getByRole('button', { name: '새 채팅' }).focus();
    fail();
    const note = page.getByRole('status').getByRole('listitem');
    await note.filter({ hasText: '실패: 점검 중이에요.' }).waitFor();
    expect(await frame.locator(':focus').getAttribute('aria-label')).toBe('새 채팅');
    await note.getByRole('link').click();
    await frame.getByText('실패: 점검 중이에요.').waitFor();
    expect(await frame.getByRole('textbox', { name: '프롬프트' }).inputValue()).toBe('안녕');
  },
);

test.each(['text', 'image'])(
  'a first %s whose window closes before its price is known has its words back',
  async (tool) => {
    const { page, frame, jobs, send } = await openTool(tool);
    if (tool === 'image') await frame.getByText('샘플 · 이미지', { exact: true }).click();
    await frame.getByTitle('차감됩니다').first().waitFor();
    await page.route('**/api/models/estimate*', () => {});
    await Promise.all([page.waitForRequest('**/api/models/estimate*'), send('안녕')]);
    page.on('dialog', (question) => question.accept());
    await page.goto(`/studio/${tool}`);
    await frame.getByText('생성 실패: 보내기 전에 창이 닫혔어요.').waitFor();
    expect(await frame.getByRole('textbox', { name: '프롬프트' }).inputValue()).toBe('안녕');
    expect(jobs).toEqual([]);
  },
);

test('a first question that failed while its user was signed out has its words back', async () => {
  const { page, frame, send } = await openTool('text');
  const { user_id } = await (await page.request.get('/api/auth/me')).json();
  const prompt = frame.getByRole('textbox', { name: '프롬프트' });
  const fail = await holdFailingJob(page);
  await Promise.all([page.waitForResponse('**/api/generate/jobs'), send('안녕')]);
  await press(page, '＋ 새로 만들기');
  await expect.poll(() => prompt.inputValue()).toBe('');
  page.removeAllListeners('response'); // without a session, the answer is 401
  await press(page, '로그아웃');
  await page.getByRole('textbox', { name: '아이디' }).fill(user_id);
  await page.getByLabel('비밀번호').first().fill('a long password');
  await page.keyboard.press('Enter');
  await prompt.waitFor();
  fail();
  await expect.poll(() => page.evaluate(() => JSON.stringify(localStorage))).toContain('점검 중이에요.');
  await press(page, '＋ 새로 만들기');
  await frame.getByText('실패: 점검 중이에요.').waitFor();
  expect(await prompt.inputValue()).toBe('안녕');
});

test('what no list has yet is a press away, and a job also when its page has gone', async () => {
  const { page, frame, send } = await openTool('text');
  const prompt = frame.getByRole('textbox', { name: '프롬프트' });
  const isDone = await holdJobs(page);
  await Promise.all([page.waitForResponse('**/api/generate/jobs'), send('바다')]);
  for (const question of ['산', '강']) {
    await press(page, '＋ 새로 만들기');
    await expect.poll(() => prompt.inputValue()).toBe('');
    await prompt.fill(question);
  }
  await press(page, '✏️ 산');
  await expect.poll(() => prompt.inputValue()).toBe('산');
  await press(page, '⏳ 바다');
  await frame.getByText('바다').waitFor();
  await press(page, '✏️ 강');
  await expect.poll(() => prompt.inputValue()).toBe('강');

  await page.goto('/studio/text');
  await press(page, '⏳ 바다');
  isDone();
  await frame.getByText('질문: 1개').waitFor();
  await page.getByRole('link', { name: '바다' }).waitFor();

  // The library turns into the tool that has made an item.
  await page.getByRole('link', { name: '라이브러리' }).click();
  await frame.getByTitle('이 작업 이어서 열기').click();
  await prompt.fill('섬');
  await page.getByRole('link', { name: '라이브러리' }).click();
  await frame.getByRole('article').waitFor();
  await page.getByRole('link', { name: '채팅' }).click();
  await expect.poll(() => prompt.inputValue()).toBe('섬');
});

test('by keyboard alone a folder is made, a tile moved into it, and its picture saved', async () => {
  const { page, frame, send } = await openTool('image?prompt=해바라기');
  await send('해바라기');
  await frame.getByAltText('해바라기').waitFor();
  // The system's own dialog is out of a test's reach.
  await page.addInitScript('delete window.showSaveFilePicker');
  await page.goto('/studio/library');
  const pressOn = async (selector: string) => {
    const target = frame.locator(selector);
    await target.waitFor();
    while (!(await target.evaluate((element) => element.matches(':focus')))) await page.keyboard.press('Tab');
    // A dialog takes no Enter that nobody can have meant for it.
    await page.waitForTimeout(500);
    await page.keyboard.press('Enter');
  };

  await pressOn('button:has-text("New Folder")');
  await page.keyboard.insertText('과학');
  await page.keyboard.press('Enter');
  await pressOn('[title="폴더로 이동"]');
  await frame.locator(':focus', { hasText: '받은함' }).waitFor();
  await page.keyboard.press('ArrowDown');
  await frame.locator(':focus', { hasText: '과학' }).waitFor();
  await page.keyboard.press('Enter');
  await frame.getByRole('button', { name: '과학 1' }).waitFor();

  await pressOn('[title="이 작업 이어서 열기"]');
  await pressOn('[title="클릭하면 크게 보기·다운로드"]');
  await pressOn('button:has-text("다운로드")');
  const download = page.waitForEvent('download');
  await pressOn('button:has-text("확인")');
  expect((await download).suggestedFilename()).toBe('해바라기.png');
});

test('of the tools that were left, the longest unseen go, but nothing that is half-written', async () => {
  const { page, frame } = await openTool('text');
  for (let id = 0; id < 11; id++)
    await page.request.post('/api/generate/jobs', {
      data: { model_id: 'sample-image', params: { prompt: `그림 ${id}` }, session_id: `s_${id}` },
    });
  await frame.getByRole('textbox', { name: '프롬프트' }).fill('긴 질문');
  await page.getByRole('link', { name: '라이브러리' }).click();
  await frame.getByText('내가 만든 모든').waitFor();
  await page.getByRole('link', { name: '이미지' }).click();
  const rows = page.getByRole('complementary').getByRole('link');
  await rows.nth(10).waitFor();
  for (const row of await rows.all()) {
    await row.click();
    await frame.getByAltText('그림').first().waitFor();
  }
  await expect.poll(() => page.locator('iframe').count()).toBe(1 + 8 + 1);
  await page.getByRole('link', { name: '채팅' }).click();
  expect(await frame.getByRole('textbox', { name: '프롬프트' }).inputValue()).toBe('긴 질문');
});
