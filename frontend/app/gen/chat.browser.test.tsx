import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { wait } from '../../lib/api/request.ts';
import { givenTitle } from '../../lib/library/titles.ts';
import { type Answers, later } from '../../testing/service.ts';
import {
  doneJob,
  dropOnPage,
  leaveJob,
  libraryItem,
  openWorkspace,
  pageOf,
} from '../../testing/workspace.tsx';
import { attachChatFiles } from './state/attach.ts';
import { resizeImageToJpeg, urlToDataUrl } from './state/reading.ts';
import { change, workspace } from './state/workspace.ts';

const models = [
  { id: 'seeing', name: '보는 모델', capabilities: ['prompt', 'images'], credits: 3 },
  { id: 'cheap', name: '싼 모델', capabilities: ['prompt'], credits: 1 },
];
const box = page.getByRole('textbox', { name: '프롬프트' });
const errorLine = page.getByRole('alert');

async function openChat(answers: Answers, query = '') {
  const opened = openWorkspace(`embed=text${query}`, { 'GET /models': () => ({ models }), ...answers });
  await expect.element(box).toHaveFocus();
  return opened;
}

async function send(text: string): Promise<void> {
  await box.fill(text);
  await userEvent.keyboard('{Enter}');
}

async function transparentPicture(width: number, height: number): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d');
  return new File([await canvas.convertToBlob()], 'a.png', { type: 'image/png' });
}

beforeEach(() => page.viewport(1100, 700));

test('Enter that ends a syllable sends nothing; a failed question returns before what was typed since', async () => {
  const reply = Promise.withResolvers<number>();
  const { jobs, told } = await openChat({ 'POST /generate/jobs': () => reply.promise });
  await attachChatFiles([new File(['본문'], '글.txt')]);
  expect(told()).toContainEqual({ type: 'qd:dirty', dirty: true, words: '글.txt' });
  await box.fill('첫 질문');
  box
    .element()
    .dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true }));
  expect(workspace().messages).toEqual([]);

  await userEvent.keyboard('{Enter}');
  await send('다음 질문');
  reply.resolve(402);
  await expect.element(errorLine).toHaveTextContent('응답 실패 (402): Status 402');
  await expect.element(box).toHaveValue('첫 질문\n다음 질문');
  expect(workspace()).toMatchObject({ messages: [], chatDocument: { name: '글.txt' } });
  expect(jobs().map(({ params }) => params)).toEqual([
    { prompt: '사용자: [첨부 파일: 글.txt]\n본문\n\n첫 질문\n\n어시스턴트:' },
  ]);
  expect(told()).toContainEqual({ type: 'qd:credit' });
});

test('a long session reopens at its end, and its old turns are folded by the cheapest model', async () => {
  const old = '가'.repeat(7480);
  const items = Array.from({ length: 201 }, (_, id) =>
    libraryItem(id, {
      modality: 'text',
      model_id: 'seeing',
      session_id: 's_a',
      prompt: `사용자: ${old}\n\n어시스턴트:`,
      outputs: [`답 ${id}`],
    }),
  );
  const answers = ['요'.repeat(1500), '끝'];
  const { jobs } = await openChat(
    {
      'GET /generations': ({ path }) => pageOf(items, path),
      'POST /generate/jobs': () => doneJob(answers.shift() ?? ''),
    },
    '&rsid=s_a',
  );
  await send('이어서');
  await expect.element(page.getByText('끝')).toBeVisible();
  expect(jobs()).toMatchObject([
    {
      model_id: 'cheap',
      save: false,
      session_id: '',
      params: { prompt: expect.stringContaining(`[접히는 대화]\n사용자: ${old}`) },
    },
    {
      model_id: 'seeing',
      session_id: 's_a',
      params: {
        prompt: `[이전 대화 요약]\n${'요'.repeat(1200)}\n\n어시스턴트: 답 200\n\n사용자: 이어서\n\n어시스턴트:`,
      },
    },
  ]);
});

/** The stored answer to the last of these questions. */
const turn = (id: number, ...questions: string[]) =>
  libraryItem(id, {
    modality: 'text',
    session_id: 's_a',
    prompt: `${questions.map((text) => `사용자: ${text}`).join('\n\n어시스턴트: 답\n\n')}\n\n어시스턴트:`,
    outputs: ['답'],
  });
const questions = () =>
  workspace().messages.flatMap(({ role, content }) => (role === 'user' ? [content] : []));

test('a question follows those of another window, and brings back none that was taken out', async () => {
  const items = [turn(1, '하나', '둘')];
  const { jobs } = await openChat(
    {
      'GET /generations': ({ path }) => pageOf(items, path),
      'POST /generate/jobs': () => ({ ...doneJob('답'), generation_id: 3 }),
    },
    '&rsid=s_a',
  );
  await page.getByText('✕ 삭제').first().click();
  await page.getByRole('button', { name: '확인' }).click();
  await expect.poll(questions).toEqual(['둘']);
  items.push(turn(2, '하나', '둘', '다른 창'));
  await send('셋');
  await expect.poll(jobs).toHaveLength(1);
  expect(jobs()[0]?.params.prompt).toBe(turn(3, '둘', '다른 창', '셋').prompt);
});

test('whoever comes back to a chat sees what another window has asked, but nothing takes a draft away', async () => {
  const items = [turn(1, '하나')];
  const { asked } = await openChat({ 'GET /generations': () => items }, '&rsid=s_a');
  await expect.poll(questions).toEqual(['하나']);
  items.push(turn(2, '하나', '둘'));
  dispatchEvent(new Event('focus'));
  await expect.poll(questions).toEqual(['하나', '둘']);

  items.push(turn(3, '하나', '둘', '셋'));
  await box.fill('반쯤');
  const before = asked.length;
  dispatchEvent(new Event('focus'));
  await expect.poll(() => asked.length).toBeGreaterThan(before);
  await wait(100);
  expect(questions()).toEqual(['하나', '둘']);
  await expect.element(box).toHaveValue('반쯤');
});

test('an answer that a page before had asked for arrives, and the chat goes on from it', async () => {
  const reply = later();
  const items = [turn(1, '하나')];
  leaveJob('s_a', turn(2, '하나', '둘').prompt);
  await openChat(
    { 'GET /generations': ({ path }) => pageOf(items, path), 'GET /generate/jobs/left': () => reply.promise },
    '&rsid=s_a',
  );
  await expect.poll(questions).toEqual(['하나', '둘']);
  await send('셋');
  items.push(turn(2, '하나', '둘'));
  reply.resolve(doneJob('답'));
  await expect.poll(() => workspace().messages).toHaveLength(4);
  await expect.element(box).toHaveValue('셋');
});

test('no question waits for an answer that never comes', async () => {
  leaveJob('s_a', turn(1, '하나').prompt, Date.now() - 30 * 60_000);
  const { jobs } = await openChat(
    {
      'GET /generations': () => [],
      'GET /generate/jobs/left': () => ({ job_id: 'left', state: 'running' }),
      'POST /generate/jobs': () => doneJob('답'),
    },
    '&rsid=s_a',
  );
  await expect.element(errorLine).toHaveTextContent('시간이 너무 오래 걸립니다');
  await expect.element(box).toHaveValue('하나');
  await send('둘');
  await expect.poll(jobs).toHaveLength(1);
  expect(localStorage.getItem('qd_order_left')).toBeNull(); // nor is its question brought up again
});

test('an answer is never HTML, and its first passage goes on to another tool', async () => {
  const passage = 'a cat asleep on a sunny sill';
  const { told } = await openChat({
    'POST /generate/jobs': () => doneJob(`<img src=x> [눌러](javascript:go)\n"${passage}"`),
  });
  await send('프롬프트를 써 줘');
  await page.getByText('🖼 이미지로').click();
  expect(page.getByRole('log').element().querySelector('img, a')).toBeNull();
  expect(told()).toContainEqual({ type: 'qd:open', app: 'image', prompt: passage });
  expect(told()).toContainEqual({ type: 'qd:title', title: '프롬프트를 써 줘' });
});

test('a picture is made small, on white', async () => {
  const jpeg = await fetch(await resizeImageToJpeg(await transparentPicture(4000, 3000)));
  const picture = await createImageBitmap(await jpeg.blob());
  const context = new OffscreenCanvas(1, 1).getContext('2d');
  context?.drawImage(picture, 0, 0);
  expect([picture.width, picture.height, context?.getImageData(0, 0, 1, 1).data[0]]).toEqual([
    1280, 960, 255,
  ]);
});

test('files that cannot be attached say why and leave the others alone', async () => {
  await openChat({
    'POST /tools/pdf/to-pages': () => Response.json({ ok: false, error: '잠긴 PDF 예요.' }),
    'GET /tools/file/odd': () => new Response('?'),
  });
  await attachChatFiles([await transparentPicture(2, 2), new File(['가'.repeat(6000)], '긴 글.md')]);
  for (const [file, text] of [
    [new File(['?'], 'a.png', { type: 'image/png' }), '이미지를 읽지 못했습니다.'],
    [new File([new Uint8Array(2 ** 20 + 1)], 'a.md'), '파일은 1MB 이하만 첨부할 수 있습니다.'],
    [new File(['?'], 'A.PDF'), 'PDF 텍스트 추출 실패: 잠긴 PDF 예요.'],
  ] as const) {
    await attachChatFiles([file]);
    await expect.element(errorLine).toHaveTextContent(text);
  }
  expect(workspace().chatImages).toHaveLength(1);
  expect(workspace().chatDocument).toEqual({ name: '긴 글.md', text: '가'.repeat(5000), truncated: true });
  await expect(urlToDataUrl('/api/tools/file/odd')).rejects.toThrow('이 파일 형식은 첨부할 수 없어요');
  await expect(urlToDataUrl('/api/auth/me')).rejects.toThrow('첨부할 수 없는 주소입니다.');
});

test.each([
  [3, '스캔 PDF 라 앞 1쪽을 이미지로 첨부했어요 (전체 2쪽'],
  [4, '이미지는 4장까지라 스캔 PDF 를 넣을 자리가 없어요'],
])('with %i pictures attached, a scan of two pages says "%s"', async (count, text) => {
  const picture = () => new Response('?', { headers: { 'Content-Type': 'image/png' } });
  await openChat({
    'POST /tools/pdf/to-pages': () => ({ ok: true, pages: ['/tools/file/1', '/tools/file/2'], total: 2 }),
    'GET /tools/file/1': picture,
    'GET /tools/file/2': picture,
  });
  change({ chatImages: Array(count).fill('https://x/1') });
  await attachChatFiles([new File(['?'], '스캔.pdf')]);
  await expect.element(errorLine).toHaveTextContent(text);
  expect(workspace().chatImages).toHaveLength(4);
});

test('a dropped text is read as it was encoded, and a document that is no text is refused', async () => {
  await openChat({});
  const fileOf = (name: string, bytes: string) =>
    new File([Uint8Array.from(bytes.split(' '), (byte) => Number.parseInt(byte, 16))], name);
  for (const [name, bytes] of [
    ['UTF-8', 'ea b0 92 2c eb b7 81'],
    ['UTF-16 with a mark', 'ff fe 12 ac 2c 00 c1 bd'],
    ['UTF-16 with a mark, high bytes first', 'fe ff ac 12 00 2c bd c1'],
    ['EUC-KR, with a syllable that only Windows has', 'b0 aa 2c 94 ee'],
  ] as const) {
    dropOnPage(fileOf(name, bytes));
    await expect.poll(() => workspace().chatDocument).toMatchObject({ name, text: '값,뷁' });
  }
  for (const [file, why] of [
    [fileOf('ZIP.docx', '50 4b 03 04 14 00 06 00'), '글로 읽을 수 없는 파일이에요'],
    [fileOf('OLE.hwp', 'd0 cf 11 e0 a1 b1 1a e1'), '글로 읽을 수 없는 파일이에요'],
    [fileOf('UTF-16 without a mark', '61 00 62 00'), '글로 읽을 수 없는 파일이에요'],
    [new File([], 'empty.txt'), '빈 파일이에요'],
  ] as const) {
    change({ error: '', chatDocument: undefined });
    dropOnPage(file);
    await expect.element(errorLine).toHaveTextContent(why);
    expect(workspace().chatDocument).toBeUndefined();
  }
});

test('only the host renames a session, and a pasted picture makes the page dirty', async () => {
  const { told } = await openChat({});
  const rename = (title: string, source: Window, origin = location.origin) =>
    dispatchEvent(new MessageEvent('message', { data: { type: 'qd:rename', title }, source, origin }));
  rename('남의 창', window);
  rename('남의 집', window.parent, 'https://elsewhere.example');
  rename('  ', window.parent);
  rename('가'.repeat(60), window.parent);
  expect(told().filter(({ type }) => type === 'qd:title')).toEqual([
    { type: 'qd:title', title: '가'.repeat(40) },
  ]);
  expect(givenTitle(workspace().session)).toBe('가'.repeat(40));

  const clipboardData = new DataTransfer();
  clipboardData.items.add(await transparentPicture(2, 2));
  dispatchEvent(new ClipboardEvent('paste', { clipboardData }));
  await expect.poll(told).toContainEqual({ type: 'qd:dirty', dirty: true, words: '' });
});
