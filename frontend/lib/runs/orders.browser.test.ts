import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { later, serve } from '../../testing/service.ts';
import { OWNER_KEY, setOwner } from '../account/owner.ts';
import { wait } from '../api/request.ts';
import { bringHome } from './bring-home.ts';
import { keepOrder, type MadeFor, type Order, openOrders, placeOrder } from './orders.ts';
import { tell } from './told.ts';

beforeEach(() => {
  localStorage.clear();
  setOwner('kim');
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

const order = (params = {}, made?: MadeFor) =>
  placeOrder({ model_id: 'm', params, session_id: 's_a', workflow_id: 'u1' }, made);

test('an order is one job, known to its own account alone, until its result has come', async () => {
  const answers = [502, { job_id: 'j', state: 'running' }];
  let answer: unknown = 503;
  const { asked } = serve({
    'POST /generate/jobs': () => answers.shift(),
    'GET /generate/jobs/j': () => answer,
  });
  const placed = order();
  bringHome(placed).catch(() => {});
  await expect.poll(() => openOrders()[0]?.job_id).toBe('j');
  const [first, again] = asked.map(([, body]) => (body as Order).idempotency_key);
  expect([first, again]).toEqual([placed.idempotency_key, placed.idempotency_key]);

  order({ init_image: 'data:image/png;base64,' }); // can't be repeated without its picture
  expect(openOrders()).toMatchObject([{ job_id: 'j' }]);
  order(); // of which the service has never heard
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5 * 86_400_000 });
  const ordered = () => asked.filter(([name]) => name === 'POST /generate/jobs').length;
  const before = ordered();
  await expect(bringHome(openOrders()[1] as Order, () => {})).rejects.toThrow('답하지 않았어요');
  expect(ordered()).toBe(before);
  expect(openOrders()).toMatchObject([{ job_id: 'j' }]);
  localStorage.setItem(OWNER_KEY, 'lee'); // who signs in in another window
  order();
  expect(openOrders()).toEqual([]);
  setOwner('kim');

  answer = { job_id: 'j', state: 'failed', error: '점검 중' };
  const follow = (onProgress?: () => void) => bringHome(openOrders()[0] as Order, onProgress);
  await expect(follow()).rejects.toThrow('점검 중'); // which nobody has seen
  await expect(follow(() => {})).rejects.toThrow('점검 중');
  expect(openOrders()).toEqual([]);
});

test('an order that was refused is sent by no page that has read of it before', async () => {
  const reply = later();
  const { asked } = serve({ 'POST /generate/jobs': () => reply.promise });
  const first = bringHome(order(), () => {});
  const [read] = openOrders() as [Order];
  const others = [bringHome(read), bringHome(read, () => {})];
  reply.resolve(503);
  for (const page of [first, ...others]) await expect(page).rejects.toThrow('Status 503');
  expect(openOrders()).toEqual([]); // its user knows
  await expect(bringHome(read)).rejects.toThrow('Status 503');
  expect(asked).toHaveLength(1);
});

test('an order whose page goes while it sends it is sent by the next, which cannot know it refused', async () => {
  const replies = [429, { job_id: 'j', state: 'done', outputs: ['a.png'] }];
  const { asked } = serve({ 'POST /generate/jobs': () => replies.shift() });
  const { idempotency_key } = order();
  const gone = document.body.appendChild(document.createElement('iframe'));
  await new Promise<void>((begun) => {
    const sending = () => new Promise(() => begun());
    void gone.contentWindow?.navigator.locks.request(idempotency_key, sending);
  });
  const next = bringHome(openOrders()[0] as Order);
  await wait(100);
  expect(asked).toEqual([]);
  gone.remove();
  await expect(next).rejects.toThrow('답하지 않았어요');
  expect((await bringHome(openOrders()[0] as Order)).result.outputs).toEqual(['a.png']);
});

test("a job goes on, also for the next page, while the service can't say how it stands", async () => {
  const states = [503, 429, { job_id: 'j', state: 'done', outputs: ['a.png'] }];
  serve({ 'GET /generate/jobs/j': () => states.shift() });
  keepOrder({ ...order(), job_id: 'j' });
  expect((await bringHome(openOrders()[0] as Order)).result.outputs).toEqual(['a.png']);
});

test("a picture of the user's own photo is followed by the next page, too", async () => {
  serve({
    'POST /generate/jobs': () => ({ job_id: 'j', state: 'running' }),
    'GET /generate/jobs/j': () => ({ job_id: 'j', state: 'done', outputs: ['a.png'] }),
  });
  const made = bringHome(order({ init_image: 'data:image/png;base64,' }));
  await expect.poll(openOrders).toMatchObject([{ job_id: 'j', params: {} }]);
  await made;
  expect(openOrders()).toEqual([]);
});

test('a result goes to the round in which it was asked for, and waits for its user to sign in again', async () => {
  const round = { wf: 'u1', mode: 'canvas', outputs: {}, graph: { nodes: [{ id: 'n1', type: 'image' }] } };
  const { asked } = serve({
    'POST /generate/jobs': () => ({ job_id: 'j', state: 'done', outputs: ['a.png'] }),
    'GET /workflows/runs/r_a': () => round,
    'POST /workflows/runs/r_a/outputs': () => round,
    'GET /workflows/u1': () => 401,
  });
  const { home } = await bringHome(order({}, { run: 'r_a', id: 'n1', type: 'image', isTrial: false }));
  await home;
  expect(asked).toContainEqual(['POST /workflows/runs/r_a/outputs', { set: { n1: 'a.png' }, drop: null }]);
  expect(openOrders()).toMatchObject([{ job_id: 'j' }]);
});

test('results that come at once are both kept', async () => {
  const nodes = ['n1', 'n2'].map((id) => ({ id, type: 'image', prompt: '' }));
  const saved = { id: 'u1', name: '', graph: { nodes }, outputs: {} };
  serve({
    'GET /workflows/u1': () => ({ ...saved }),
    'PUT /workflows/u1': ({ body }) => Object.assign(saved, body),
  });
  await Promise.all(['n1', 'n2'].map((id) => tell({ wf: 'u1', run: '' }, { id }, { value: id, at: 1 })));
  expect(saved.outputs).toEqual({ n1: 'n1', n2: 'n2' });
});
