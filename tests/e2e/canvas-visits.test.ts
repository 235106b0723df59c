import { expect, test } from 'vitest';
import { canvasUser, ref } from './canvas-user.ts';

const FILM = [
  { id: 'n1', type: 'text', prompt: '바다' },
  { id: 'n2', type: 'image', prompt: ref('n1') },
  { id: 'n3', type: 'video', prompt: '해가 뜬다', params: { start_frame: ref('n2'), duration: 2 } },
] as const;

test('a film made on many visits is kept as it was saved, and each of its steps is paid for once', async () => {
  const { page, frame, open, run, select, button, card, prompt, sees, jobs, runs, done, read, workflow } =
    await canvasUser({ minutesAhead: 2 });
  const wf = await open(...FILM);
  await select('n1');
  await prompt.fill('바닷가');
  await run('n1');
  const saved = (await workflow(wf)).graph;

  await page.reload();
  await card('n2').dblclick();
  await button('▷').click();
  await frame.getByAltText('바닷가').first().waitFor();
  await page.getByRole('link', { name: '라이브러리' }).click();
  await page.waitForURL('**/library');
  await frame.getByRole('article').first().waitFor();
  await page.goBack();
  await frame.getByAltText('바닷가').first().waitFor();
  await button('결과를 Canvas 로 →').click();
  await sees('✓ 보냄');

  // The third visit ends before its result has come.
  await page.goto(`/studio/canvas?wf=${wf}`);
  await expect.poll(done).toEqual(['n1', 'n2']);
  await select('n3');
  await Promise.all([page.waitForResponse('**/api/generate/jobs'), button('▷ 실행').click()]);
  await page.reload();
  await expect.poll(async () => (await read('/generations')).length).toBe(3);
  await page.reload();
  await frame.getByTitle('이 워크플로우를 돌린 회차').selectOption('3회차 · 결과 1개 (최근)');
  await sees('3회차 결과를 보고 있습니다.');
  await card('n3').locator('video').waitFor();
  await button('▷ 전체 실행').waitFor();

  await page.reload();
  await expect.poll(done).toEqual(['n1', 'n2', 'n3']);
  expect((await workflow(wf)).graph).toMatchObject(saved);
  expect(jobs.map(({ session_id }) => session_id)).toEqual(
    (await runs(wf)).map(({ id }, index) => `w${id}_n${3 - index}`).reverse(),
  );
  expect(jobs[2]?.params.start_frame).toMatch(/\.png$/);
  await page.getByText('978 크레딧').waitFor();

  // What the picture was made of belongs to another round: its window begins anew, with its prompt.
  await card('n2').dblclick();
  await sees('n2 노드');
  await expect.poll(() => prompt.inputValue()).toContain('바닷가');
});

test('a node of a whole run goes on in a round of its own', async () => {
  const { page, frame, open, run, select, button, card, prompt, sees, runs } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'image', prompt: '산' });
  await button('▷ 전체 실행').click();
  await button('확인').click();
  await frame.getByAltText('산').first().waitFor();
  await button('완료').click();
  await sees('✓ 완료');
  await button('🧩 Canvas').click();
  await select('n1');
  await prompt.fill('강');
  await run('n1');
  // The address still names the whole run.
  await page.reload();
  await card('n1').locator('img').waitFor();
  await card('n1').dblclick();
  await sees('✓ 보냄');
  await frame.getByAltText('강').first().waitFor();
  expect((await runs(wf)).map(({ mode, outputs }) => [mode, Object.keys(outputs)])).toEqual([
    ['canvas', ['n1']],
    ['', ['n1']],
  ]);
});

test('the Canvas is left without a question, and is as it was when the user comes back', async () => {
  const { page, frame, button, card, prompt, sees, store } = await canvasUser();
  // An earlier version marked edits by their time.
  const node = { id: 'n1', type: 'text', prompt: '바다', since: 1_767_000_000_000 } as const;
  const wf = await store([node], '내 것', { n1: '저장된 답' });
  await store([{ id: 'n1', type: 'text' }], '다른 것');
  const unloads: string[] = [];
  page.on('dialog', (dialog) => {
    unloads.push(dialog.type());
    return dialog.dismiss();
  });
  const leaveBy = (name: string) => page.getByRole('link', { name, exact: true }).click();

  await page.goto(`/studio/canvas?wf=${wf}`);
  await card('n1').getByText('저장된 답').waitFor();
  await frame.getByText('첫 메시지 · 처음부터').click();
  await button('▷ 처음부터 다시 실행').click();
  await sees('n1 노드 실행 완료');
  await leaveBy('메시지');
  await page.waitForURL('**/mail');
  await page.goBack();

  await card('n1').getByText('질문: 1개').waitFor();
  const question = frame.getByRole('textbox', { name: '이어서 물어보기' });
  await question.fill('반쯤');
  await card('n1').dblclick();
  await button('🧩 Canvas').click();
  await expect.poll(() => question.inputValue()).toBe('반쯤');
  await prompt.fill('산');
  for (const leave of [
    () => leaveBy('메시지'),
    () => leaveBy('🧩 다른 것'),
    () => page.getByRole('button', { name: '＋ 새로 만들기' }).click(),
  ]) {
    const before = page.url();
    await leave();
    await page.waitForURL((url) => url.href !== before);
    await page.goBack();
    await expect.poll(() => prompt.inputValue()).toBe('산');
  }
  await page.evaluate(() => location.reload());
  await expect.poll(() => unloads).toEqual(['beforeunload']);
  await leaveBy('메시지');
  await page.getByRole('button', { name: '로그아웃' }).click();
  await page.getByRole('button', { name: '머무르기' }).click();
  await leaveBy('Canvas');
  expect(await prompt.inputValue()).toBe('산');
});

test('a new workflow can be returned to when another one was looked at before it was saved', async () => {
  const { page, store, button, card, prompt } = await canvasUser();
  await store([{ id: 'n1', type: 'image', prompt: '산' }]);
  await page.goto('/studio/canvas');
  await button('🖼 이미지').click();
  await button('＋ 빈 이미지 노드').click();
  await prompt.fill('강');
  await page.getByRole('link', { name: '내 것' }).click();
  await card('n1').getByText('산').waitFor();
  await page.getByRole('button', { name: '✏️ 새 워크플로우 · 강' }).click();
  await expect.poll(() => prompt.inputValue()).toBe('강');
});

test("after a look into a node's chat, 채팅 is the user's own again, and a run that was left goes on", async () => {
  const { page, open, run, card, button, prompt, sees, jobs } = await canvasUser();
  const choose = (name: string) => page.getByRole('link', { name, exact: true }).click();
  await open({ id: 'n1', type: 'text', prompt: '바다' }, { id: 'n2', type: 'image', prompt: ref('n1') });
  await run('n1');
  await card('n1').dblclick();
  await page.waitForURL('**/text?*');
  await sees('✓ 보냄');
  await choose('Canvas');
  await choose('채팅');
  await sees('대화를 시작해보세요');
  await prompt.fill('비밀');
  await page.keyboard.press('Enter');
  await expect.poll(() => jobs.at(-1)?.session_id).toMatch(/^s_/);
  await page.getByRole('complementary', { name: '이전 작업' }).getByRole('link').last().click();
  await page.waitForURL('**/text?rsid=wr_*');
  await choose('Canvas');
  await choose('채팅');
  await sees('비밀');

  await choose('Canvas');
  await button('▷ 전체 실행').click();
  await button('확인').click();
  await sees('1 / 2 단계');
  await choose('Canvas');
  await card('n1').waitFor();
  await choose('채팅');
  await button(/다음 단계/).click();
  await sees('2 / 2 단계');
  await choose('채팅');
  await sees('비밀');
});

test("a question that a node's window could not order before it closed fails no card, and stands in its chat again", async () => {
  const { page, frame, open, run, card, prompt, sees, done } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'text', prompt: '바다' });
  await run('n1');
  await card('n1').dblclick();
  await frame.getByTitle('차감됩니다').waitFor();
  await page.route('**/api/models/estimate*', () => {});
  await prompt.fill('산');
  await Promise.all([page.waitForRequest('**/api/models/estimate*'), page.keyboard.press('Enter')]);
  page.on('dialog', (question) => question.accept());
  await page.goto(`/studio/canvas?wf=${wf}`);
  await card('n1').getByText('질문: 1개').waitFor();
  expect(await done()).toEqual(['n1']);
  await page.goto('/studio/text');
  await page.getByRole('complementary', { name: '이전 작업' }).getByRole('link').click();
  await sees('보내기 전에 창이 닫혔어요.');
  expect(await prompt.inputValue()).toBe('산');
});

test('rounds are looked through without a question, and an imported result stays', async () => {
  const { page, frame, open, run, select, prompt, sees, read, card, drag, dropTile } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'image', prompt: '산' });
  await run('n1');
  await page.reload();
  await select('n1');
  await prompt.fill('강');
  await run('n1');
  const [river, mountain] = await read('/generations');
  const picture = () => card('n1').locator('img').getAttribute('src');

  const chooser = frame.getByTitle('이 워크플로우를 돌린 회차');
  await chooser.selectOption('1회차 · 결과 1개');
  await sees('1회차 결과를 보고 있습니다.');
  await drag(card('n1').getByRole('button'), [0, 80]);
  await chooser.selectOption('2회차 · 결과 1개 (최근)');
  await sees('2회차 결과를 보고 있습니다.');

  await page.reload();
  await expect.poll(picture).toBe(river.outputs[0]);
  await dropTile(card('n1'), { ...mountain, wf });
  await sees('n1 노드에 라이브러리 결과를 가져왔습니다.');
  await chooser.selectOption('1회차 · 결과 1개');
  await sees('1회차 결과를 보고 있습니다.');
  await page.getByRole('link', { name: '메시지' }).click();
  await page.waitForURL('**/mail');
  await page.goBack();
  await expect.poll(picture).toBe(mountain.outputs[0]);
});

test('an import into a built-in workflow, which keeps none, outlives a look at another tool', async () => {
  const { page, post, read, dropTile, card, sees } = await canvasUser();
  await post('/generate/jobs', { model_id: 'sample-image', params: { prompt: '산' }, session_id: 's_a' });
  await expect.poll(async () => (await read('/generations')).length).toBe(1);
  await page.goto('/studio/canvas?wf=wf_sample_film');
  await dropTile(card('n2'), { modality: 'image', session_id: 's_a' });
  await sees('n2 노드에 라이브러리 결과를 가져왔습니다.');
  await page.getByRole('link', { name: '라이브러리' }).click();
  await page.waitForURL('**/library');
  await page.getByRole('link', { name: 'Canvas' }).click();
  await card('n2').locator('img').waitFor();
});

test('what another window has saved is shown before it runs, and replaced only after a question', async () => {
  const { page, open, run, button, prompt, sees, jobs, workflow } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'image', prompt: '산' });
  // Its own save is no other window's, even when it could not be read back.
  const requests: string[] = [];
  await page.route(`**/api/workflows/${wf}`, (route) => {
    const isReadBack = requests.includes('PUT');
    requests.push(route.request().method());
    return isReadBack ? route.abort() : route.continue();
  });
  await prompt.fill('강');
  await button('저장').click();
  await sees('저장했습니다.');
  await page.unroute(`**/api/workflows/${wf}`);
  await prompt.fill('들');
  await run('n1');
  const saveElsewhere = (text: string) =>
    page.request.put(`/api/workflows/${wf}`, {
      data: { name: '새 이름', graph: { nodes: [{ id: 'n1', type: 'image', prompt: text }] } },
    });
  await saveElsewhere('바다');
  await button('▷ 실행').click();
  await sees('다른 창에서 n1 노드를 고쳤어요');
  expect(await prompt.inputValue()).toBe('바다');
  await prompt.fill('섬');
  await saveElsewhere('숲');
  await button('▷ 실행').click();
  await sees('다른 창에서도 이 워크플로우를 고쳐 저장했어요(n1).');
  await button('취소').click();
  expect(await workflow(wf)).toMatchObject({ name: '새 이름', graph: { nodes: [{ prompt: '숲' }] } });
  expect(jobs).toHaveLength(1);
});

test('a window that has changed nothing undoes nothing by running a node', async () => {
  const { open, otherWindow, run, card, workflow } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'image', prompt: '산' }, { id: 'n2', type: 'image', prompt: '강' });
  const other = await otherWindow();
  await other.open(wf);
  await other.select('n2');
  await other.prompt.fill('바다');
  await other.button(/내 것/).click();
  await other.frame.getByLabel('워크플로우 이름').fill('새 이름');
  await other.page.keyboard.press('Enter');
  await other.button('저장').click();
  await other.sees('저장했습니다.');
  await run('n1');
  await card('n2').getByText('바다').waitFor();
  expect(await workflow(wf)).toMatchObject({
    name: '새 이름',
    graph: { nodes: [{ prompt: '산' }, { prompt: '바다' }] },
  });
});

test('what was under way when its node was edited is not taken for a result of the new prompt', async () => {
  const { page, open, run, select, prompt, button, sees, card, done, runs, post, read } = await canvasUser();
  const wf = await open(
    { id: 'n1', type: 'image', prompt: '산' },
    { id: 'n2', type: 'text', prompt: '바다' },
  );
  await run('n2');
  await page.reload();
  await select('n1');
  await prompt.fill('강');
  await button('저장').click();
  await sees('저장했습니다.');
  const session_id = `w${(await runs(wf))[0]?.id}_n1`;
  await post('/generate/jobs', { model_id: 'sample-image', params: { prompt: '산' }, session_id });
  await expect.poll(async () => (await read('/generations')).length).toBe(2);
  await page.reload();
  await card('n2').getByText('바다').first().waitFor();
  expect(await done()).toEqual(['n2']);
});

test('a workflow that is dropped on an empty Canvas keeps its results, also when no run of it can begin', async () => {
  const { page, board, store, dropTile, done, card, drag, button, sees, workflow } = await canvasUser();
  const nodes = [
    { id: 'n1', type: 'text', source: 'asset', value: '산' },
    { id: 'n2', type: 'text', prompt: '강', pos: { x: 400, y: 90 } },
  ] as const;
  const wf = await store(nodes, '내 것', { n2: '한강' });
  const keepsResults = async () => {
    await drag(card('n2').getByRole('button').first(), [0, 60]);
    await button('저장').click();
    await sees('저장했습니다.');
    expect(await done()).toEqual(['n2']);
    expect((await workflow(wf)).outputs).toMatchObject({ n2: '한강' });
  };
  await page.goto('/studio/canvas');
  await sees('워크플로우를 열어주세요');
  await dropTile(board, { wf, folder: '내 것' });
  await card('n2').getByText('한강').waitFor();
  await keepsResults();
  await page.route('**/api/workflows/runs/*/commit', (route) => route.abort());
  await button('▷ 전체 실행').click();
  await button('확인').click();
  await sees('실행을 시작하지 못했습니다');
  await keepsResults();
});

test('a new node whose save was never answered is there once after the next save', async () => {
  const { page, open, button, prompt, sees, workflow } = await canvasUser();
  const wf = await open({ id: 'n1', type: 'image', prompt: '산' });
  await button('🖼 이미지').click();
  await button('＋ 빈 이미지 노드').click();
  await prompt.fill('강');
  let isLost = false;
  await page.route(`**/api/workflows/${wf}`, async (route) => {
    const isSave = route.request().method() === 'PUT';
    if (isSave) await route.fetch();
    isLost ||= isSave;
    return isLost ? route.abort() : route.continue();
  });
  await button('저장').click();
  await sees('저장 실패');
  await page.unroute(`**/api/workflows/${wf}`);
  await prompt.fill('들');
  await button('저장').click();
  await sees('저장했습니다.');
  expect((await workflow(wf)).graph.nodes).toMatchObject([{ prompt: '산' }, { prompt: '들' }]);
});
