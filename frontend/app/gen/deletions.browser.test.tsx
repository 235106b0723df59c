import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { later } from '../../testing/service.ts';
import { doneJob, libraryItem, openWorkspace } from '../../testing/workspace.tsx';
import { removeItem, removeWhole } from './state/deletions.ts';
import { change, workspace } from './state/workspace.ts';

const box = page.getByRole('textbox', { name: '프롬프트' });
const catalog = (model: object) => ({
  'GET /models': () => ({
    controls: [{ key: 'ref_images', type: 'images' }],
    models: [{ id: 'one', name: 'one', ...model }],
  }),
  'POST /generate/estimate': () => ({ credits: 1 }),
  'DELETE /generations/session/s_a': () => ({}),
});

test('a page loses what is deleted elsewhere, but neither what is being made nor what is being written', async () => {
  const items = [1, 2].map((id) => libraryItem(id, { session_id: 's_a' }));
  const job = later();
  openWorkspace('embed=image&rsid=s_a', {
    ...catalog({ capabilities: ['prompt', 'ref_images'] }),
    'GET /generations': () => items,
    'POST /generate/jobs': () => job.promise,
    'DELETE /generations/9': () => ({}),
  });
  await expect.poll(() => workspace().params.ref_images).toEqual(items[1]?.outputs);
  await box.fill('셋째');
  await userEvent.keyboard('{Enter}');
  await box.fill('넷째');
  const chosen = libraryItem(9);
  const [own] = libraryItem(8).outputs;
  change({ params: { ref_images: [...chosen.outputs, own] } });

  await removeItem(chosen);
  await expect.poll(() => workspace().params.ref_images).toEqual([own]);
  expect(workspace()).toMatchObject({ results: items, error: '넣어 둔 이미지가 삭제돼서 뺐어요.' });
  await removeWhole({ session_id: 's_a' });
  await expect.poll(() => workspace().results).toEqual([]);
  job.resolve({ ...doneJob(`${location.origin}/tavo-logo.png`), generation_id: 3 });
  await expect.poll(() => workspace().results).toMatchObject([{ id: 3 }]);
  expect(workspace()).toMatchObject({ session: 's_a', prompt: '넷째' });
});

test('a deleted copy takes along neither its original nor what is to be made of the same file', async () => {
  const items = [1, 2].map((id) => libraryItem(id, { session_id: 's_a' }));
  const { outputs } = libraryItem(8);
  const { asked } = openWorkspace('embed=image&rsid=s_a', {
    ...catalog({ capabilities: ['prompt', 'ref_images'] }),
    'GET /generations': () => items,
    'DELETE /generations/9': () => ({}),
    [`HEAD ${location.origin}/tavo-logo.png`]: () => ({}),
  });
  await expect.poll(() => workspace().results).toEqual(items);
  const ref_images = [...libraryItem(2).outputs, ...outputs];
  change({ params: { ref_images } });
  await removeItem(libraryItem(9, { session_id: '', outputs: ref_images }));
  await expect.poll(() => asked.filter(([name]) => name.startsWith('HEAD'))).toHaveLength(2);
  expect(workspace()).toMatchObject({ results: items, params: { ref_images }, error: '' });
});

test('a session whose deletion was not answered is looked up, and what was made there since stays', async () => {
  const item = libraryItem(1, { session_id: 's_a' });
  const lists = [[item], [item], [libraryItem(2, { session_id: 's_a' })]];
  const { asked } = openWorkspace('embed=image&rsid=s_a', {
    ...catalog({ capabilities: ['prompt'] }),
    'GET /generations': () => lists.shift(),
    'DELETE /generations/session/s_a': () => 502,
  });
  await expect.poll(() => workspace().results).toEqual([item]);
  await removeWhole({ session_id: 's_a' });
  await expect.poll(() => workspace().results).toEqual([]);
  expect(asked.filter(([name]) => name.startsWith('DELETE'))).toHaveLength(1);
});

test('a picture that was handed over, and then deleted, does not come back when the page is loaded anew', async () => {
  const { outputs: ref_images, ...item } = libraryItem(9);
  const np = encodeURIComponent(JSON.stringify({ ref_images }));
  const { told } = openWorkspace(`embed=image&np=${np}`, {
    ...catalog({ capabilities: ['prompt', 'ref_images'] }),
    'DELETE /generations/9': () => ({}),
  });
  await expect.poll(() => workspace().params.ref_images).toEqual(ref_images);
  await removeItem({ ...item, outputs: ref_images });
  await expect.poll(() => told().findLast(({ type }) => type === 'qd:place')).toEqual({ type: 'qd:place' });
});

test('a chat that was deleted while a page read it is neither shown there nor sent again', async () => {
  const item = libraryItem(1, {
    ...{ modality: 'text', session_id: 's_a', prompt: '사용자: 비밀\n\n어시스턴트:', outputs: ['답'] },
  });
  const reading = later();
  const answers = [reading.promise, [item]];
  const { asked, jobs } = openWorkspace('embed=text&rsid=s_a', {
    ...catalog({ capabilities: ['prompt'] }),
    'GET /generations': () => answers.shift() ?? [],
    'POST /generate/jobs': () => doneJob('새 답'),
  });
  await expect.poll(() => asked.some(([name]) => name === 'GET /generations')).toBe(true);
  await removeWhole({ session_id: 's_a' });
  reading.resolve([item]);
  await box.fill('바다');
  expect(workspace().messages).toEqual([]);
  await userEvent.keyboard('{Enter}');
  await expect.poll(jobs).toMatchObject([{ params: { prompt: '사용자: 바다\n\n어시스턴트:' } }]);
});

test('a library loses what is deleted in another window', async () => {
  const items = [1, 2].map((id) => libraryItem(id, { session_id: id === 1 ? 's_a' : 's_b' }));
  openWorkspace('embed=library', {
    ...catalog({}),
    'GET /generations': ({ path }) => (path.includes('session_id=s_a') ? items.slice(0, 1) : items),
    'GET /generations/folders': () => [],
  });
  const tiles = page.getByRole('article');
  await expect.poll(() => tiles.elements().length).toBe(2);
  await removeWhole({ session_id: 's_a' });
  await expect.poll(() => tiles.elements().map((tile) => tile.ariaLabel)).toEqual(['그림 2']);
});

test('a library also loses what another computer had deleted before', async () => {
  openWorkspace('embed=library', {
    ...catalog({}),
    'GET /generations': ({ path }) =>
      path.includes('session_id=s_a') ? [] : [libraryItem(1, { session_id: 's_a' })],
    'GET /generations/folders': () => [],
  });
  const tile = page.getByRole('article');
  await page.getByRole('button', { name: '삭제' }).click();
  await page.getByRole('button', { name: '확인' }).click();
  await expect.poll(() => tile.elements()).toEqual([]);
});

test('that a deletion has failed is said until the next one; what else the page says stays', async () => {
  const answers = [500, 500, {}, {}]; // the one that fails is tried twice
  openWorkspace('embed=image&rsid=s_a', {
    ...catalog({}),
    'GET /generations': () => [libraryItem(1, { session_id: 's_a', outputs: ['/a.png', '/b.png'] })],
    'DELETE /generations/1': () => answers.shift(),
  });
  const deleteOne = async () => {
    await page.getByTitle('이 결과물만 삭제').first().click();
    await page.getByRole('button', { name: '확인' }).click();
  };
  await deleteOne();
  await expect.poll(() => workspace().error).toBe('삭제 실패: Status 500');
  await deleteOne();
  await expect.poll(() => workspace()).toMatchObject({ results: [{ outputs: ['/b.png'] }], error: '' });
  change({ error: '생성 실패' });
  await deleteOne();
  await expect.poll(() => workspace()).toMatchObject({ results: [], error: '생성 실패' });
});
