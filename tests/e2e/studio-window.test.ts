import type { Frame, Page } from 'playwright';
import { expect, test } from 'vitest';
import { visit } from './visitor.ts';

/** A page of our origin that frames the editor, and beside it a frame that has no say. */
const HOST = `<!doctype html>
<iframe id="editor" src="/editor/editor" style="width: 1400px; height: 850px"></iframe>
<iframe id="stranger"></iframe>
<script>
  window.answers = [];
  addEventListener('message', ({ data }) => answers.push(data));
</script>`;

async function openHost(): Promise<Page> {
  const page = await visit('/editor/projects');
  await page.route('**/host', (route) => route.fulfill({ contentType: 'text/html', body: HOST }));
  await page.goto('/host');
  await page.frameLocator('#editor').getByRole('textbox', { name: '프로젝트 이름' }).waitFor();
  return page;
}

interface Answer {
  readonly id: number;
  readonly ok: boolean;
  readonly result?: unknown;
  readonly error?: string;
  readonly state: State;
}

interface State {
  readonly time: number;
  readonly tracks: readonly { readonly elements: readonly object[] }[];
}

test('the window around the editor drives it; other windows do not', async () => {
  const page = await openHost();
  const [host, , stranger] = page.frames();
  const post = (frame: Frame | undefined, message: object) =>
    frame?.evaluate((sent) => top?.frames[0]?.postMessage(sent, '*'), message);
  const getAnswers = () => page.evaluate('answers') as Promise<Answer[]>;
  let id = 0;
  const send = async (name: string, args: object = {}) => {
    await post(host, { type: 'tavo:cmd', id: ++id, name, args });
    await expect.poll(async () => (await getAnswers()).at(-1)?.id).toBe(id);
    const { ok, result, error, state } = (await getAnswers()).at(-1) as Answer;
    return { answer: ok ? result : error, time: state.time, clips: state.tracks[1]?.elements };
  };

  const added = await send('add_text', { text: 'hello', fontSize: 500, color: 'red' });
  expect(added.clips).toMatchObject([{ name: 'hello', start: 0, end: 5 }]);
  expect((await send('seek', { seconds: '2.5' })).time).toBe(2.5);
  expect((await send('split')).answer).toEqual({ split: 1 });
  expect((await send('action', { name: 'undo' })).clips).toHaveLength(1);
  expect((await send('seek', { seconds: -1 })).answer).toBe('시간(초)이 이상해요: -1');
  expect((await send('nope')).answer).toBe('모르는 명령: nope');

  await post(stranger, { type: 'tavo:cmd', id: 'stranger', name: 'state' });
  await send('state');
  expect(await getAnswers()).toHaveLength(id);
});
