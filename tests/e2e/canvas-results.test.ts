import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { picture } from '../../service/testing/media.ts';
import { canvasUser, holdJobs, openOrders, ref } from './canvas-user.ts';
import { signUp } from './visitor.ts';

test('who is back before a film is done gets it onto its card without paying again', async () => {
  const { page, frame, open, card, done, jobs, workflow, runs, begin } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'video', prompt: '바다', params: { duration: 2 } });
  const release = await holdJobs(page);
  await begin();
  await page.getByRole('link', { name: '채팅' }).click();
  await page.waitForURL('**/text');
  await frame.getByRole('textbox').first().waitFor();
  await page.goto(`/studio/canvas?wf=${wf}`);
  await card('n1').getByText('실행 중').waitFor();
  release();
  await expect.poll(done).toEqual(['n1']);
  await expect.poll(async () => Object.keys((await workflow(wf)).outputs ?? {})).toEqual(['n1']);
  expect([jobs.length, Object.keys((await runs(wf))[0]?.outputs ?? {})]).toEqual([1, ['n1']]);
  await expect.poll(() => openOrders(page)).toEqual([]);
});

const slowDown = (page: Page) =>
  page.route('**/api/**', (route) => setTimeout(() => route.continue().catch(() => {}), 300));

/** From now on, the service hears nothing of this page until the given function is called. */
async function holdLine(page: Page): Promise<() => void> {
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.route('**/api/**', (route) => released.then(() => route.continue()).catch(() => {}));
  return release;
}

test('a run that another tool is chosen right after goes on, and is found again by who comes back', async () => {
  const { page, open, button, sees, jobs } = await canvasUser();
  await open({ id: 'n1', type: 'image', prompt: '바다' });
  await slowDown(page);
  await button('▷ 실행').click();
  await page.getByRole('link', { name: '라이브러리' }).click();
  await page.waitForURL('**/library');
  await page.goBack();
  await sees('n1 노드 실행 완료');
  expect(jobs).toHaveLength(1);
});

test('a run that has yet to be ordered is seen, too, by who opens its workflow by another address', async () => {
  const { page, frame, open, button, sees, jobs } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'image', prompt: '바다' });
  const release = await holdLine(page);
  await button('▷ 실행').click();
  await page.getByRole('link', { name: '라이브러리' }).click();
  await page.waitForURL('**/library');
  // As the library opens a run.
  await page.evaluate((workflow) => {
    const library = document.querySelector<HTMLIFrameElement>('iframe:not([inert])')?.contentWindow;
    const data = { type: 'qd:open', app: 'canvas', wf: workflow, runId: 'r_earlier' };
    dispatchEvent(new MessageEvent('message', { source: library ?? null, origin: location.origin, data }));
  }, wf);
  await frame.getByRole('button', { name: '실행 중…' }).waitFor();
  release();
  await sees('n1 노드 실행 완료');
  expect(jobs).toHaveLength(1);
});

test('a picture that is sent to its node arrives though the Canvas is opened right after', async () => {
  const { page, frame, open, card, button, read } = await canvasUser();
  await open({ id: 'n1', type: 'image', prompt: '바다' });
  await card('n1').dblclick();
  await button('▷').click();
  await frame.getByAltText('바다').first().waitFor();
  await slowDown(page);
  await button('결과를 Canvas 로 →').click();
  await page.getByRole('link', { name: '메시지' }).click();
  await page.getByRole('link', { name: 'Canvas', exact: true }).click();
  await page.getByRole('link', { name: /내 것/ }).click();
  const [picture] = await read('/generations');
  await expect.poll(() => card('n1').locator('img').getAttribute('src')).toBe(picture.outputs[0]);
});

test('what is brought in is not lost when another tool is chosen', async () => {
  const { page, open, run, card, button, dropTile, read, workflow } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'image', prompt: '산' }, { id: 'n2', type: 'image', prompt: '강' });
  await run('n1');
  const [made] = await read('/generations');
  await slowDown(page);
  await dropTile(card('n2'), { modality: 'image', session_id: made.session_id });
  await page.getByRole('link', { name: '메시지' }).click();
  await expect.poll(async () => (await workflow(wf)).outputs?.n2).toBe(made.outputs[0]);

  await page.getByRole('link', { name: 'Canvas', exact: true }).click();
  await page.getByRole('link', { name: /내 것/ }).click();
  await card('n2').locator('img').waitFor();
  await button('📷 사진').click();
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    button('💻 PC 에서 올리기').click(),
  ]);
  const buffer = await picture(8, 8).png().toBuffer();
  await chooser.setFiles({ name: 'a.png', mimeType: 'image/png', buffer });
  await page.getByRole('link', { name: '메시지' }).click();
  await page.goBack();
  await button('✕ 비우기').waitFor();
});

test('a whole run that another tool is chosen right after says that it has not begun', async () => {
  const { page, open, button, jobs } = await canvasUser();
  await open({ id: 'n1', type: 'image', prompt: '바다' });
  await button('▷ 전체 실행').click();
  await button('확인').waitFor();
  const release = await holdLine(page);
  await button('확인').click();
  await page.getByRole('link', { name: '메시지' }).click();
  await page.waitForURL('**/mail');
  release();
  await page.getByText('다른 도구를 열어서 여기서 멈췄어요').waitFor();
  expect(jobs).toEqual([]);
});

test('a whole run can go on after its next step was asked for and another tool chosen', async () => {
  const { page, frame, open, button } = await canvasUser();
  await open({ id: 'n1', type: 'image', prompt: '산' }, { id: 'n2', type: 'image', prompt: '강' });
  await button('▷ 전체 실행').click();
  await button('확인').click();
  await frame.getByAltText('산').first().waitFor();
  const release = await holdLine(page);
  await button('다음 단계 · 이미지 →').click();
  await page.getByRole('link', { name: '메시지' }).click();
  await page.waitForURL('**/mail');
  release();
  await page.getByText('다른 도구를 열어서 여기서 멈췄어요').waitFor();
  await page.keyboard.press('Escape');
  await page.goBack();
  await button('다음 단계 · 이미지 →').waitFor();
});

test('a whole run begins though its first tool is left before it has opened', async () => {
  const { page, open, button, jobs } = await canvasUser();
  await open({ id: 'n1', type: 'image', prompt: '바다' });
  await slowDown(page);
  await button('▷ 전체 실행').click();
  await button('확인').click();
  await page.waitForURL('**/image?*');
  const left = page.waitForURL('**/mail');
  // The line is lost for a moment.
  await page.route('**/api/auth/me', (route) => left.then(() => route.abort()), { times: 8 });
  await page.getByRole('link', { name: '메시지' }).click();
  await expect.poll(() => jobs.length).toBe(1);
});

test('a node that is edited while its picture is made is run anew, and keeps the later one', async () => {
  const { page, open, card, button, prompt, jobs, sees, read, begin } = await canvasUser();
  await open({ id: 'n1', type: 'image', prompt: '산' });
  const release = await holdJobs(page);
  await begin();
  await page.reload();
  await card('n1').getByText('실행 중').waitFor();
  await prompt.fill('강');
  release();
  await button('▷ 실행').click();
  await sees('n1 노드 실행 완료');
  const [river] = await read('/generations');
  await page.reload();
  await card('n1').locator('img').waitFor();
  expect(await card('n1').locator('img').getAttribute('src')).toBe(river.outputs[0]);
  expect(jobs).toHaveLength(2);
});

test('a step that is reloaded while it is made receives its result', async () => {
  const { page, frame, button, sees, jobs } = await canvasUser();
  const release = await holdJobs(page);
  await page.goto('/studio/market');
  await frame.getByRole('article', { name: '포스터' }).getByRole('button', { name: '실행' }).click();
  await Promise.all([page.waitForResponse('**/api/generate/jobs'), button('확인').click()]);
  await page.reload();
  await sees('포스터');
  await page.waitForTimeout(1000);
  release();
  await frame.getByAltText('가을 축제').first().waitFor();
  await button('완료').click();
  await sees('✓ 완료');
  expect(jobs).toHaveLength(1);
});

test('the rail and the balance learn of a film whose page has gone', async () => {
  const { page, frame, button } = await canvasUser();
  await page.goto('/studio/video?prompt=바다');
  const release = await holdJobs(page);
  await Promise.all([page.waitForResponse('**/api/generate/jobs'), button('▷').click()]);
  await page.reload();
  await frame.getByRole('textbox').first().waitFor();
  await page.waitForTimeout(1000);
  release();
  await Promise.all([
    page.waitForRequest('**/api/credits/balance*'),
    page.waitForRequest('**/api/generations?modality=video*'),
  ]);
});

test('a picture that another tool has waited for comes to its node all the same', async () => {
  const { page, frame, open, run, card, read, begin } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'image', prompt: '산' });
  await run('n1');
  const release = await holdJobs(page);
  await begin();
  await page.getByRole('link', { name: '이미지' }).click();
  await page.getByRole('complementary').getByRole('link', { name: '내 것 · n1' }).click();
  const pictures = frame.getByAltText('산');
  await pictures.first().waitFor();
  release();
  await expect.poll(() => pictures.count()).toBe(2);
  await page.goto(`/studio/canvas?wf=${wf}`);
  const [newest] = await read('/generations');
  await expect.poll(() => card('n1').locator('img').getAttribute('src')).toBe(newest.outputs[0]);
});

test('a copy of a built-in workflow gets what is still made for it, also on the next visit', async () => {
  const { page, frame, card, select, button, sees, done, begin } = await canvasUser();
  await page.goto('/studio/canvas?wf=wf_sample_film');
  await select('n1');
  const release = await holdJobs(page);
  await begin();
  await page.reload();
  await card('n1').getByText('실행 중').waitFor();
  await button('내 워크플로우로 저장').click();
  await frame.getByRole('dialog').getByRole('textbox').fill('내 영화');
  await button('확인').click();
  await sees('내 워크플로우로 저장했습니다.');
  release();
  await expect.poll(done).toEqual(['n1']);
  await page.reload();
  await expect.poll(done).toEqual(['n1']);
});

test('who comes back to a node is told that its job has failed meanwhile', async () => {
  const { page, open, card, sees, begin } = await canvasUser();
  await open({ id: 'n1', type: 'image', prompt: '산' });
  let state = 'running';
  const answer = () => ({ json: { job_id: 'j', state, error: '점검 중이에요.' } });
  await page.context().route('**/api/generate/jobs**', (route) => route.fulfill(answer()));
  await begin();
  await page.getByRole('link', { name: '메시지' }).click();
  await page.waitForURL('**/mail');
  state = 'failed';
  await page.waitForResponse('**/api/generate/jobs/j');
  await page.goBack();
  await sees('실행 실패: 점검 중이에요.');
  await card('n1').getByText('실패').waitFor();
});

test('a card that is moved while a run is ordered is not put back when another tool is chosen', async () => {
  const { page, open, button, card, drag } = await canvasUser();
  await open({ id: 'n1', type: 'image', prompt: '산' });
  await slowDown(page);
  const saved = page.waitForResponse((response) => response.request().method() === 'PUT');
  await button('▷ 실행').click();
  await saved;
  await drag(card('n1').getByRole('button').first(), [0, 150]);
  const moved = await card('n1').boundingBox();
  await page.getByRole('link', { name: '메시지' }).click();
  await page.waitForURL('**/mail');
  await page.goBack();
  await card('n1').getByText('완료').waitFor();
  expect(await card('n1').boundingBox()).toMatchObject({ x: moved?.x, y: moved?.y });
});

test('who leaves while a job is ordered, which then fails at once, is told so', async () => {
  const { page, open, card, button } = await canvasUser();
  await open({ id: 'n1', type: 'image', prompt: '산' });
  const failed = { json: { job_id: 'j', state: 'failed', error: '점검 중이에요.' } };
  const release = await holdLine(page);
  await page.route('**/api/generate/jobs', (route) => route.fulfill(failed));
  await button('▷ 실행').click();
  await page.getByRole('link', { name: '메시지' }).click();
  await page.waitForURL('**/mail');
  release();
  await page.getByText('실행 실패: 점검 중이에요.').waitFor();
  await page.keyboard.press('Escape');
  await page.goBack();
  await card('n1').getByText('실패').waitFor();
});

test('who signs in next pays for nothing that was asked for before', async () => {
  const { page, frame, button, jobs } = await canvasUser();
  await page.route('**/api/generate/jobs', () => {}, { times: 1 }); // a line that is lost
  await page.goto('/studio/image?prompt=바다');
  await Promise.all([page.waitForRequest('**/api/generate/jobs'), button('▷').click()]);
  page.removeAllListeners('response'); // without a session, the answer is 401
  await page.getByRole('button', { name: '로그아웃' }).click();
  await page.getByRole('button', { name: '나가기' }).click();
  await page.getByLabel('비밀번호').waitFor();
  await signUp(page);
  await page.reload();
  await frame.getByRole('textbox').first().waitFor();
  await page.waitForTimeout(1000);
  expect(jobs).toHaveLength(1);
});

test('a trial that was never sent replaces no result', async () => {
  const { page, frame, open, run, button, card, sees, prompt, read } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'image', prompt: '산' });
  await run('n1');
  await button('저장').click();
  await sees('저장했습니다.');
  const [chosen] = await read('/generations');
  await page.goto(`/studio/canvas?wf=${wf}`);
  await card('n1').dblclick();
  await sees('✓ 보냄');
  await prompt.fill('강');
  await button('▷').click();
  await frame.getByAltText('강').first().waitFor();
  await button('🧩 Canvas').click();
  const picture = () => card('n1').locator('img').getAttribute('src');
  expect(await picture()).toBe(chosen.outputs[0]);
  await page.goto(`/studio/canvas?wf=${wf}`);
  expect(await picture()).toBe(chosen.outputs[0]);
});

test('two windows on one workflow keep the results of both', async () => {
  const { page, open, run, done, button, sees, workflow } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'image', prompt: '산' }, { id: 'n2', type: 'image', prompt: '강' });
  const other = await page.context().newPage();
  await other.goto(`/studio/canvas?wf=${wf}`);
  const second = other.frameLocator('iframe:visible');
  await second.locator('[data-node=n2]').getByRole('button').first().click();
  await run('n1');
  await second.getByRole('button', { name: '▷ 실행' }).click();
  await second.getByText('n2 노드 실행 완료').waitFor();
  await button('저장').click();
  await sees('저장했습니다. (결과 2건 함께 저장)');
  await second.getByRole('button', { name: '저장', exact: true }).click();
  await second.getByText('저장했습니다. (결과 2건 함께 저장)').waitFor();
  expect(await done()).toEqual(['n1', 'n2']);
  await page.goto(`/studio/canvas?wf=${wf}`);
  await expect.poll(done).toEqual(['n1', 'n2']);
  expect(Object.keys((await workflow(wf)).outputs ?? {}).sort()).toEqual(['n1', 'n2']);
});

test('a node is made of the pictures that the cards show, whichever window made them', async () => {
  const { page, open, run, button, sees, jobs, card, read } = await canvasUser();
  const wf = await open(
    { id: 'n1', type: 'image', prompt: '산' },
    { id: 'n2', type: 'video', prompt: '해', params: { start_frame: ref('n1'), duration: 2 } },
  );
  await run('n1');
  const other = await page.context().newPage();
  await other.goto(`/studio/canvas?wf=${wf}`);
  const second = other.frameLocator('iframe:visible');
  await second.locator('[data-node=n1]').getByRole('button').first().click();
  await second.getByRole('button', { name: '▷ 실행' }).click();
  await second.getByText('n1 노드 실행 완료').waitFor();
  const [newest] = await read('/generations');
  await button('저장').click();
  await sees('저장했습니다.');
  await run('n2');
  expect(jobs[1]?.params.start_frame).toBe(newest.outputs[0]);
  expect(await card('n1').locator('img').getAttribute('src')).toBe(newest.outputs[0]);
});

test('a line that is lost while a result is stored is no reason to worry', async () => {
  const { page, frame, open, run, jobs } = await canvasUser();
  await open({ id: 'n1', type: 'text', prompt: '산' }, { id: 'n2', type: 'text', prompt: ref('n1') });
  await page.route('**/api/workflows/runs/*/outputs', (route) => route.abort(), { times: 1 });
  await run('n1');
  expect(await frame.getByRole('alert').allInnerTexts()).toEqual([]);
  await run('n2');
  expect(jobs[1]?.params.prompt).toContain('산');
});

test('an earlier result that is saved again stays when the workflow is reopened', async () => {
  const { page, open, run, sees, read, card, button, drag, runs } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'image', prompt: '산' });
  const picture = () => card('n1').locator('img').getAttribute('src');
  await run('n1');
  await page.goto(`/studio/canvas?wf=${wf}`);
  await card('n1').locator('img').waitFor();
  await run('n1');
  const [, first] = await read('/generations');
  const [, earlier] = await runs(wf);
  await page.goto(`/studio/canvas?wf=${wf}&rid=${earlier?.id}`); // as the library opens an older run
  await expect.poll(picture).toBe(first.outputs[0]);
  await drag(card('n1').getByRole('button'), [0, 80]);
  await button('저장').click();
  await sees('저장했습니다.');
  await page.goto(`/studio/canvas?wf=${wf}`);
  await card('n1').locator('img').waitFor();
  await page.waitForTimeout(500);
  expect(await picture()).toBe(first.outputs[0]);
});

test('after its session was deleted, a step still brings its next result to the Canvas', async () => {
  const { page, frame, button, card, prompt, jobs } = await canvasUser();
  await page.goto('/studio/market');
  await frame.getByRole('article', { name: '포스터' }).getByRole('button', { name: '실행' }).click();
  await button('확인').click();
  await frame.getByAltText('가을 축제').first().waitFor();
  await button(/세션 삭제/).click();
  await frame.getByRole('dialog').getByRole('button').last().click();
  await frame.getByAltText('가을 축제').first().waitFor({ state: 'detached' });
  await prompt.fill('눈');
  await button('▷').click();
  await frame.getByAltText('눈').first().waitFor();
  expect(jobs[1]?.session_id).toBe(jobs[0]?.session_id);
  await button('🧩 Canvas').click();
  await card('n2').locator('img').waitFor();
});

test('the address follows the first save', async () => {
  const { page, frame, card, button, run, prompt, sees } = await canvasUser();
  await page.goto('/studio/canvas');
  await button('🖼 이미지').click();
  await button('＋ 빈 이미지 노드').click();
  await prompt.fill('산');
  await button('저장').click();
  await frame.getByRole('dialog').getByRole('textbox').fill('새 것');
  await button('확인').click();
  await sees('내 워크플로우로 저장했습니다.');
  await expect.poll(() => page.url()).toMatch(/wf=u\d+$/);
  await run('n1');
  await sees('n1 노드 실행 완료');
  await page.getByRole('link', { name: '라이브러리' }).click();
  await page.waitForURL('**/library');
  await frame.getByRole('article').first().waitFor();
  await page.goBack();
  await card('n1').locator('img').waitFor();
  await page.reload();
  await card('n1').locator('img').waitFor();
});

test('a new workflow is begun after the first one was saved', async () => {
  const { page, frame, card, button, sees } = await canvasUser();
  await page.goto('/studio/canvas');
  await button('🖼 이미지').click();
  await button('＋ 빈 이미지 노드').click();
  await button('저장').click();
  await frame.getByRole('dialog').getByRole('textbox').fill('새 것');
  await button('확인').click();
  await sees('내 워크플로우로 저장했습니다.');
  await page.getByRole('button', { name: '＋ 새로 만들기' }).click();
  await sees('워크플로우를 열어주세요');
  expect(await card('n1').count()).toBe(0);
});

test('a page that the service leaves without an answer is tried again, and pays for nothing before', async () => {
  const { page, frame, button, card, sees, jobs } = await canvasUser();
  const whenSilent = async (path: string, open: () => Promise<unknown>) => {
    await page.route(path, (route) => route.abort());
    await open();
    await sees('페이지를 불러오지 못했어요');
    await page.unroute(path);
    await button('다시 시도').click();
  };
  await page.goto('/studio/market');
  await frame.getByRole('article', { name: '포스터' }).getByRole('button', { name: '실행' }).click();
  await whenSilent('**/api/workflows/wf_sample_poster', () => button('확인').click());
  await frame.getByAltText('가을 축제').first().waitFor();
  expect(jobs).toHaveLength(1);
  await whenSilent('**/api/workflows/*/runs', () => page.goto('/studio/canvas?wf=wf_sample_poster'));
  await card('n2').locator('img').waitFor();
});
