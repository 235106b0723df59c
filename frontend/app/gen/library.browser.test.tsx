import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Answers } from '../../testing/service.ts';
import { libraryItem, openWorkspace, pageOf, queryOf } from '../../testing/workspace.tsx';
import { useLibrary } from './state/library.ts';

const tiles = page.getByRole('article');
const names = () => tiles.elements().map((tile) => tile.ariaLabel);
const button = (name: string) => page.getByRole('button', { name, exact: true });
const folder = { id: 7, name: '수업', group_name: '', workflow_id: '', count: 0 };

const openLibrary = (answers: Answers) =>
  openWorkspace('embed=library', { 'GET /generations/folders': () => [folder], ...answers });

beforeEach(() => page.viewport(1100, 800));

test('deleting asks with the number that the service holds, and deletes nothing when it cannot count', async () => {
  const session = Array.from({ length: 205 }, (_, id) => libraryItem(id, { session_id: 's_a' }));
  let countable = false;
  const { asked } = openLibrary({
    'GET /generations': ({ path }) => {
      if (!queryOf(path).session_id) return session.slice(0, 1);
      return countable ? pageOf(session, path) : 500;
    },
    'DELETE /generations/session/s_a': () => ({}),
  });
  await button('삭제').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('삭제 실패: Status 500');

  countable = true;
  await button('삭제').click();
  await expect.element(page.getByRole('dialog')).toHaveTextContent('이 묶음(생성 205건)을 모두 삭제할까요?');
  expect(asked.filter(([name]) => name.startsWith('DELETE'))).toEqual([]);
  await button('확인').click();
  await expect.poll(names).toEqual([]);
});

test.each([
  ['a tile', 'library', '삭제'],
  ['a folder', 'library', '폴더 삭제'],
  ['a result', 'image', '이 결과물만 삭제'],
  ['a session', 'image', '이 세션의 기록을 모두 삭제'],
  ['a chat', 'text', '이 대화 삭제'],
])('"취소" leaves %s where it is', async (_, tab, title) => {
  const { asked } = openWorkspace(`embed=${tab}&rsid=s_1`, {
    'GET /generations': () => [libraryItem(1, { modality: tab === 'text' ? 'text' : 'image' })],
    'GET /generations/folders': () => [folder],
    'GET /models': () => ({}),
  });
  await page.getByTitle(title, { exact: true }).click();
  await button('취소').click();
  await expect.poll(() => page.getByRole('dialog').query()).toBeNull();
  expect(asked.filter(([name]) => name.startsWith('DELETE'))).toEqual([]);
});

test('further pages load by themselves, and what they repeat is shown once', async () => {
  const items = Array.from({ length: 50 }, (_, id) =>
    libraryItem(id, { session_id: id < 49 ? 's_a' : 's_b' }),
  );
  const newer = Array.from({ length: 24 }, (_, id) => libraryItem(100 + id));
  let calls = 0;
  openLibrary({ 'GET /generations': ({ path }) => pageOf(calls++ ? [...newer, ...items] : items, path) });
  await expect.poll(names).toEqual(['그림 0', '그림 49']);
  await expect.element(page.getByTitle('이 묶음에 생성 49건')).toBeVisible();
  expect(button('더 보기').query()).toBeNull();
});

test('of many films, only those in sight are loaded', async () => {
  openLibrary({
    'GET /generations': () => Array.from({ length: 23 }, (_, id) => libraryItem(id, { modality: 'video' })),
  });
  const isWaiting = (film: typeof tiles) =>
    film.element().querySelector('video')?.networkState === HTMLMediaElement.NETWORK_IDLE;
  await expect.poll(() => isWaiting(tiles.last())).toBe(true);
  await expect.poll(() => isWaiting(tiles.first())).toBe(false);
  tiles.last().element().scrollIntoView();
  await expect.poll(() => isWaiting(tiles.last())).toBe(false);
});

test('the answer to an older question never replaces a newer one', async () => {
  const late = Promise.withResolvers<unknown>();
  openLibrary({
    'GET /generations': ({ path }) => (queryOf(path).q === '둘' ? [libraryItem(2)] : late.promise),
  });
  await page.getByRole('searchbox').fill(' 둘 ');
  await expect.poll(names).toEqual(['그림 2']);
  late.resolve([libraryItem(1)]);
  await tiles.hover();
  expect(names()).toEqual(['그림 2']);
});

test('a tile leaves the view when it is dragged out of the selected place, and not otherwise', async () => {
  const { asked } = openLibrary({
    'GET /generations': () => [libraryItem(1), libraryItem(2, { session_id: '' })],
    'PATCH /generations/session/s_1/folder': () => ({}),
  });
  const target = page.getByTitle('클릭하면 이 폴더 보기');
  await button('📥 받은함').click();
  await tiles.first().dropTo(button('📥 받은함'));
  await tiles.last().dropTo(target);
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('세션 정보가 없는 항목은 이동할 수 없습니다.');
  expect(names()).toHaveLength(2);
  await tiles.first().dropTo(target);
  await expect.poll(names).toEqual(['그림 2']);
  expect(asked.filter(([name]) => name.startsWith('PATCH')).map(([, body]) => body)).toEqual([
    { folder_id: null },
    { folder_id: 7 },
  ]);

  await button('비디오').click();
  expect(useLibrary.getState().folder).toBe('inbox');
  await button('워크플로우').click();
  expect(useLibrary.getState().folder).toBe('');
});

test('a library that could not be read is not called empty, and one that nobody confirmed a change of is read anew', async () => {
  const folders = [folder];
  let isBack = false;
  openLibrary({
    'GET /generations': () => (isBack ? [libraryItem(1)] : 502),
    'GET /generations/folders': () => [...folders],
    'POST /generations/folders': () => {
      folders.push({ ...folder, id: 8, name: '과학' });
      return 502;
    },
  });
  await expect.element(page.getByRole('alert')).toHaveTextContent('불러오기 실패: Status 502');
  await expect.element(page.getByText('아직 생성물이 없습니다.')).not.toBeInTheDocument();
  isBack = true;
  await button('다시 불러오기').click();
  await expect.poll(names).toHaveLength(1);

  await page.getByRole('button', { name: 'New Folder' }).click();
  await userEvent.keyboard('과학{Enter}');
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent(/폴더 생성 실패: .*이미 처리됐을 수 있으니/);
  await expect.element(page.getByRole('button', { name: '과학' }).first()).toBeVisible();
});

test("a run's menu is worked by keys, and gives the focus back", async () => {
  const { told } = openLibrary({
    'GET /generations': () =>
      [1, 2].map((id) => libraryItem(id, { session_id: `wr_a_n${id}`, workflow_id: 'u1' })),
  });
  await tiles.click({ button: 'right' });
  await expect.element(page.getByRole('menuitem', { name: '🧩 Canvas 에서 열기' })).toHaveFocus();
  await userEvent.keyboard('{ArrowUp}');
  await expect.element(page.getByRole('menuitem', { name: '✕ 삭제' })).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByTitle('Canvas 에서 열기', { exact: true })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  expect(told()).toContainEqual({ type: 'qd:open', app: 'canvas', wf: 'u1', runId: 'r_a' });
});

test('a list of rooms that failed is not shown as an empty one', async () => {
  openLibrary({ 'GET /generations': () => [libraryItem(1)], 'GET /messages/rooms': () => 503 });
  await button('메시지로 공유').click();
  await expect
    .element(page.getByRole('dialog').getByRole('alert'))
    .toHaveTextContent('불러오기 실패: Status 503');
});

test('an item without a session turns the library into its tab', async () => {
  openLibrary({
    'GET /generations': () => [libraryItem(1, { session_id: '' })],
    'GET /models': () => ({
      controls: [{ key: 'ref_images', type: 'images', label: '참고' }],
      models: [{ id: 'paint', name: '그림', capabilities: ['prompt', 'ref_images'] }],
    }),
  });
  await tiles.click();
  await expect.element(page.getByText('무엇이든 이미지로 만들어 보세요.')).toBeVisible();
  await expect.element(page.getByAltText('첨부한 이미지')).toHaveAttribute('src', libraryItem(1).outputs[0]);
});
