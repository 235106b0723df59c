/*
 * Exercises the library through the service's routes, as different visitors. Most checks compare
 * lists of prompts, so a prompt serves as the name of its item. The last test also looks at the
 * files on disk, to see which outlive the items that named them.
 */
import { expect, test } from 'vitest';
import { pictureUrl } from '../../testing/media.ts';
import { PUBLIC_ORIGIN, school, type Visitor } from '../../testing/service.ts';

const say = (who: Visitor, prompt: string, session_id: string, more = {}) =>
  who.generate('sample-chat', { prompt }, { session_id, ...more });
const prompts = async (who: Visitor, query = '') => (await who.items(query)).map(({ prompt }) => prompt);

test('a film from the editor is in the library, whole and in parts, for those signed in', async () => {
  const { kim, stranger } = await school();
  // The type carries a codecs parameter, which the upload must accept. Ten digits as content make
  // a byte range easy to check: 2-4 is inclusive and gives "234".
  const film = { data_url: `data:video/webm;codecs=vp9;base64,${btoa('0123456789')}`, name: '내 영화' };
  await kim.does('POST /uploads/editor', film);
  await kim.does('POST /uploads/editor', { ...film, name: '둘째' });
  // A plain upload makes no item, so the list below has two films, not three.
  await kim.does('POST /uploads', film);
  // A type that is no medium, a medium without bytes, and no data URL at all.
  for (const data_url of [`data:text/html;base64,${btoa('<script>')}`, 'data:image/png;base64,', 'nothing'])
    expect(await kim.status('POST /uploads/editor', { data_url })).toBe(400);

  expect(await prompts(kim, 'modality=video')).toEqual(['둘째', '내 영화']);
  // Newest first, so index 1 is the film sent first.
  const address = (await kim.items())[1]?.outputs[0] ?? '';
  expect(new URL(address).origin).toBe(PUBLIC_ORIGIN);
  const part = await kim.open(address, { headers: { range: 'bytes=2-4' } });
  expect([part.status, await part.text()]).toEqual([206, '234']);
  expect(Object.fromEntries(part.headers)).toMatchObject({
    'content-type': 'video/webm',
    'content-security-policy': expect.stringMatching(/^sandbox/),
    'x-content-type-options': 'nosniff',
  });
  // Without a session the file is refused, but a request that accepts HTML is sent to the studio
  // page instead.
  expect((await stranger().open(address)).status).toBe(401);
  expect((await stranger().open(address, { headers: { accept: 'text/html' } })).headers.get('location')).toBe(
    '/studio/',
  );
  // The encoded slash must not lead out of the files folder.
  expect((await kim.open('/files/..%2Frecords.db')).status).toBe(404);
});

test('lists are filtered literally, sessions and runs oldest first', async () => {
  const { kim, boss } = await school();
  // The values are picked for their edges: a percent sign, which LIKE would read as a pattern, and
  // two runs of which one tag begins the other.
  await say(kim, '100% A', 's_a');
  await say(kim, 'b', 's_a');
  await say(kim, 'c', 'wr_1_n1');
  await say(kim, 'd', 'wr_12_n1');
  // Belongs to a workflow by its workflow_id alone, while c and d do so by the form of their
  // session.
  await say(kim, 'e', 's_b', { workflow_id: 'u1' });
  await kim.does('POST /generations/note', { text: 'file:메모' });
  for (const [query, found] of [
    ['modality=&limit=2&offset=1&q=&session_id=&folder=&run=', ['e', 'd']],
    ['session_id=s_a', ['100% A', 'b']],
    ['run=wr_1', ['c']],
    ['q=%25+a', ['100% A']],
    ['q=_', []],
    ['modality=note', ['file:메모']],
    ['modality=chat&limit=1', ['e']],
    ['modality=workflow', ['e', 'd', 'c']],
    ['modality=constructor', []],
  ] as const)
    expect([query, await prompts(kim, query)]).toEqual([query, found]);
  // A text's output is the text itself, so even one that begins with "file:" must not become an
  // address.
  expect((await kim.items('modality=note'))[0]?.outputs).toEqual(['file:메모']);

  // Boss may ask, but the deletion is bound to his own account, so kim's e survives.
  await boss.does('DELETE /generations/session/s_b');
  await kim.does('DELETE /generations/run/wr_1');
  await kim.does('DELETE /generations/session/s_a');
  expect([await prompts(kim), await prompts(boss), await boss.status('DELETE /generations/5')]).toEqual([
    ['file:메모', 'e', 'd'],
    [],
    404,
  ]);
});

test('later items follow their session into its folder, and return to the inbox with its end', async () => {
  const { kim, boss } = await school();
  const { id } = await kim.does('POST /generations/folders', { name: '수업' });
  // The session has no items yet; the folder is remembered for when a arrives.
  await kim.does('PATCH /generations/session/s_a/folder', { folder_id: id });
  await say(kim, 'a', 's_a');
  await say(kim, 'b', 'wr_1_n1');
  await say(kim, 'c', 's_c');
  await kim.does('PATCH /generations/run/wr_1/folder', { folder_id: id });
  // Comes after the move of the run, and still joins b through the remembered session.
  await say(kim, 'd', 'wr_1_n1');
  expect([await prompts(kim, `folder=${id}`), await prompts(kim, 'folder=inbox')]).toEqual([
    ['d', 'b', 'a'],
    ['c'],
  ]);
  expect(await kim.does('GET /generations/folders')).toEqual([
    { id, name: '수업', group_name: '', workflow_id: '', count: 3 },
  ]);
  expect(await boss.status('PATCH /generations/session/s_a/folder', { folder_id: id })).toBe(404);
  expect(await boss.status(`DELETE /generations/folders/${id}`)).toBe(404);
  await kim.does(`DELETE /generations/folders/${id}`);
  // The deleted folder no longer keeps a, b and d, nor does s_a lead e to it, so all five are in
  // the inbox.
  await say(kim, 'e', 's_a');
  expect(await prompts(kim, 'folder=inbox')).toHaveLength(5);
});

test('a file lives as long as something names it', async () => {
  const { kim, filesOnDisk } = await school();
  const { generation_id: id, outputs } = await kim.generate('sample-image', { prompt: '넷', count: 4 });
  // Four files with four fates: one is deleted by itself, the others get a second holder in a run,
  // a workflow and another item.
  const [alone = '', inRun, inWorkflow, inItem] = outputs;
  const there = () => outputs.map((address) => filesOnDisk().some((name) => address.endsWith(name)));
  await kim.does(`DELETE /generations/${id}?output=${encodeURIComponent(alone)}`);
  expect(there()).toEqual([false, true, true, true]);
  expect((await kim.items())[0]?.outputs).toEqual(outputs.slice(1));
  expect(await kim.status(`DELETE /generations/${id}?output=${encodeURIComponent(alone)}`)).toBe(404);

  await kim.does('POST /workflows/wf_sample_film/runs', { run_id: 'r_1', outputs: { n1: inRun } });
  const nodes = [{ id: 'n1', type: 'image', source: 'asset', value: inWorkflow }];
  const workflow = await kim.does('POST /workflows', { name: '광고', graph: { nodes } });
  // The new item's params name inItem, which is enough to hold it.
  const larger = await kim.generate('upscale', { init_image: inItem });

  await kim.does(`DELETE /generations/${id}`);
  // The item is gone, yet the three files stay through their other holders.
  expect(there()).toEqual([false, true, true, true]);

  await kim.does('POST /workflows/runs/r_1/outputs', { set: null, drop: ['n1'] });
  await kim.does(`PUT /workflows/${workflow.id}`, { name: '광고', graph: { nodes: [] } });
  // Its last output takes the whole item along, and with it the params that named inItem.
  await kim.does(
    `DELETE /generations/${larger.generation_id}?output=${encodeURIComponent(larger.outputs[0] ?? '')}`,
  );

  const { url } = await kim.does('POST /uploads', { data_url: await pictureUrl(9, 9) });
  // Both sessions name the same upload, so it must survive the end of the first and go with the
  // second.
  for (const session_id of ['s_a', 's_b'])
    await kim.generate('sample-vision', { prompt: '이 사진은?', images: [url] }, { session_id });
  await kim.does('DELETE /generations/session/s_a');
  await kim.bytes(url);
  await kim.does('DELETE /generations/session/s_b');
  // An empty disk also shows that the run, the workflow and the enlarged picture let go of their
  // files.
  expect([filesOnDisk(), await kim.items()]).toEqual([[], []]);
});
