import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { type Answers, later, serve } from '../../testing/service.ts';
import { addQuery, show } from '../../testing/view.tsx';
import { importAddress, useTools } from './state.ts';
import { ConvertToolsPage } from './tools-page.tsx';

afterEach(() => vi.restoreAllMocks());

async function open(answers: Answers = {}, query = 'embed=1') {
  useTools.setState(useTools.getInitialState(), true);
  await page.viewport(1280, 800);
  addQuery(query);
  const { asked } = serve({ 'GET /auth/me': () => ({ user_id: 'kim' }), ...answers });
  show(<ConvertToolsPage />);
  await expect.element(zone).toBeVisible();
  return asked;
}

const zone = page.getByRole('region', { name: '파일 놓는 곳' });
const card = (name: string) => page.getByRole('button', { name });
const run = page.getByRole('button', { name: '변환', exact: true });
const alert = page.getByRole('alert');
const chosen = () => useTools.getState().files.map(({ name }) => name);

function drop(target: typeof zone, ...things: string[]) {
  const dataTransfer = new DataTransfer();
  for (const thing of things)
    if (thing.startsWith('/')) dataTransfer.setData('text/uri-list', thing);
    else dataTransfer.items.add(new File(['x'], thing));
  target.element().dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
}

test('a tool takes what fits it, and says what it has left out', async () => {
  await open();
  drop(zone, 'a.png');
  expect(chosen()).toEqual([]);
  drop(card('JPG로 변환'), 'a.png', 'b.png', 'c.txt');
  await expect.element(alert).toHaveTextContent('1개는 이 도구가 받지 않아 제외했습니다');
  drop(zone, 'd.pdf');
  await expect.element(alert).toHaveTextContent('JPG로 변환가 받지 않는 파일입니다 (d.pdf)');
  await expect.element(zone).toHaveTextContent('📎 a.png · 1KB');
});

test('a merge waits for its second file, sends them in order, and clears only what it sent', async () => {
  const reply = later();
  const asked = await open({
    'GET /files/b.pdf': () => new Response('b'),
    'POST /tools/pdf/merge': () => reply.promise,
  });
  drop(card('PDF 병합'), 'z.pdf');
  await run.click();
  await expect.element(alert).toHaveTextContent('2개 이상 골라 주세요.');
  expect(asked).toHaveLength(1);

  drop(zone, '/files/b.pdf');
  await expect.element(zone).toHaveTextContent('2개 파일');
  await run.click();
  expect((asked.at(-1)?.[1] as FormData | undefined)?.getAll('file')).toMatchObject([
    { name: 'z.pdf' },
    { name: 'b.pdf' },
  ]);
  drop(zone, 'next.pdf');
  reply.resolve({ ok: true, download_name: '', download_url: '/tools/file/a', note: '2개' });
  await expect.element(page.getByRole('listitem')).toHaveTextContent('결과2개 · 라이브러리에도 저장됨');
  expect(chosen()).toEqual(['next.pdf']);
});

test('a merge waits for what is still loading, in the order of choice, and is given up without it', async () => {
  const [slow, gone] = [later(), later()];
  const merge = vi.fn(() => ({ ok: true, download_name: 'a.pdf', download_url: '/tools/file/a' }));
  const asked = await open({
    'GET /files/slow.pdf': () => slow.promise,
    'GET /files/gone.pdf': () => gone.promise,
    'GET /files/quick.pdf': () => new Response('quick'),
    'POST /tools/pdf/merge': merge,
  });
  drop(card('PDF 병합'), 'own.pdf');
  drop(zone, '/files/slow.pdf');
  drop(zone, '/files/quick.pdf');
  await run.click();
  expect(merge).not.toHaveBeenCalled();
  slow.resolve(new Response('slow'));
  await expect.poll(() => merge.mock.calls.length).toBe(1);
  expect((asked.at(-1)?.[1] as FormData | undefined)?.getAll('file')).toMatchObject([
    { name: 'own.pdf' },
    { name: 'slow.pdf' },
    { name: 'quick.pdf' },
  ]);

  drop(zone, 'a.pdf', 'b.pdf');
  drop(zone, '/files/gone.pdf');
  await run.click();
  gone.resolve(404);
  await expect.element(alert).toHaveTextContent('라이브러리에서 가져오지 못했습니다: 404');
  expect(merge).toHaveBeenCalledOnce();
});

test('a failed run keeps its files', async () => {
  await open({ 'POST /tools/pdf/split': () => Response.json({ ok: false, error: '암호가 걸렸어요' }) });
  drop(card('PDF 분할'), 'a.pdf', 'b.pdf');
  await run.click();
  await expect.element(alert).toHaveTextContent('암호가 걸렸어요');
  expect(chosen()).toEqual(['a.pdf']);
});

test('a handed-over file is imported for each tool, until another is taken', async () => {
  await open({ 'GET /files/a.png': () => new Response('a') }, 'embed=1&src=/files/a.png');
  for (const name of ['JPG로 변환', 'PNG로 변환']) {
    await card(name).click();
    await expect.element(zone).toHaveTextContent('📎 a.png');
  }
  drop(zone, 'own.png');
  await card('WEBP로 변환').click();
  expect([chosen(), useTools.getState().pending]).toEqual([[], '']);
});

test.each([
  ['another tool was chosen', () => drop(card('PDF 압축')), []],
  ['a file was taken', () => drop(zone, 'own.png'), ['own.png']],
])('an import that ends after %s is dropped', async (_, meanwhile, files) => {
  const reply = later();
  await open({ 'GET /files/a.png': () => reply.promise });
  await card('JPG로 변환').click();
  const imported = importAddress('/files/a.png');
  meanwhile();
  reply.resolve(new Response('a'));
  await imported;
  expect([chosen(), useTools.getState().error]).toEqual([files, '']);
});
