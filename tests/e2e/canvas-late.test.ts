import { expect, test } from 'vitest';
import { canvasUser, holdJobs, openOrders, ref, stretchJobs } from './canvas-user.ts';

test('a picture that comes after its node was edited and saved is not taken for one of the new prompt', async () => {
  const { page, open, card, button, prompt, sees, done, begin } = await canvasUser();
  await open({ id: 'n1', type: 'image', prompt: '산' });
  const release = await holdJobs(page);
  await begin();
  await page.reload();
  await card('n1').getByText('실행 중').waitFor();
  await prompt.fill('강');
  await button('저장').click();
  await sees('저장했습니다.');
  release();
  await expect.poll(() => openOrders(page)).toEqual([]);
  expect(await done()).toEqual([]);
  await page.reload();
  await card('n1').waitFor();
  await button('▷ 전체 실행').waitFor();
  await page.waitForTimeout(1000);
  expect(await done()).toEqual([]);
});

test('what a whole run has made is on the cards when the workflow is opened again', async () => {
  const { page, frame, open, run, card, button, sees, read } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'image', prompt: '산' });
  await run('n1');
  await button(/^▷ (전체|저장본) 실행$/).click();
  await button('확인').click();
  await frame.getByAltText('산').first().waitFor();
  await button('완료').click();
  await sees('✓ 완료');
  const [newest] = await read('/generations');
  await page.goto(`/studio/canvas?wf=${wf}`);
  await card('n1').locator('img').waitFor();
  await page.waitForTimeout(1000);
  expect(await card('n1').locator('img').getAttribute('src')).toBe(newest.outputs[0]);
});

test('a result that could not be kept when it came is on its card at the next visit', async () => {
  const { page, open, run, card, sees, read, begin } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'image', prompt: '산' });
  await run('n1');
  const release = await holdJobs(page);
  await begin();
  await page.route(`**/api/workflows/${wf}`, (route) => route.abort());
  release();
  await sees('n1 노드 실행 완료');
  await page.waitForTimeout(1500);
  await page.unroute(`**/api/workflows/${wf}`);
  const [newest] = await read('/generations');
  await page.goto(`/studio/canvas?wf=${wf}`);
  await card('n1').locator('img').waitFor();
  await expect.poll(() => card('n1').locator('img').getAttribute('src')).toBe(newest.outputs[0]);
});

test('a job of one workflow is under way on no other', async () => {
  const { page, open, store, card, button, begin } = await canvasUser();
  await open({ id: 'n1', type: 'image', prompt: '산' });
  const release = await holdJobs(page);
  await begin();
  const other = await store([{ id: 'n1', type: 'image', prompt: '강' }], '다른 것');
  await page.goto(`/studio/canvas?wf=${other}`);
  await button('▷ 전체 실행').waitFor();
  await page.waitForTimeout(1500);
  expect(await card('n1').getByText('실행 중').count()).toBe(0);
  release();
});

test('the next node is made of a picture that came late', async () => {
  const { page, open, run, select, card, sees, jobs, read, begin } = await canvasUser();
  const wf = await open(
    { id: 'n1', type: 'image', prompt: '산' },
    { id: 'n2', type: 'image', prompt: '강', params: { ref_images: [ref('n1')] } },
  );
  await run('n1');
  let held = true;
  await stretchJobs(page, () => !held);
  await select('n1');
  await begin();
  await page.goto(`/studio/canvas?wf=${wf}`);
  await card('n1').getByText('실행 중').waitFor();
  await select('n2');
  await begin();
  held = false;
  await sees('n2 노드 실행 완료');
  const late = (await read('/generations'))[1].outputs[0];
  await expect.poll(() => card('n1').locator('img').getAttribute('src')).toBe(late);
  await run('n2');
  expect(jobs.at(-1)?.params.ref_images).toEqual([late]);
});

test('a run whose page is loaded anew before the service has answered goes on', async () => {
  const { page, open, card, button, done, jobs } = await canvasUser();
  await open({ id: 'n1', type: 'image', prompt: '산' });
  const release = await holdJobs(page);
  const ordered = page.waitForRequest('**/api/generate/jobs');
  await button('▷ 실행').click();
  await ordered;
  // The new page comes late: until then the old one lives on.
  await page.route('**/studio/**', (route) => setTimeout(() => route.continue(), 1500), { times: 1 });
  await page.reload();
  await card('n1').getByText('실행 중').waitFor();
  release();
  await expect.poll(done).toEqual(['n1']);
  expect(jobs).toHaveLength(1);
});

test('two windows wait longer each time before they store a result that the service refuses', async () => {
  const { page, open, otherWindow, button, workflow } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'image', prompt: '산' });
  await (await otherWindow()).open(wf);
  let attempts = 0;
  await page.context().route(`**/api/workflows/${wf}`, (route) => {
    if (!route.request().postData()?.includes('.png')) return route.continue();
    attempts++;
    return route.abort();
  });
  await button('▷ 실행').click();
  await expect.poll(() => attempts).toBeGreaterThan(0);
  await page.waitForTimeout(5000);
  expect(attempts).toBeLessThan(20);
  await page.context().unroute(`**/api/workflows/${wf}`);
  await expect.poll(async () => Object.keys((await workflow(wf)).outputs ?? {})).toEqual(['n1']);
});
