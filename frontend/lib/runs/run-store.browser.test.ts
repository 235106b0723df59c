import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { serve } from '../../testing/service.ts';
import { setOwner } from '../account/owner.ts';
import type { NodeChat, WorkflowNode } from '../api/index.ts';
import { isCutFrom, mergeChats, saveNodeChat } from './chats.ts';
import { type RunMirror, readRunMirror } from './mirrors.ts';
import { createRun, fetchRun, setRunOutput } from './run-store.ts';
import { claimAutorun, nextStep } from './steps.ts';

beforeEach(() => {
  localStorage.clear();
  setOwner('mina');
});
afterEach(() => vi.restoreAllMocks());

async function create(runId: string, fields: object = {}) {
  serve({ 'POST /workflows/u1/runs': () => ({ wf: 'u1', ...fields }) });
  return (await createRun(runId, { wf: 'u1' })) as RunMirror;
}

test('twenty mirrors are kept, for their owner alone', async () => {
  for (let day = 21; day > 0; day--)
    await create(`r_${day}`, { updated_at: new Date(2030, 0, day).toISOString() });
  expect(localStorage).toHaveLength(21);
  expect(['r_1', 'r_2', 'r_3'].map((id) => readRunMirror(id)?.wf)).toEqual(['u1', undefined, 'u1']);
  setOwner('jun');
  expect(readRunMirror('r_1')).toBeNull();
});

test.each(['{', 'null', '7', '{"owner":"mina"}'])('the stored text %s is no mirror', (text) => {
  localStorage.setItem('qd_run_r_a', text);
  expect(readRunMirror('r_a')).toBeNull();
});

test('in full storage old mirrors make room, and a run goes on without one', async () => {
  const large = { outputs: { n1: 'x'.repeat(3_000_000) } };
  await create('r_a', large);
  await create('r_b', large);
  expect([readRunMirror('r_a'), readRunMirror('r_b')?.wf]).toEqual([null, 'u1']);
  expect((await create('r_c', { outputs: { n1: 'x'.repeat(12_000_000) } })).wf).toBe('u1');
});

test('a lost run is made again, an unreachable one read from its mirror, a forbidden one not at all', async () => {
  await create('r_a', { done: 2, mode: 'canvas', outputs: { n1: 'a' } });
  const fetchWith = (status: number) => {
    const { asked } = serve({
      'GET /workflows/runs/r_a': () => status,
      'POST /workflows/u1/runs': () => ({ wf: 'u1', done: 0 }),
    });
    return fetchRun('r_a').then((run) => [run?.done, asked[1]?.[1]]);
  };
  expect(await fetchWith(403)).toEqual([undefined, undefined]);
  expect(await fetchWith(502)).toEqual([2, undefined]);
  expect(await fetchWith(404)).toMatchObject([0, { run_id: 'r_a', mode: 'canvas', outputs: { n1: 'a' } }]);
});

test('a value that was cut counts as not stored', async () => {
  serve({ 'POST /workflows/runs/r_a/outputs': () => ({ wf: 'u1', truncated: ['n1'] }) });
  expect(await setRunOutput('r_a', 'n1', 'long')).toBe(false);
  expect(await setRunOutput('r_a', 'n2', 'short')).toMatchObject({ wf: 'u1' });
});

test('the walk commits imports and collections, and stops where another page was faster', async () => {
  const nodes: WorkflowNode[] = [
    { id: 'n1', type: 'text', source: 'asset', value: 'cat', prompt: '' },
    { id: 'n2', type: 'text', source: 'youtube', value: 'cats', prompt: '' },
    { id: 'n3', type: 'image', prompt: '{{n1.output}}, {{n2.output}}' },
  ];
  const run = await create('r_a');
  const walk = (refusal?: number) => {
    const outputs: Record<string, string> = {};
    serve({
      'POST /social/youtube': () => ({ text: 'comments' }),
      'POST /workflows/runs/r_a/commit': ({ body }) => {
        const { step, node_id, value } = body as { step: number; node_id: string; value: string };
        outputs[node_id] = value;
        return (step === 1 && refusal) || { wf: 'u1', outputs };
      },
    });
    return nextStep({ graph: { nodes } }, 'r_a', run, 0);
  };
  expect(await walk()).toMatchObject({ app: 'image', index: 2, prompt: 'cat, comments' });
  expect(await walk(409)).toBeNull();
  await expect(walk(500)).rejects.toThrow('500');
});

test('a step starts by itself once for each key', () => {
  const queries = ['run=1&rk=ab12', 'run=1&rk=ab12', 'rk=cd', 'run=1&rk=AB12', `run=1&rk=${'a'.repeat(17)}`];
  sessionStorage.clear();
  expect(queries.filter((query) => claimAutorun(new URLSearchParams(query)))).toEqual(['run=1&rk=ab12']);
});

test('chats are stored cut, known as cut, and handed out once for each stamp', async () => {
  const own = Array.from({ length: 25 }, (_, index) => ({
    role: index === 24 ? 'system' : 'user',
    content: `${index} `.repeat(900),
  }));
  const { asked } = serve({});
  await saveNodeChat('r_a', 'n2', own);
  const [{ msgs }] = asked.map(([, body]) => body) as [{ msgs: NodeChat }];
  expect([msgs.length, msgs[0]?.content]).toEqual([20, '4 '.repeat(750)]);
  expect([isCutFrom(msgs, own), isCutFrom(msgs, own.slice(0, 23))]).toEqual([true, false]);

  const seen = {};
  expect(mergeChats({ chats: { n1: msgs, n2: { at: 5, msgs }, n3: [] } }, seen)).toEqual({
    n1: msgs,
    n2: msgs,
  });
  expect(mergeChats({ chats: { n1: msgs, n2: { at: 6, msgs } } }, seen)).toEqual({ n2: msgs });
});
