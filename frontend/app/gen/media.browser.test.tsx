import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ModelCatalog } from '../../lib/api/index.ts';
import { type Answers, later } from '../../testing/service.ts';
import {
  doneJob,
  dropOnPage,
  leaveJob,
  libraryItem,
  openWorkspace,
  pageOf,
  queryOf,
} from '../../testing/workspace.tsx';
import { workspace } from './state/workspace.ts';

const catalog: ModelCatalog = {
  controls: [
    {
      key: 'aspect_ratio',
      type: 'enum',
      label: '비율',
      options: ['9:16', '1:1', '16:9', '4:3'],
      default: '1:1',
    },
    { key: 'count', type: 'int', label: '장수' },
    { key: 'steps', type: 'int', label: '단계', min: 1, max: 100 },
    { key: 'duration', type: 'int', label: '길이', default: 8 },
    { key: 'start_frame', type: 'image', label: '시작' },
    { key: 'ref_images', type: 'images', label: '참고' },
  ],
  models: [
    { id: 'paint', name: '그림', capabilities: ['prompt', 'aspect_ratio', 'count', 'steps', 'ref_images'] },
    { id: 'film', name: '영화', capabilities: ['prompt', 'duration', 'start_frame'], duration_snap: [5, 10] },
  ],
};
const PICTURE = `${location.origin}/tavo-logo.png`;
const box = page.getByRole('textbox', { name: '프롬프트' });
const button = (name: string) => page.getByRole('button', { name, exact: true });

async function open(query: string, answers?: Answers) {
  const opened = openWorkspace(query, {
    'GET /models': () => catalog,
    'POST /generate/jobs': () => doneJob(PICTURE),
    ...answers,
  });
  await expect.element(box).toBeVisible();
  return opened;
}

beforeEach(() => page.viewport(1100, 800));

test('a step starts by itself once, with the model, options and frame of its address', async () => {
  const np = encodeURIComponent('{"duration":10,"stranger":1}');
  const key = Math.random().toString(36).slice(2, 10);
  const query = `embed=video&prompt=파도&mdl=paint&np=${np}&frame=${PICTURE}&run=1&rk=${key}`;
  const first = await open(query);
  await expect.poll(first.jobs).toMatchObject([{ model_id: 'film' }]);
  expect(first.jobs()[0]?.params).toEqual({ prompt: '파도', duration: 10, start_frame: PICTURE });
  await expect.element(page.getByText('✏️ 수정')).toBeInTheDocument();
  first.close();

  const reloaded = await open(query);
  await expect.element(box).toHaveValue('파도');
  expect(reloaded.jobs()).toEqual([]);
});

test.each([
  ['mdl=gone&np=[1]', '워크플로우가 지정한 모델(gone)이 없어 기본 모델로 엽니다.', 'paint'],
  ['rsid=s_gone', '이전 작업을 찾지 못했어요 — 새 세션으로 시작합니다.', undefined],
])('the address %s is not met, and the page says so', async (query, text, model) => {
  await open(`embed=image&${query}`, { 'GET /generations': () => [] });
  await expect.element(page.getByRole('alert')).toHaveTextContent(text);
  expect(workspace().model?.id).toBe(model);
});

test('the price is that of the marked duration, and a late one never replaces a newer', async () => {
  const late = Promise.withResolvers<object>();
  const durations: unknown[] = [];
  await open('embed=video&mdl=film', {
    'GET /models/estimate': ({ path }) =>
      durations.push(queryOf(path).duration) === 1 ? late.promise : { credits: 70, exact: false },
  });
  await expect.element(button('5초')).toHaveAttribute('aria-pressed', 'true');
  await button('10초').click();
  await expect.element(page.getByText('예상 비용 · 70 크레딧(약)')).toBeVisible();
  late.resolve({ credits: 35, exact: true });
  await box.fill('그 사이');
  expect([durations, workspace().estimate?.credits]).toEqual([['5', '10'], 70]);
});

test.each(['image', 'text'])('a price that has risen is seen before it is charged: %s', async (tab) => {
  let credits = 6;
  const { jobs } = await open(`embed=${tab}&mdl=paint`, {
    'GET /generations': () => [],
    'GET /models/estimate': () => ({ credits }),
  });
  await expect.element(page.getByText('6 크레딧').first()).toBeVisible();
  credits = 60;
  await box.fill('고양이');
  // On a busy machine, the next press would else be no hurried one.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now());
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => workspace().error).not.toBe('');
  await userEvent.keyboard('{Enter}{Enter>5/}');
  clock.mockRestore();
  await expect.element(page.getByRole('alert')).toHaveTextContent('6 크레딧에서 60 크레딧으로 올랐어요');
  await expect.element(page.getByText('60 크레딧').first()).toBeVisible();
  expect(jobs()).toEqual([]);
  await expect.element(box).toHaveValue('고양이');
  await new Promise((resolve) => setTimeout(resolve, 500));
  await userEvent.keyboard('{Enter}');
  await expect.poll(jobs).toHaveLength(1);
});

test.each([
  [500, true],
  [502, false],
  [504, false],
])(
  'after a failure with status %i the prompt returns, and another try is offered: %s',
  async (status, offered) => {
    const reply = Promise.withResolvers<number>();
    await open('embed=image&prompt=고양이', { 'POST /generate/jobs': () => reply.promise });
    await userEvent.keyboard('{Enter}비');
    reply.resolve(status);
    await expect.element(page.getByRole('alert')).toHaveTextContent(`생성 실패 (${status})`);
    await expect.element(box).toHaveValue('고양이\n비');
    await expect.element(button('▷')).toBeEnabled();
    expect(button('다시 시도').elements()).toHaveLength(Number(offered));
    expect(workspace().error.includes('라이브러리에서 확인해주세요')).toBe(!offered);
  },
);

test('a job that may have begun, as its first answer was lost, is not offered again', async () => {
  await open('embed=image&prompt=고양이', {
    'POST /generate/jobs': vi.fn().mockReturnValueOnce(502).mockReturnValue(503),
  });
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('라이브러리에서 확인해주세요');
  expect(button('다시 시도').elements()).toEqual([]);
});

test('Enter that is held tries what has failed only once', async () => {
  const { jobs } = await open('embed=image&prompt=고양이', { 'POST /generate/jobs': () => 400 });
  await userEvent.keyboard('{Enter>100/}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('생성 실패 (400)');
  expect(jobs()).toHaveLength(1);
});

test('options reach the job, and a second press starts no second one', async () => {
  const reply = Promise.withResolvers<object>();
  const { jobs } = await open('embed=image&prompt=고양이', { 'POST /generate/jobs': () => reply.promise });
  await button('가로').click();
  const wheel = new WheelEvent('wheel', { deltaY: -100, bubbles: true, cancelable: true });
  page.getByRole('slider', { name: '비율' }).element().dispatchEvent(wheel);
  expect(wheel.defaultPrevented).toBe(true);
  await button('+').click();
  await page.getByRole('spinbutton', { name: '단계' }).fill('500');
  await box.click();
  await userEvent.keyboard('{Enter}또{Enter}');
  expect(jobs().map(({ params }) => params)).toEqual([
    { prompt: '고양이', aspect_ratio: '4:3', count: 2, steps: 100 },
  ]);
  expect(page.getByLabelText('불러오는 중').elements()).toHaveLength(2);
  reply.resolve(doneJob());
  await expect.element(page.getByRole('alert')).toHaveTextContent('생성 결과가 비었습니다.');
});

test('a photo that was dropped while a picture was made is what the next one is made from', async () => {
  const reply = later();
  const { jobs } = await open('embed=image&prompt=고양이', { 'POST /generate/jobs': () => reply.promise });
  await userEvent.keyboard('{Enter}');
  await expect.poll(jobs).toHaveLength(1);
  dropOnPage(new File(['?'], 'a.png', { type: 'image/png' }));
  await expect.poll(() => workspace().params.ref_images).toHaveLength(1);
  reply.resolve(doneJob(PICTURE));
  await expect.poll(() => workspace().results).toHaveLength(1);
  expect(workspace().params.ref_images).toEqual([expect.stringMatching(/^data:image\/png/)]);
});

test('a page is half-written while it holds what its user has prepared and not sent', async () => {
  const reply = vi.fn(() => doneJob(PICTURE));
  const { told } = await open('embed=image&prompt=고양이', { 'POST /generate/jobs': reply });
  const isDirty = () => told().findLast(({ type }) => type === 'qd:dirty').dirty;
  const send = async () => {
    await box.click();
    await userEvent.keyboard('{Enter}');
  };
  expect(isDirty()).toBe(false); // it was handed over
  await button('가로').click();
  expect(isDirty()).toBe(true);
  await send();
  await expect.poll(() => workspace().results).toHaveLength(1);
  expect(isDirty()).toBe(false);
  dropOnPage(new File(['?'], 'a.png', { type: 'image/png' }));
  await expect.poll(isDirty).toBe(true);
});

test('what is typed while a page waits for several pictures is half-written until the user sends it', async () => {
  const replies = [later(), later()];
  leaveJob('s_a', '밤으로');
  leaveJob('s_a', '낮으로', Date.now() + 1, 'other');
  const { told } = await open('embed=image&rsid=s_a', {
    'GET /generations': () => [libraryItem(1, { session_id: 's_a' })],
    'GET /generate/jobs/left': () => replies[0]?.promise,
    'GET /generate/jobs/other': () => replies[1]?.promise,
  });
  await expect.poll(() => workspace().pending).toBeTruthy();
  await box.fill('다음 말');
  replies[0]?.resolve({ ...doneJob(PICTURE), generation_id: 2 });
  await expect.poll(() => workspace().results).toHaveLength(2);
  await expect.poll(() => workspace().pending?.caption).toBe('낮으로');
  expect(told().findLast(({ type }) => type === 'qd:dirty').dirty).toBe(true);
  replies[1]?.resolve({ ...doneJob(PICTURE), generation_id: 3 });
  await expect.poll(() => workspace().results).toHaveLength(3);
});

test('a picture that a page before had asked for arrives beside what was typed since', async () => {
  const reply = later();
  leaveJob('s_a', '그림 1\n\n밤으로');
  const { jobs } = await open('embed=image&rsid=s_a', {
    'GET /generations': () => [libraryItem(1, { session_id: 's_a' })],
    'GET /generate/jobs/left': () => reply.promise,
  });
  await expect.element(page.getByText('밤으로', { exact: true })).toBeVisible();
  await box.fill('다음 말');
  await userEvent.keyboard('{Enter}');
  reply.resolve({ ...doneJob(PICTURE), generation_id: 2 });
  await expect.poll(() => workspace().results).toMatchObject([{ id: 1 }, { id: 2, outputs: [PICTURE] }]);
  expect(workspace()).toMatchObject({ prompt: '다음 말', params: { ref_images: [PICTURE] } });
  await expect.poll(() => localStorage.getItem('qd_order_left')).toBeNull();
  expect(jobs()).toEqual([]);
});

test('whoever loads the page anew during a first film finds it, and its model', async () => {
  const [price, film] = [later(), later()];
  const prices = [{ credits: 5 }, price.promise];
  const answers: Answers = {
    'GET /generations': () => [],
    'GET /models/estimate': () => prices.shift(),
    'POST /generate/jobs': () => ({ job_id: 'j', state: 'running' }),
    'GET /generate/jobs/j': () => film.promise,
  };
  const { told, jobs, close } = await open('embed=video&mdl=film', answers);
  await expect.element(page.getByText('예상 비용 · 5 크레딧')).toBeVisible();
  await box.fill('파도');
  await userEvent.keyboard('{Enter}');
  const { session } = workspace();
  await expect.poll(told).toContainEqual({ type: 'qd:place', rsid: session });
  price.resolve({ credits: 5 });
  await expect.poll(jobs).toHaveLength(1);
  close();

  const { jobs: again, told: toldAgain } = await open(`embed=video&rsid=${session}`, answers);
  await expect.element(page.getByText('파도')).toBeVisible();
  film.resolve(doneJob(PICTURE));
  await expect.poll(() => workspace().results).toHaveLength(1);
  expect([workspace().model?.id, again()]).toEqual(['film', []]);
  // In a test the first page goes on, too: its end may not fall into the next one.
  await expect.poll(() => toldAgain().filter((message) => message.type === 'qd:credit')).toHaveLength(2);
});

test('a restored session goes on from its newest picture, which can be mentioned, until it is deleted', async () => {
  const items = [1, 2].map((id) => libraryItem(id, { session_id: 's_a', params: { count: id } }));
  const { jobs } = await open('embed=image&rsid=s_a', {
    'GET /generations': () => items,
    'POST /generate/jobs': () => ({ ...doneJob(PICTURE), generation_id: 3 }),
    'DELETE /generations/3': () => ({}),
  });
  await userEvent.keyboard('@');
  await page.getByText('1번째').click();
  await box.fill(`${workspace().prompt}을 밤으로`);
  await userEvent.keyboard('{Enter}');
  expect(jobs()).toMatchObject([
    {
      session_id: 's_a',
      params: { prompt: '참고 이미지 1번 을 밤으로', count: 2, ref_images: items[1]?.outputs },
    },
  ]);

  await expect.poll(() => workspace().params.ref_images).toEqual([PICTURE]);
  await page.getByTitle('이 결과물만 삭제').last().click();
  await button('확인').click();
  await expect.poll(() => workspace().results).toEqual(items);
  expect(workspace().params.ref_images).toEqual([]);
});

test('whoever comes back to a session goes on from its newest picture, unless they have chosen otherwise', async () => {
  const items = [libraryItem(1, { session_id: 's_a' })];
  await open('embed=image&rsid=s_a', { 'GET /generations': () => items });
  const comeBackTo = async (id: number) => {
    items.push(libraryItem(id, { session_id: 's_a' }));
    dispatchEvent(new Event('focus'));
    await expect.element(page.getByAltText(`그림 ${id}`)).toBeVisible();
  };
  await comeBackTo(2);
  expect(workspace().params.ref_images).toEqual(items[1]?.outputs);
  await page.getByTitle('상세 옵션 열기/닫기').click();
  await page.getByLabelText('첨부 제거').click();
  await comeBackTo(3);
  expect(workspace().params.ref_images).toEqual([]);
  await expect.element(page.getByRole('region', { name: '상세 옵션' })).toBeVisible();
});

test('a restored session continues its last prompt, with a dropped picture and without a deleted one', async () => {
  const item = libraryItem(7, { session_id: 's_a', outputs: [`${PICTURE}?1`, `${PICTURE}?2`] });
  const deleted: unknown[] = [];
  const { jobs } = await open('embed=image&rsid=s_a', {
    'GET /generations': () => [item],
    'DELETE /generations/7': ({ path }) => ({ count: deleted.push(queryOf(path).output) }),
  });
  await page.getByTitle('이 결과물만 삭제').last().click();
  await button('확인').click();
  await expect.poll(() => workspace().results).toMatchObject([{ outputs: [`${PICTURE}?1`] }]);
  expect(deleted).toEqual([`${PICTURE}?2`]);

  dropOnPage(new File(['?'], 'a.png', { type: 'image/png' }));
  await expect.poll(() => workspace().params.ref_images).toHaveLength(2);
  await box.fill('밤으로');
  await userEvent.keyboard('{Enter}');
  expect(jobs()).toMatchObject([
    {
      params: {
        prompt: '그림 7\n\n밤으로',
        ref_images: [`${PICTURE}?1`, expect.stringMatching(/^data:image\/png/)],
      },
    },
  ]);
});

test.each([
  ['a converted file', 's_tool_a', { rsid: 's_tool_a' }],
  ['an old film of the editor', '', { reuse: '3' }],
])('%s opens; what is made next has a session of its own, and goes alone', async (_, session_id, place) => {
  const list = Array.from({ length: 250 }, (_, id) =>
    libraryItem(250 - id, { session_id, modality: 'video' }),
  );
  const { jobs, asked, told } = await open(`embed=video&${new URLSearchParams(place)}`, {
    'GET /generations': ({ path }) => {
      const { session_id: of } = queryOf(path);
      return of ? list.slice(-3, -2).filter((item) => item.session_id === of) : pageOf(list, path);
    },
    'POST /generate/jobs': () => ({ ...doneJob(PICTURE), generation_id: 300 }),
  });
  await expect.poll(() => workspace().results).toMatchObject([{ id: 3 }]);
  expect(page.getByTitle('이 세션의 기록을 모두 삭제').query()).toBeNull();
  await box.fill('밤으로');
  await userEvent.keyboard('{Enter}');
  expect(jobs()).toMatchObject([
    { session_id: expect.stringMatching(/^s_[a-z0-9]+$/), params: { prompt: '밤으로' } },
  ]);

  await page.getByTitle('이 결과물만 삭제').last().click();
  await button('확인').click();
  await expect
    .poll(() => told().findLast(({ type }) => type === 'qd:place'))
    .toEqual({ type: 'qd:place', ...place });
  await page.getByTitle('이 세션의 기록을 모두 삭제').click();
  await button('확인').click();
  await expect.element(page.getByTitle('이 세션의 기록을 모두 삭제')).not.toBeInTheDocument();
  expect(asked.map(([name]) => name).filter((name) => name.startsWith('DELETE'))).toEqual([
    'DELETE /generations/300',
    `DELETE /generations/session/${jobs()[0]?.session_id}`,
  ]);
  expect(workspace().results).toMatchObject([{ id: 3 }]);
});

test('a download that fails is said where it can be seen; a cancelled one is not', async () => {
  const pick = vi.fn().mockRejectedValueOnce(new DOMException('', 'AbortError')).mockResolvedValue({});
  vi.spyOn(window as unknown as Record<string, () => unknown>, 'showSaveFilePicker').mockImplementation(pick);
  await open('embed=image&rsid=s_1', { 'GET /generations': () => [libraryItem(1)] });
  await page.getByTitle('클릭하면 크게 보기·다운로드').click();
  await button('⬇ 다운로드').click();
  expect([pick.mock.lastCall, workspace().error]).toEqual([[{ suggestedName: '그림 1.png' }], '']);
  await button('⬇ 다운로드').click();
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('다운로드 실패: 파일을 가져오지 못했습니다 (404)');
  expect(page.getByRole('dialog').query()).toBeNull();
});
