import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { Workflow, WorkflowNode, WorkflowRun } from '../../lib/api/index.ts';
import { openOrders } from '../../lib/runs/orders.ts';
import type { Answers } from '../../testing/service.ts';
import { addQuery } from '../../testing/view.tsx';
import { doneJob, libraryItem, openWorkspace } from '../../testing/workspace.tsx';
import { useWorkspace } from './state/workspace.ts';

const PICTURE = `${location.origin}/tavo-logo.png`;
const QUOTED = 'a quiet harbour at the break of day';
const NODES: WorkflowNode[] = [
  { id: 'n1', type: 'text', prompt: '{{n0.output}}', params: { images: [PICTURE] } },
  { id: 'n2', type: 'text', source: 'youtube', value: 'harbours', prompt: '' },
  { id: 'n3', type: 'image', prompt: '{{n1.output}}, {{n2.output}}' },
];

/** The chat as the first step of a run that the fake service keeps. */
function openStep(query: string, start: Partial<WorkflowRun>, answers: Answers = {}) {
  const run = { wf: 'u1', done: 0, outputs: {}, ...start };
  const opened = openWorkspace(`${query}&embed=text&wf=u1&rid=r_a`, {
    'GET /models': () => ({ models: [{ id: 'chat', name: 'chat', capabilities: ['prompt', 'images'] }] }),
    'GET /workflows/u1': () => ({ id: 'u1', name: '항구', graph: { nodes: NODES } }),
    'GET /workflows/runs/r_a': () => run,
    'GET /generations': () => [],
    'POST /workflows/runs/r_a/commit': ({ body }) => {
      const { step, node_id, value } = body as { step: number; node_id: string; value: string };
      return step === run.done
        ? Object.assign(run, { done: step + 1, outputs: { ...run.outputs, [node_id]: value } })
        : 409;
    },
    'POST /generate/jobs': () => doneJob(`Not "this first, rather dull idea" but "${QUOTED}".`),
    ...answers,
  });
  return { ...opened, run };
}

const button = (name: string) => page.getByRole('button', { name });

test.each([
  ['step=0', { done: 2 }],
  ['step=0', { wf: 'u2' }],
  ['step=2', { mode: 'canvas' }],
  ['step=-0', {}],
])('%s of the run %j binds nothing', async (query, run) => {
  openStep(query, run);
  await expect.element(page.getByRole('textbox')).toBeVisible();
  expect(button('Canvas').query()).toBeNull();
});

test.each([
  [
    'with what it made',
    [libraryItem(1, { modality: 'text', session_id: 'wr_a_n1', outputs: ['그때의 답'] })],
  ],
  ['though that was deleted', []],
])('a finished step that is opened again %s pays for nothing', async (_, items) => {
  const runKey = Date.now().toString(36);
  const { jobs } = openStep(
    `step=0&prompt=x&run=1&rk=${runKey}`,
    { done: 1 },
    { 'GET /generations': () => items },
  );
  // That is when it would run.
  await expect.poll(() => sessionStorage.getItem(`qd_autorun_${runKey}`)).toBe('1');
  await expect.element(page.getByRole('textbox')).toBeVisible();
  expect(page.getByText('그때의 답').elements()).toHaveLength(items.length);
  expect(jobs()).toEqual([]);
});

test('a step takes its whole prompt from the run, and goes on after its commit has outlived a failure', async () => {
  const long = '가'.repeat(3000);
  const collections = [503, { text: 'comments' }];
  const { jobs, told } = openStep(
    `step=0&prompt=cut&run=1&rk=${Date.now()}`,
    { outputs: { n0: long } },
    { 'POST /social/youtube': () => collections.shift() },
  );
  await expect.poll(jobs).toMatchObject([
    {
      session_id: 'wr_a_n1',
      workflow_id: 'u1',
      params: { prompt: expect.stringContaining(long), images: [PICTURE] },
    },
  ]);

  await button('다음 단계').click();
  await expect.element(page.getByText('다음 단계로 진행하지 못했습니다: Status 503')).toBeVisible();
  await button('다음 단계').click();
  await expect
    .poll(told)
    .toContainEqual(
      expect.objectContaining({ type: 'qd:open', app: 'image', step: 2, prompt: `${QUOTED}, comments` }),
    );
  await button('다음 단계').click();
  await expect.element(page.getByText('이미 다음 단계로 넘어간 실행입니다.')).toBeVisible();
});

test("a run's chat replaces the page's own, unless it is only that one cut short", async () => {
  const answer = '나'.repeat(2000);
  const chatWith = (at: number, content: string): WorkflowRun['chats'] => ({
    n1: {
      at,
      msgs: [
        { role: 'user', content: '질문' },
        { role: 'assistant', content },
      ],
    },
  });
  const item = libraryItem(1, {
    modality: 'text',
    session_id: 'wr_old_n1',
    prompt: '사용자: 질문',
    outputs: [answer],
  });
  const items = [item];
  const { run } = openStep(
    'step=0&rsid=wr_old_n1',
    { mode: 'canvas', done: 2, outputs: { n1: 'sent' }, chats: chatWith(5, answer.slice(0, 1500)) },
    { 'GET /generations': () => items },
  );
  await expect.element(page.getByText('✓ 보냄')).toBeVisible();
  expect(useWorkspace.getState()).toMatchObject({
    session: 'wr_a_n1',
    messages: [{}, { content: answer }],
  });

  run.chats = chatWith(6, '다른 창의 답');
  dispatchEvent(new Event('focus'));
  await expect.element(page.getByText('다른 창의 답')).toBeVisible();

  const long = '다'.repeat(2000);
  items[0] = { ...item, outputs: [long] };
  run.chats = chatWith(7, long.slice(0, 1500));
  dispatchEvent(new Event('focus'));
  await expect.element(page.getByText(long, { exact: true })).toBeVisible();
});

test.each([
  ['text', 'n1', { prompt: '사용자: 질문', outputs: ['그때의 답'] }, () => page.getByText('그때의 답')],
  ['image', 'n3', { prompt: '그때의 그림' }, () => page.getByAltText('그때의 그림')],
])(
  "a node's window that is loaded anew finds the %s of an earlier round again, until it is deleted",
  async (modality, node, made, shown) => {
    const session_id = `wr_old_${node}`;
    const item = libraryItem(1, { modality, session_id, ...made });
    const step = NODES.findIndex(({ id }) => id === node);
    const query = `embed=${modality}&wf=u1&rid=r_a&step=${step}&rsid=${session_id}`;
    const { asked, told } = openStep(
      query,
      { mode: 'canvas' },
      { 'GET /generations': ({ path }) => (path.includes(session_id) ? [item] : []) },
    );
    addQuery(query);
    await expect.element(shown()).toBeVisible();
    expect(told().findLast(({ type }) => type === 'qd:place')).toMatchObject({
      rsid: session_id,
      runId: 'r_a',
    });
    await page.getByTitle(/^이 (대화|세션의)/).click();
    await button('확인').click();
    await expect
      .poll(() => asked.map(([name]) => name))
      .toContain(`DELETE /generations/session/${session_id}`);
  },
);

test("a node's window keeps the pictures of an earlier round when the newer ones are deleted", async () => {
  const session_id = 'wr_old_n3';
  const item = libraryItem(7, { session_id, prompt: '그때의 그림' });
  const query = `embed=image&wf=u1&rid=r_a&step=2&rsid=${session_id}`;
  const { asked } = openStep(
    query,
    { mode: 'canvas' },
    {
      'GET /generations': ({ path }) => (path.includes(session_id) ? [item] : []),
      'POST /generate/jobs': () => doneJob(`${PICTURE}?new`),
      'DELETE /generations/session/wr_a_n3': () => ({}),
    },
  );
  addQuery(query);
  await expect.element(page.getByAltText('그때의 그림')).toBeVisible();
  await page.getByRole('textbox', { name: '프롬프트' }).fill('새 그림');
  await button('▷').click();
  await expect.element(page.getByAltText('새 그림')).toBeVisible();
  await page.getByTitle(/^이 세션의/).click();
  await button('확인').click();
  await expect.element(page.getByAltText('새 그림')).not.toBeInTheDocument();
  await expect.element(page.getByAltText('그때의 그림')).toBeVisible();
  expect(asked.map(([name]) => name).filter((name) => name.startsWith('DELETE'))).toEqual([
    'DELETE /generations/session/wr_a_n3',
  ]);
});

test('a chat that is deleted in a step does not come back from its run', async () => {
  const answers: Answers = {
    'DELETE /generations/session/wr_a_n1': () => ({}),
    'POST /workflows/runs/r_a/chat': ({ body }) => {
      const { node_id, msgs } = body as { node_id: string; msgs: [] };
      return Object.assign(run, { chats: { [node_id]: { at: 6, msgs } } });
    },
  };
  const chats: WorkflowRun['chats'] = { n1: { at: 5, msgs: [{ role: 'assistant', content: '비밀' }] } };
  const { run, close } = openStep('step=0', { chats }, answers);
  await page.getByTitle('이 대화 삭제').click();
  await button('확인').click();
  await expect.element(page.getByText('대화를 시작해보세요')).toBeVisible();
  close();
  openStep('step=0', run, answers);
  await expect.element(page.getByText('대화를 시작해보세요')).toBeVisible();
});

test.each([
  ['wr_a_n1', ['답']],
  ['wr_later_n1', []],
])('a chat from the list goes on for a node that names %s with %j', async (sid, results) => {
  const graph = { nodes: [{ id: 'n1', type: 'text', prompt: '산', sid }] };
  const { asked, jobs } = openWorkspace('embed=text&rsid=wr_a_n1', {
    'GET /models': () => ({ models: [{ id: 'chat', name: 'chat', capabilities: ['prompt'] }] }),
    'GET /workflows/u1': () => ({ id: 'u1', name: '항구', graph }),
    'PUT /workflows/u1': () => ({ id: 'u1' }),
    'GET /workflows/runs/r_a': () => ({ wf: 'u1', mode: 'canvas', outputs: {}, graph }),
    'GET /generations': () => [libraryItem(1, { modality: 'text', session_id: 'wr_a_n1' })],
    'POST /generate/jobs': () => ({ ...doneJob('답'), generation_id: 2 }),
  });
  await page.getByRole('textbox').fill('이어서');
  await button('▷').click();
  await expect.element(page.getByText('답', { exact: true })).toBeVisible();
  await expect.poll(openOrders).toEqual([]); // its node has been told
  expect(jobs()).toMatchObject([{ workflow_id: 'u1' }]);
  const saved = asked.filter(([name]) => name === 'PUT /workflows/u1');
  expect(saved.map(([, body]) => (body as Workflow).outputs?.n1)).toEqual(results);
});

test('why a job failed is told, also after a result that no folder took', async () => {
  const replies = [doneJob(PICTURE), 402];
  const graph = { nodes: [{ id: 'n1', type: 'image', prompt: '산' }] };
  openWorkspace('embed=image&wf=u1&rid=r_a&step=0&prompt=산', {
    'GET /models': () => ({ models: [{ id: 'paint', name: 'paint', capabilities: ['prompt'] }] }),
    'GET /workflows/u1': () => ({ id: 'u1', name: '항구', graph }),
    'GET /workflows/runs/r_a': () => ({ wf: 'u1', mode: 'canvas', folder: 3, outputs: {}, graph }),
    'GET /generations': () => [],
    'POST /generate/jobs': () => replies.shift(),
  });
  await button('▷').click();
  await expect.element(page.getByText('워크플로우 폴더로 옮기지 못했습니다')).toBeVisible();
  await page.getByRole('textbox').first().fill('강');
  await button('▷').click();
  await expect.element(page.getByText('생성 실패 (402)')).toBeVisible();
});
