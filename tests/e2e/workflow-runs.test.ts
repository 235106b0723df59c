import { expect, test } from 'vitest';
import { canvasUser, ref } from './canvas-user.ts';

const CHAIN = [
  { id: 'n1', type: 'text', prompt: '바다' },
  { id: 'n2', type: 'image', prompt: ref('n1') },
  { id: 'n3', type: 'image', prompt: '밤', params: { ref_images: [ref('n2')] } },
] as const;

const valuesOf = (run?: { outputs: object }) => Object.keys(run?.outputs ?? {});

test('a poster from the market is paid for once, whatever is reloaded', async () => {
  const { page, frame, button, sees, jobs, runs } = await canvasUser();
  await page.goto('/studio/market');
  await frame.getByRole('article', { name: '포스터' }).getByRole('button', { name: '실행' }).click();
  await button('확인').click();
  await sees('2 / 2 단계');
  await frame.getByAltText('가을 축제').waitFor();
  expect(await runs('wf_sample_poster')).toMatchObject([{ done: 1 }]);
  await page.reload();
  await frame.getByAltText('가을 축제').waitFor();
  await button('완료').click();
  await sees('✓ 완료');
  await page.reload();
  await frame.getByAltText('가을 축제').waitFor();
  const [run] = await runs('wf_sample_poster');
  expect(jobs).toMatchObject([{ session_id: `w${run?.id}_n2`, params: { aspect_ratio: '3:4' } }]);
});

test('a film goes from tool to tool for what was estimated, and opens again from the library', async () => {
  const { page, frame, button, sees, jobs, read, done } = await canvasUser();
  const { credits } = await read('/workflows/wf_sample_film/estimate');
  await page.goto('/studio/canvas?wf=wf_sample_film');
  await button('▷ 전체 실행').click();
  await sees(`예상 차감: ${credits} 크레딧`);
  await button('확인').click();
  await sees('샘플 · AI 생성 아님');
  for (const step of [2, 3]) {
    await button(/다음 단계/).click();
    await sees(`${step} / 3 단계`);
    expect(jobs).toHaveLength(step - 1);
    await button('▷').click();
  }
  await button('완료').click();
  await sees('✓ 완료');
  expect(jobs[2]?.params.start_frame).toMatch(/\.png$/);
  await page.getByText(`${1000 - credits} 크레딧`).waitFor();

  await page.getByRole('link', { name: '라이브러리' }).click();
  await page.waitForURL('**/library');
  await frame.getByRole('article').hover();
  await sees('🧩 3');
  await frame.getByRole('article').getByText('🧩', { exact: true }).click();
  await expect.poll(done).toEqual(['n1', 'n2', 'n3']);
  await button('내 워크플로우로 저장').click();
  await button('확인').click();
  await sees('내 워크플로우로 저장했습니다. (결과 3건 함께 저장)');
});

test('an edit clears what depended on it, for good, and nothing runs with an input missing', async () => {
  const { page, open, run, select, button, prompt, sees, jobs, runs, done, refocus } = await canvasUser();
  const wf = await open(...CHAIN);
  await select('n2');
  await button('▷ 실행').dblclick();
  await sees('먼저 n1 노드를 실행해주세요.');
  for (const { id } of CHAIN) await run(id);
  await page.getByText('987 크레딧').waitFor();

  // A read that began before the edit ends after it.
  let endRead: (() => Promise<void>) | undefined;
  await page.route(
    `**/api/workflows/${wf}`,
    async (route) => {
      const response = await route.fetch();
      endRead = () => route.fulfill({ response });
    },
    { times: 1 },
  );
  await select('n2');
  await refocus();
  await expect.poll(() => endRead).toBeDefined();
  const drops: unknown[] = [];
  page.on('request', (request) => request.url().endsWith('/outputs') && drops.push(request.postDataJSON()));
  await prompt.pressSequentially('abc');
  await expect.poll(async () => valuesOf((await runs(wf))[0])).toEqual(['n1']);
  await endRead?.();
  await button('저장').click();
  await sees('저장했습니다. (결과 1건 함께 저장)');
  expect(drops).toEqual([{ set: null, drop: ['n2', 'n3'] }]);

  await page.goto(`/studio/canvas?wf=${wf}&rid=${(await runs(wf))[0]?.id}`);
  await select('n2');
  await prompt.waitFor();
  await expect.poll(() => prompt.isEnabled()).toBe(true);
  expect(await done()).toEqual(['n1']);
  await prompt.fill(ref('n3'));
  await button('▷ 실행').click();
  await sees('먼저 n3 노드를 실행해주세요.');
  await prompt.fill(ref('n2'));
  await button('▷ 저장본 실행').click();
  await sees('먼저 n2 노드를 실행해주세요.');
  expect(jobs).toHaveLength(3);
});

test('an earlier round is shown as it was, and stays so when it is edited and run', async () => {
  const { page, frame, open, run, select, button, prompt, sees, jobs, runs, done, drag, card, workflow } =
    await canvasUser();
  const wf = await open(...CHAIN.slice(0, 2));
  await run('n1');
  await run('n2');
  await page.reload();
  await select('n2');
  await prompt.fill('둘째 회차');
  await run('n2');
  await prompt.fill('저장 안 함');

  const chooser = frame.getByTitle('이 워크플로우를 돌린 회차');
  await chooser.selectOption('1회차 · 결과 2개');
  await button('취소').click();
  expect(await prompt.inputValue()).toBe('저장 안 함');
  await chooser.selectOption('1회차 · 결과 2개');
  await button('회차 보기').click();
  await sees('1회차 결과를 보고 있습니다.');
  await sees('수정됨');
  expect([await prompt.inputValue(), await done()]).toEqual([ref('n1'), ['n1', 'n2']]);
  const first = (await runs(wf))[1];

  await drag(card('n2').getByRole('button'), [0, 80]);
  await select('n1');
  await frame.getByText('첫 메시지 · 처음부터').click();
  await prompt.press('End');
  await page.keyboard.type('와 산');
  await expect.poll(async () => (await runs(wf)).map(valuesOf)).toEqual([[], ['n1'], ['n1', 'n2']]);
  for (const attempt of [() => card('n2').dblclick(), () => button('저장').click()]) {
    await attempt();
    await sees('지금 보이는 노드는 지난 회차의 것이에요.');
    await button('취소').click();
  }
  expect((await workflow(wf)).graph.nodes[1]?.prompt).toBe('둘째 회차');
  await select('n1');
  await button('▷ 실행').click();
  await button('바꿔서 저장').click();
  await sees('n1 노드 실행 완료');
  expect(jobs.at(-1)?.params.prompt).toContain('바다와 산');
  await expect
    .poll(() => chooser.locator('option').allTextContents())
    .toEqual(['3회차 · 결과 1개 (최근)', '2회차 · 결과 1개', '1회차 · 결과 2개']);
  expect((await runs(wf))[2]).toEqual(first);
});

test('a chat goes on in its window and in the panel; cleared or deleted, it never returns', async () => {
  const { page, frame, open, card, button, prompt, sees, jobs, done, refocus, workflow } = await canvasUser({
    minutesAhead: -2,
  });
  const wf = await open(CHAIN[0]);
  await card('n1').dblclick();
  await sees('질문: 1개');
  await prompt.fill('더 자세히');
  await button('▷').click();
  await sees('질문: 2개');
  await button('다시 보내기 →').click(); // an answer comes to its node by itself
  await sees('✓ 보냄');
  await button('🧩 Canvas').click();
  await card('n1').getByText('더 자세히').waitFor();

  const question = frame.getByRole('textbox', { name: '이어서 물어보기' });
  await question.fill('셋째');
  await expect.poll(() => button('보내기').isEnabled()).toBe(true);
  await question.press('Enter');
  await sees('답변을 받았습니다.');
  expect(jobs[2]).toMatchObject({
    session_id: jobs[0]?.session_id,
    params: { prompt: expect.stringMatching(/바다.*더 자세히.*셋째/s) },
  });
  await expect.poll(() => question.inputValue()).toBe('');
  await button('저장').click();
  await sees('저장했습니다.');
  const questions = (await workflow(wf)).chats?.n1?.filter(({ role }) => role === 'user');
  expect(questions?.map(({ content }) => content)).toEqual(['바다', '더 자세히', '셋째']);

  async function staysCleared() {
    await Promise.all([page.waitForResponse(/\/api\/generations\?/), refocus()]);
    await button('저장').click();
    await sees('저장했습니다.');
    expect(await done()).toEqual([]);
  }
  await frame.getByText('첫 메시지 · 처음부터').click();
  await prompt.fill('산');
  await staysCleared();
  await button('창으로 열기 ↗').click();
  await expect.poll(() => jobs[3]?.params.prompt).toBe('사용자: 산\n\n어시스턴트:');
  await sees('질문: 1개');
  await button('🧩 Canvas').click();
  await card('n1').getByText('질문: 1개').waitFor();
  await button(/삭제/).click();
  await button('💬 채팅').click();
  await button('＋ 빈 채팅 노드').click();
  await staysCleared();
});

test('a job without an answer counts as stopped, and a result from another tab shows at once', async () => {
  const { page, open, card, button, sees, runs } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'audio', prompt: '도레미' });
  await page.route('**/api/generate/jobs', (route) => route.abort());
  await button('▷ 실행').click();
  await sees('서버에서는 이미 만들어졌을 수 있으니');
  await card('n1').getByText('중단됨').waitFor();

  const tab = await page.context().newPage();
  await tab.goto(`/studio/audio?wf=${wf}&rid=${(await runs(wf))[0]?.id}&step=0`);
  const tool = tab.frameLocator('iframe:visible');
  await tool.getByRole('button', { name: '▷' }).click();
  await tool.locator('audio').waitFor();
  await tool.getByRole('button', { name: '결과를 Canvas 로 →' }).click();
  await card('n1').locator('audio').waitFor();
});
