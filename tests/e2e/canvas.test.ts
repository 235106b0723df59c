import { expect, test } from 'vitest';
import { picture } from '../../service/testing/media.ts';
import { canvasUser, middleOf, ref } from './canvas-user.ts';

/** A point of the canvas, in pixels of the zoomed frame. */
const at = (x: number, y: number) => ({
  targetPosition: { x: Math.round(x * 1.15), y: Math.round(y * 1.15) },
});

/** A drag reports whole pixels of the screen, which lie between the canvas's units. */
const near = (figure: number) => expect.closeTo(figure, -0.5);

test('cards are added, dropped, moved and resized where the pointer is, and come back so', async () => {
  const { page, frame, board, button, card, drag, sees, read } = await canvasUser();
  await page.goto('/studio/canvas');
  for (const [emoji, kind] of [
    ['💬', '채팅'],
    ['🖼', '이미지'],
    ['🎬', '비디오'],
  ]) {
    await button(`${emoji} ${kind}`).click();
    await button(`＋ 빈 ${kind} 노드`).click();
  }
  await button('📷 사진').dragTo(board, at(500, 300));
  await button('🎵 오디오').dragTo(board, at(315, 446));

  for (let press = 0; press < 5; press++) await frame.getByTitle('줌 인').click();
  await frame.getByTitle('줌 아웃').click();
  await sees('167%');
  const head = card('n5').getByRole('button');
  await drag(board, [300, 0]);
  const [x, y] = await middleOf(head);
  await drag(head, [92, -46]);
  expect(await middleOf(head)).toEqual([expect.closeTo(x + 92, 0), expect.closeTo(y - 46, 0)]);
  await drag(card('n5').locator('[data-handle=resize]'), [-200, 92]);

  await button('저장').click();
  await page.keyboard.type('배치');
  await button('취소').press('Delete');
  await button('확인').click();
  await sees('내 워크플로우로 저장했습니다.');
  const [saved] = (await read('/workflows')).slice(-1);
  expect(saved.graph.nodes).toMatchObject([
    { id: 'n1', pos: { x: 60, y: 90 } },
    { id: 'n2', pos: { x: 360, y: 90 }, model: 'sample-image' },
    { id: 'n3', pos: { x: 660, y: 90 } },
    { id: 'n4', pos: { x: near(385), y: near(254) }, source: 'asset' },
    { id: 'n5', pos: { x: near(248), y: near(376), w: 160, h: 140 } },
  ]);

  await expect.poll(() => page.evaluate('localStorage.wk_views')).toContain(saved.id);
  const before = await middleOf(head);
  await page.getByRole('link', { name: '배치' }).click();
  await button('▷ 전체 실행').waitFor();
  await expect.poll(() => middleOf(head)).toEqual(before.map(near));
});

test('pictures are linked by dragging and by clicking, and their links moved and cut', async () => {
  const { page, frame, open, button, card, drag, select, sees, links, workflow } = await canvasUser();
  const wf = await open(
    { id: 'n1', type: 'video', pos: { x: 500, y: 200 } },
    ...['n2', 'n3', 'n4'].map((id) => ({ id, type: 'image' as const })),
  );
  const output = (id: string) => card(id).locator('[data-handle=output]');
  await drag(output('n2'), card('n1'));
  await output('n3').click();
  await page.keyboard.press('Escape');
  await select('n1');
  expect(await links()).toEqual(['n2 n1']);
  await output('n3').click();
  await sees('n3 에서 연결 중');
  await select('n1');
  await drag(output('n4'), card('n1'));
  await sees('이미지를 받을 자리가 남은 모델이 없어요');
  await drag(output('n1'), card('n2'));
  await sees('연결이 고리를 만듭니다');

  const curve = frame.locator('[data-link="n3 n1"] path').last();
  const end = await curve.evaluate((path: SVGPathElement) => path.getPointAtLength(path.getTotalLength()).y);
  const point = await card('n1')
    .locator('[data-slot=end_frame]')
    .evaluate((one: HTMLElement) => one.offsetTop);
  expect(end).toBeCloseTo(200 + point, 0);
  await page.mouse.click(...(await middleOf(frame.locator('[data-link="n2 n1"]'))));
  await button('연결 끊기').click();
  await page.mouse.click(...(await middleOf(curve)));
  await button('시작 프레임').click();
  await drag(output('n4'), card('n1').locator('[data-slot=end_frame]'));
  await select('n2');
  await page.keyboard.press('Delete');

  await button('저장').click();
  await sees('저장했습니다.');
  expect((await workflow(wf)).graph.nodes).toMatchObject([
    { id: 'n3' },
    { id: 'n4' },
    { id: 'n1', params: { start_frame: ref('n3'), end_frame: ref('n4') } },
  ]);
});

test('a linked picture follows to the slot of another model, and nothing is paid for without it', async () => {
  const { page, frame, open, post, select, button, run, sees, jobs } = await canvasUser();
  const png = await picture(8, 8).png().toBuffer();
  const { url } = await post('/uploads', { data_url: `data:image/png;base64,${png.toString('base64')}` });
  const photo = { type: 'image', source: 'asset', value: url } as const;
  await open(
    { ...photo, id: 'n1' },
    { ...photo, id: 'n2' },
    {
      id: 'n3',
      type: 'image',
      model: 'sample-image',
      prompt: '밤',
      params: { ref_images: [ref('n1'), ref('n2')] },
    },
  );
  await select('n3');
  await frame.getByLabel('모델').selectOption('샘플 · 이미지 편집');
  await sees('n3 의 바탕 이미지 자리로 옮겼어요.');
  for (const name of ['▷ 실행', '창으로 열기 ↗', '▷ 전체 실행']) {
    await button(name).click();
    await sees('n3 노드의 모델이 받지 못하는 연결이 있어요');
    await select('n3');
  }
  expect(jobs).toEqual([]);
  await select('n2');
  await page.keyboard.press('Delete');
  await run('n3');
  expect(jobs[0]?.params).toMatchObject({ init_image: url });
});

test('a node of a type that came after this page is shown under its own name', async () => {
  const { page, store, card, drag, select, sees, links } = await canvasUser();
  const wf = await store([
    { id: 'n1', type: 'image' },
    { id: 'n2', type: 'text' },
    { id: 'n3', type: 'image', params: { init_image: ref('n1') } },
  ]);
  await page.route(`**/api/workflows/${wf}`, async (route) => {
    const body = await (await route.fetch()).text();
    await route.fulfill({ body: body.replace('"type":"image"', '"type":"hologram"') });
  });
  await page.goto(`/studio/canvas?wf=${wf}`);
  await card('n1').getByText('1. hologram').waitFor();
  await select('n1');
  await sees('hologram 노드');
  await drag(card('n1').locator('[data-handle=output]'), card('n2'));
  await sees('hologram 결과를 입력으로 받을 수 있는 채팅 모델이 아직 없어');
  expect(await links()).toEqual(['n1 n3']);
});

test('a merge is saved as one new workflow, even when reading it back fails', async () => {
  const { page, frame, board, open, store, dropTile, button, card, drag, sees, links, read } =
    await canvasUser();
  const texts = (...ids: string[]) => ids.map((id) => ({ id, type: 'text' as const }));
  const other = await store(
    [...texts('n1', 'n3'), { id: 'n4', type: 'image', prompt: `${ref('n1')} ${ref('n3')}` }],
    '남의 것',
  );
  const large = await store(texts(...'abcdefgh'));
  await open(...texts('n1', 'n2'));
  await dropTile(board, { wf: other, folder: '남의 것' });
  await button(/새 워크플로우/).waitFor();
  expect(await links()).toEqual(['n3 n5', 'n4 n5']);
  await dropTile(board, { wf: large, folder: '' });
  await sees('노드가 너무 많습니다 — 합치면 13개(최대 12).');

  const readBack = /\/api\/workflows\/u\d+$/;
  await page.route(readBack, (route) => route.abort());
  await button('저장').click();
  await frame.getByRole('dialog').getByRole('textbox').fill('합친 것');
  await button('확인').click();
  await sees('내 워크플로우로 저장했습니다.');
  await page.unroute(readBack);
  await drag(card('n1').getByRole('button'), [0, 80]);
  await button('저장').click();
  await sees('저장했습니다.');
  expect((await read('/workflows')).filter(({ name }: { name: string }) => name === '합친 것')).toHaveLength(
    1,
  );
});

test('a file that is still on its way when a card is pressed gets its node all the same', async () => {
  const { page, open, select, button, card } = await canvasUser();
  await open({ id: 'n1', type: 'text' });
  let endUpload: (() => Promise<void>) | undefined;
  await page.route('**/api/uploads', (route) => {
    endUpload = () => route.continue();
  });
  await button('📷 사진').click();
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    button('💻 PC 에서 올리기').click(),
  ]);
  await chooser.setFiles({
    name: 'a.png',
    mimeType: 'image/png',
    buffer: await picture(8, 8).png().toBuffer(),
  });
  await expect.poll(() => endUpload).toBeDefined();
  await select('n1');
  await endUpload?.();
  await card('n2').locator('img').waitFor();
});

test('files and library results come in without credits, also before the first save', async () => {
  const { page, frame, board, post, read, dropTile, button, card, sees, jobs, run, select, prompt } =
    await canvasUser();
  const make = (text: string) =>
    post('/generate/jobs', { model_id: 'sample-chat', params: { prompt: text }, session_id: 's_a' });
  for (const text of ['첫째', '둘째']) await make(text);
  await expect.poll(async () => (await read('/generations')).length).toBe(2);
  const [, first] = await read('/generations');
  await page.goto('/studio/canvas');
  await button('💬 채팅').click();
  await button(/sample-chat/).dblclick();
  await sees('n1 노드에 라이브러리 결과를 가져왔습니다.');
  await dropTile(board, { modality: 'text', session_id: 's_a' });
  await card('n2').getByText('둘째').waitFor();
  await dropTile(card('n1'), { modality: 'image', session_id: 's_a' });
  await sees('이 노드는 채팅 인데 이미지 결과예요.');
  await dropTile(card('n1'), { modality: 'text', session_id: 's_a', id: first.id });
  await card('n1').getByText('첫째').waitFor();

  async function choose(
    kind: string,
    source: string,
    file: { name: string; mimeType: string; buffer: Buffer },
  ) {
    await button(kind).click();
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(source).click()]);
    await chooser.setFiles(file);
  }
  await choose('📄 글', '💻 파일에서 (.txt)', {
    name: 'a.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from('가'.repeat(4500)),
  });
  await sees('글이 길어 앞 4000자만 가져왔습니다.');
  await sees('4000/4000자');
  await choose('📷 사진', '💻 PC 에서 올리기', {
    name: 'a.png',
    mimeType: 'image/png',
    buffer: await picture(8, 8).png().toBuffer(),
  });
  await button('🧩 캔버스에 추가').click();
  await card('n3').locator('img').waitFor();
  expect(jobs).toEqual([]);

  await button('🖼 이미지').click();
  await button('＋ 빈 이미지 노드').click();
  await prompt.fill(`$& ${ref('n1')}`);
  await button('저장').click();
  await frame.getByRole('dialog').getByRole('textbox').fill('가져온 것');
  await button('확인').click();
  await select('n4');
  await run('n4');
  expect(jobs[0]?.params.prompt).toMatch(/^\$& > 첫째/);
});
