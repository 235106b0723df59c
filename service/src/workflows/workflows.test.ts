import { expect, test } from 'vitest';
import { withPrograms } from '../../testing/media.ts';
import { school } from '../../testing/service.ts';

const node = (id: string, type = 'text', more = {}) => ({ id, type, prompt: '안녕', ...more });

test('a workflow is saved for its owner, with long values cut and the results of removed nodes set free', async () => {
  const { kim, boss } = await school();
  const nodes = [node('n1', 'text', { pos: { x: 1, y: 2 } }), node('n2')];
  const saved = await kim.does('POST /workflows', {
    name: '광고',
    graph: { nodes },
    outputs: { n1: '가'.repeat(20_001), n2: ['나'] },
  });
  expect(saved).toEqual({ id: 'u1', truncated: ['n1'], detached: 0 });
  expect(await kim.does('GET /workflows/u1')).toMatchObject({
    builtin: false,
    emoji: '🧩',
    graph: { nodes },
    outputs: { n1: '가'.repeat(20_000), n2: ['나'] },
  });

  for (const session_id of ['wr_a_n1', 'wr_a_n2', 'wr_b_n2'])
    await kim.generate('sample-chat', { prompt: 'a' }, { session_id, workflow_id: 'u1' });
  const smaller = { name: '광고', graph: { nodes: [nodes[0]] } };
  expect((await kim.does('PUT /workflows/u1', smaller)).detached).toBe(2);
  expect((await kim.items()).map((item) => item.workflow_id)).toEqual(['', '', 'u1']);

  expect([
    await boss.status('GET /workflows/u1'),
    await boss.status('PUT /workflows/u1', smaller),
    await boss.status('POST /workflows/u1/runs', { run_id: 'r' }),
  ]).toEqual([404, 404, 404]);
  expect((await boss.does('GET /workflows')).map(({ id }: { id: string }) => id)).toEqual([
    'wf_sample_poster',
    'wf_sample_film',
  ]);
  expect(await kim.status('PUT /workflows/wf_sample_film', smaller)).toBe(403);
  expect(await kim.status('POST /workflows', { name: 'a', graph: { nodes: [node('n1'), node('n1')] } })).toBe(
    400,
  );
});

withPrograms('the estimate sums the nodes that generate', async () => {
  const { kim, boss } = await school();
  expect(await kim.does('GET /workflows/wf_sample_film/estimate')).toEqual({
    missing: [],
    enough: true,
    credits: 22,
    max_credits: 22,
    balance: 1000,
    exact: true,
    exempt: false,
  });
  const nodes = [
    node('n1', 'image', { source: 'asset' }),
    node('n2', 'image', { params: { count: 3 } }),
    node('n5', 'video', { params: { duration: 5 } }),
    node('n3', 'audio', { model: 'sample-beeps' }),
    node('n4', 'video', { model: 'gone' }),
  ];
  await kim.does('POST /workflows', { name: 'a', graph: { nodes } });
  await boss.does('POST /credits/adjust', { user_id: 'kim', amount: -990 });
  expect(await kim.does('GET /workflows/u1/estimate')).toMatchObject({
    missing: ['n4'],
    enough: false,
    credits: 57,
    exact: false,
  });
});

test('a run takes each step once, and keeps values, chats and its graph', async () => {
  const { kim, boss } = await school();
  const create = (run_id: string, outputs = {}) =>
    kim.does('POST /workflows/wf_sample_film/runs', {
      run_id,
      mode: 'canvas',
      folder: 99,
      graph: { nodes: [] },
      outputs,
    });
  expect(await create('r_a', { n3: '셋' })).toMatchObject({
    wf: 'wf_sample_film',
    done: 0,
    mode: 'canvas',
    folder: null,
  });
  const commit = (step: number) =>
    kim.status('POST /workflows/runs/r_a/commit', { step, node_id: 'n1', value: '하나' });
  expect([await commit(1), ...(await Promise.all([commit(0), commit(0)])).toSorted()]).toEqual([
    409, 200, 409,
  ]);
  expect(await create('r_a')).toMatchObject({ done: 1, outputs: { n1: '하나', n3: '셋' } });

  const changed = await kim.does('POST /workflows/runs/r_a/outputs', {
    set: { n2: 'a'.repeat(30_000) },
    drop: ['n3'],
  });
  expect([changed.truncated, Object.keys(changed.outputs)]).toEqual([['n2'], ['n1', 'n2']]);
  const msgs = [{ role: 'user', content: '안녕' }];
  const chat = async () =>
    (await kim.does('POST /workflows/runs/r_a/chat', { node_id: 'n1', msgs })).chats.n1.at;
  expect(await chat()).toBeLessThan(await chat());
  const nodes = [node('n1', 'text', { x: 1.5, y: 2 })];
  await kim.does('PUT /workflows/runs/r_a/graph', { nodes });
  expect(await kim.does('GET /workflows/runs/r_a')).toMatchObject({
    done: 1,
    graph: { nodes },
    chats: { n1: { msgs } },
  });
  expect(await boss.status('GET /workflows/runs/r_a')).toBe(404);

  await create('r_b');
  await kim.generate('sample-chat', { prompt: 'a' }, { session_id: 'wr_a_n1' });
  expect((await kim.does('GET /workflows/wf_sample_film/runs')).runs).toMatchObject([
    { id: 'r_b', count: 0 },
    { id: 'r_a', count: 1 },
  ]);
});
