import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { studioApi } from './index.ts';

interface Reply {
  status?: number;
  body?: unknown;
  /** The answer never comes. */
  silent?: boolean;
  /** It comes in pieces, 20 s apart. One that is absent never comes. */
  pieces?: (string | undefined)[];
}

const streamOf = (pieces: Reply['pieces'] = [], signal?: AbortSignal | null) =>
  new ReadableStream({
    start: (body) => signal?.addEventListener('abort', () => body.error(signal.reason)),
    async pull(body) {
      await new Promise((resolve) => setTimeout(resolve, 20_000));
      if (pieces.length === 0) return body.close();
      const piece = pieces.shift();
      if (piece) return body.enqueue(new TextEncoder().encode(piece));
      await new Promise(() => {});
    },
  });

/** Answers the calls in order, the last reply for ever, and tells what was asked. */
function serve(...replies: Reply[]) {
  const asked: { method: string; path: string; body: unknown; at: number }[] = [];
  vi.stubGlobal('fetch', async (path: string, { method = 'GET', body, signal }: RequestInit = {}) => {
    const reply = replies[Math.min(asked.length, replies.length - 1)] ?? {};
    const { status = 200, body: answer = {}, silent, pieces } = reply;
    asked.push({ method, path, body: body && JSON.parse(String(body)), at: Date.now() });
    if (silent) await new Promise((_, reject) => signal?.addEventListener('abort', reject));
    if (pieces) return new Response(streamOf(pieces, signal));
    return new Response(typeof answer === 'string' ? answer : JSON.stringify(answer), { status });
  });
  return asked;
}

beforeEach(() => vi.useFakeTimers({ now: 0 }));
afterEach(() => vi.useRealTimers());

/** Runs the waits of a call to its end; a failure becomes its message and status. */
async function settle(call: Promise<unknown>) {
  const result = call.catch((error) => [error.message, error.status]);
  await vi.runAllTimersAsync();
  return result;
}

test('what only reads is asked once more after a passing failure, never what was refused or may make something', async () => {
  for (const failure of [{ status: 502 }, { body: '{"user_id":' }]) {
    const passing = serve(failure, { body: { user_id: 'kim' } });
    expect(await settle(studioApi.me())).toEqual({ user_id: 'kim' });
    expect(passing.map(({ at }) => at - (passing[0]?.at ?? 0))).toEqual([0, 500]);
  }
  const signedOut = serve({ status: 401, body: { detail: '로그인이 필요해요.' } });
  expect(await settle(studioApi.me())).toEqual(['로그인이 필요해요.', 401]);
  expect(signedOut).toHaveLength(1);

  const changing = serve({ status: 502 });
  expect(await settle(studioApi.createFolder('광고'))).toEqual(['502', 502]);
  expect(changing).toHaveLength(1);
});

test('what was deleted is deleted, though the answer was lost; a whole session may have grown since', async () => {
  const single = serve({ status: 502 }, { status: 404 });
  expect(await settle(studioApi.deleteGeneration(3))).toEqual({});
  expect(single).toHaveLength(2);
  const whole = serve({ status: 502 });
  expect(await settle(studioApi.deleteSessionGenerations('s_a'))).toEqual(['502', 502]);
  expect(whole).toHaveLength(1);
});

test('a call that gets no answer is given up, but for one that carries much', async () => {
  serve({ silent: true });
  const [folder, upload] = [studioApi.createFolder('광고'), studioApi.uploadDataUrl('a'.repeat(200_000))];
  const ends = vi.fn();
  upload.then(ends, ends);
  expect(await settle(folder)).toEqual(['서비스가 답하지 않았어요', undefined]);
  await vi.advanceTimersByTimeAsync(600_000);
  expect(ends).not.toHaveBeenCalled();
});

test('an answer that stops halfway is given up, and one that goes on coming is not', async () => {
  serve({ pieces: ['{"id"', ':', '7', '}'] });
  expect(await settle(studioApi.createFolder('광고'))).toEqual({ id: 7 });
  serve({ pieces: ['{"id"', ':', undefined] });
  expect(await settle(studioApi.createFolder('광고'))).toEqual(['서비스가 답하지 않았어요', undefined]);
});

test('a failure without a readable text shows its status', async () => {
  serve({ status: 404, body: '<html>' });
  expect(await settle(studioApi.listFolders())).toEqual(['404', 404]);
});

test('addresses are written as the service reads them', async () => {
  const asked = serve();
  await studioApi.listGenerations();
  await studioApi.estimateCredits('a/b', 2, undefined, 12_000);
  await studioApi.deleteGeneration(3, 'http://x/?a=1');
  expect(asked.map((one) => one.path)).toEqual([
    '/api/generations?modality=&limit=24&offset=0&q=&session_id=&folder=&run=',
    '/api/models/estimate?model_id=a%2Fb&count=2&chars=8000',
    '/api/generations/3?output=http%3A%2F%2Fx%2F%3Fa%3D1',
  ]);
});

test('a generation is followed to its end', async () => {
  const running = { body: { job_id: 'j', state: 'running' } };
  const done = serve(running, { status: 401 }, { status: 502 }, running, {
    body: { job_id: 'j', state: 'done', model_id: 'm', credits: 4, outputs: ['u'] },
  });
  expect(await settle(studioApi.runGeneration('m', {}))).toEqual({
    model_id: 'm',
    credits: 4,
    outputs: ['u'],
  });
  expect(done).toHaveLength(5);
  expect(done[0]?.body).not.toHaveProperty('save');

  const endless = serve(running);
  expect(await settle(studioApi.runGeneration('m', {}, '', '', { save: false }))).toEqual([
    '시간이 너무 오래 걸립니다. 작업은 계속 진행되며 라이브러리에서 확인할 수 있어요.',
    undefined,
  ]);
  expect(endless[0]?.body).toHaveProperty('save', false);
  expect(endless.slice(10, 13).map(({ at }, index, all) => at - (all[index - 1]?.at ?? at))).toEqual([
    0, 3000, 3000,
  ]);
  expect(endless.at(-1)?.at).toBeGreaterThan(1_200_000);

  serve(running, { status: 404 });
  expect(await settle(studioApi.runGeneration('m', {}))).toEqual([
    '작업 상태를 볼 수 없습니다 — 다시 로그인한 뒤 라이브러리에서 확인해주세요.',
    undefined,
  ]);
});

test('what a machine sleeps through is no waiting for a job', async () => {
  const running = { body: { job_id: 'j', state: 'running' } };
  serve(running, running, { status: 502 }, { status: 502 }, { body: { job_id: 'j', state: 'done' } });
  const made = studioApi.runGeneration('m', {});
  await vi.advanceTimersByTimeAsync(1500);
  vi.setSystemTime(Date.now() + 3_600_000);
  expect(await settle(made)).toMatchObject({ outputs: [] });
});

test('a folder of another workflow is never shared', async () => {
  const folder = { id: 1, name: '광고', group_name: '워크플로우', workflow_id: 'wf_a', count: 0 };
  expect(await ensure([folder], 'wf_a')).toEqual([1, undefined]);
  expect(await ensure([folder], 'wf_b')).toEqual([9, '광고 · wf_b']);
  expect(await ensure([{ ...folder, workflow_id: '' }], 'wf_b')).toEqual([9, '광고']);

  async function ensure(folders: unknown, workflow: string) {
    const asked = serve({ body: folders }, { body: { id: 9 } });
    const id = await studioApi.ensureFolder('광고', '워크플로우', workflow);
    return [id, (asked[1]?.body as { name: string } | undefined)?.name];
  }
});

test('unfit files are refused before anything is sent', async () => {
  const asked = serve();
  const large = Object.defineProperty(new File([], 'a.mp4', { type: 'video/mp4' }), 'size', {
    value: 52_428_801,
  });
  expect(await settle(studioApi.uploadFile(large))).toEqual([
    '파일은 50MB 이하만 올릴 수 있습니다',
    undefined,
  ]);
  const paper = new File(['x'], 'a.pdf', { type: 'application/pdf' });
  expect(await settle(studioApi.uploadFile(paper))).toEqual([
    '이미지·영상·오디오 파일만 올릴 수 있습니다',
    undefined,
  ]);
  expect(asked).toEqual([]);
});

test('a model that does not say what it takes is given a prompt', async () => {
  serve({ body: { models: [{ id: 'm', name: 'M' }] } });
  expect(await settle(studioApi.listModels())).toEqual({
    models: [{ id: 'm', name: 'M', capabilities: ['prompt'] }],
  });
});
