import type { Frame, Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import { canvasUser } from './canvas-user.ts';
import { newUser, press, signUp, visit } from './visitor.ts';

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

test('an exported film goes to the library of the Studio, and comes back from there', async () => {
  const page = await visit('/editor/projects');
  await signUp(page);
  await page.goto('/edit');
  const editor = page.frameLocator('iframe:visible');
  await editor.getByRole('button', { name: '새 프로젝트' }).first().click();
  await editor.getByRole('button', { name: '텍스트', exact: true }).first().click();
  await editor.getByRole('button', { name: '기본 텍스트 타임라인에 추가' }).click();

  await editor.getByRole('button', { name: '내보내기' }).click();
  const dialog = editor.getByRole('dialog');
  await dialog.getByRole('textbox', { name: '이름' }).fill('제주');
  for (const place of [/파일로/, /편집기 미디어/, /라이브러리/]) {
    await dialog.getByRole('checkbox', { name: place }).click();
  }
  await dialog.getByRole('button', { name: '내보내기', exact: true }).click();
  await editor.getByText('내보냈어요 — TAVO 라이브러리').waitFor();

  await editor.getByRole('button', { name: '미디어', exact: true }).click();
  await editor.getByRole('button', { name: '라이브러리', exact: true }).click();
  await page.getByRole('dialog').getByText('🎬').click();
  await editor.getByRole('button', { name: /제주.* 타임라인에 추가/ }).waitFor();
});

test("only the tool in the host's frame can open another one, and only the editor the library", async () => {
  const page = await visit('/editor/projects');
  await signUp(page);
  /** The page's own frame, and one that has no say. */
  const openPage = async (path: string) => {
    await page.goto(path);
    await page.frameLocator('iframe:visible').getByRole('heading').first().waitFor();
    await page.evaluate(() => document.body.append(document.createElement('iframe')));
    return page.frames().slice(1);
  };
  const say = (frame: Frame | undefined, message: object) =>
    frame?.evaluate((sent) => parent.postMessage(sent, '*'), message);

  const [tool, stranger] = await openPage('/studio/image');
  const request = { type: 'qd:open', app: 'video', prompt: 'sea', run: true };
  await say(stranger, { ...request, prompt: 'theirs' });
  const reload = page.waitForRequest('**/api/credits/balance');
  await say(tool, { type: 'qd:credit' });
  await reload;
  // The tool begins by itself, and with that its address changes again.
  await Promise.all([page.waitForURL(/\/studio\/video\?prompt=sea&run=1&rk=\w+$/), say(tool, request)]);
  const shown = () => page.locator('iframe:visible').first().getAttribute('src');
  await expect.poll(shown).toMatch(/^\/gen\?embed=video&prompt=sea&run=1&rk=\w+$/);

  const [editor, other] = await openPage('/edit');
  const picker = page.getByRole('dialog', { name: '라이브러리에서 선택' });
  await say(other, { type: 'tavo:pick' });
  await say(editor, { type: 'anything else' });
  expect(await picker.count()).toBe(0);
  await say(editor, { type: 'tavo:pick' });
  await picker.waitFor();
});

/** As on a slow disk, a write of the editor takes its time: whatever is stored next waits for its turn. */
const occupyStorage = () =>
  new Promise<void>((begun) => {
    const opening = indexedDB.open('video-editor-projects');
    opening.onsuccess = () => {
      const store = opening.result.transaction('projects', 'readwrite').objectStore('projects');
      const end = performance.now() + 500;
      const goOn = () => {
        begun();
        if (performance.now() < end) store.count().onsuccess = goOn;
        else opening.result.close();
      };
      goOn();
    };
  });

/** All that the editor has stored of its projects. */
const storedProjects = () =>
  new Promise<string>((resolve) => {
    const opening = indexedDB.open('video-editor-projects');
    opening.onsuccess = () => {
      const reading = opening.result.transaction('projects').objectStore('projects').getAll();
      reading.onsuccess = () => resolve(JSON.stringify(reading.result));
      opening.result.close();
    };
  });

test('a title that is still being typed is stored when another tool opens, and so is a name when one goes back', async () => {
  const page = await visit('/editor/projects');
  await signUp(page);
  page.on('dialog', (question) => question.accept());
  await page.goto('/studio/mail');
  await page.getByRole('link', { name: '편집기' }).click();
  const editor = page.frameLocator('iframe:visible').frameLocator('iframe:visible');
  await editor.getByRole('button', { name: '새 프로젝트' }).first().click();
  await editor.getByRole('button', { name: '텍스트', exact: true }).first().click();
  await editor.getByRole('button', { name: '기본 텍스트 타임라인에 추가' }).click();
  await editor.getByRole('textbox', { name: '내용' }).fill('새 제목');
  await editor.locator('body').evaluate(occupyStorage);
  // A real press would end the typing first; a step back, or another tool's request, doesn't.
  await page.getByRole('link', { name: '메시지' }).dispatchEvent('click');
  await page.waitForURL('**/studio/mail');
  await expect.poll(() => page.evaluate(storedProjects)).toContain('새 제목');
  await page.reload();
  await page.getByRole('link', { name: '편집기' }).click();
  await editor.locator('main a').first().click();
  await editor.getByRole('region', { name: 'Timeline' }).getByText('새 제목').waitFor();

  await editor.getByRole('textbox', { name: '프로젝트 이름' }).click();
  await editor.getByRole('textbox', { name: '프로젝트 이름' }).fill('제주');
  await editor.locator('body').evaluate(occupyStorage);
  // Past the editor's own pages.
  await page.evaluate(() => history.go(-2));
  await page.waitForURL('**/studio/mail');
  await expect.poll(() => page.evaluate(storedProjects)).toContain('제주');
  await page.reload();
  await page.getByRole('link', { name: '편집기' }).click();
  await editor.getByRole('link', { name: /제주/ }).waitFor();
});

test('whichever way a user comes back, a page has its words and the keys again, and no other page has them', async () => {
  const { page, frame } = await newUser();
  const prompt = frame.getByRole('textbox', { name: '프롬프트' });
  const isTyped = async (key: string, words: string) => {
    await expect.poll(() => prompt.inputValue()).toBe(words.slice(0, -1));
    await page.keyboard.type(key);
    expect(await prompt.inputValue()).toBe(words);
  };
  await page.goto('/studio/mail');
  await page.getByRole('link', { name: '편집기' }).click();
  await frame.frameLocator('iframe').getByRole('button', { name: '새 프로젝트' }).first().click();
  await page.getByRole('link', { name: '채팅' }).click();
  await prompt.fill('바다');
  await press(page, '＋ 새로 만들기');
  await expect.poll(() => prompt.inputValue()).toBe('');
  await prompt.fill('산');
  await page.goBack();
  await isTyped('1', '바다1');
  await page.goForward();
  await isTyped('2', '산2');
  await page.getByRole('link', { name: '메시지' }).click();
  await page.getByRole('link', { name: '채팅' }).click();
  await isTyped('3', '산23');

  await page.evaluate(() => history.go(-4));
  await page.waitForURL('**/edit');
  await page.evaluate(() => history.go(-2)); // past the editor's own pages
  await page.waitForURL('**/mail');
  await page.waitForTimeout(300);
  const focused = () => page.evaluate(() => (document.activeElement as HTMLIFrameElement).title);
  await expect.poll(focused).toBe('메시지');
});

test("a node's window shows what the Canvas has made since it was left", async () => {
  const { frame, open, card, button, run, prompt, sees } = await canvasUser();
  await open({ id: 'n1', type: 'image', prompt: '산' });
  await card('n1').dblclick();
  await button('▷').click();
  await frame.getByAltText('산').first().waitFor();
  await button('🧩 Canvas').click();
  await card('n1').getByRole('button').first().click();
  await prompt.fill('강');
  await run('n1');
  await card('n1').dblclick();
  await sees('n1 노드');
  await frame.getByAltText('강').first().waitFor();
});

test('the bar leads back to the library once a result is made anew there', async () => {
  const { page, frame, open, run, prompt } = await canvasUser();
  await open({ id: 'n1', type: 'image', prompt: '산' });
  await run('n1');
  const library = page.getByRole('link', { name: '라이브러리' });
  await library.click();
  await frame.getByRole('article').click({ button: 'right' });
  await frame.getByRole('menuitem', { name: '↻ 이 결과만 다시 생성' }).click();
  await prompt.fill('강');
  await library.click();
  await frame.getByRole('article', { name: '산' }).waitFor();
  await page.goBack();
  await expect.poll(() => prompt.inputValue()).toBe('강');
});

test('what is deleted in the library is gone from the pages that were left, and from other windows', async () => {
  const { page, frame, jobs, otherWindow } = await canvasUser();
  const prompt = frame.getByRole('textbox', { name: '프롬프트' });
  await page.goto('/studio/text');
  await prompt.fill('비밀');
  await page.keyboard.press('Enter');
  await frame.getByText('질문: 1개').waitFor();
  await prompt.fill('바다');
  const other = await otherWindow();
  await other.page.goto(page.url());
  await other.frame.getByText('질문: 1개').waitFor();
  await page.getByRole('link', { name: '라이브러리' }).click();
  await frame.getByRole('article').click({ button: 'right' });
  await frame.getByRole('menuitem', { name: /삭제/ }).click();
  await press(frame, '확인');
  await other.frame.getByText('질문: 1개').waitFor({ state: 'detached' });
  await page.getByRole('link', { name: '채팅' }).click();
  await expect.poll(() => prompt.inputValue()).toBe('바다');
  await page.keyboard.press('Enter');
  await frame.getByText('질문: 1개').waitFor();
  expect(jobs.map(({ params }) => String(params.prompt).includes('비밀'))).toEqual([true, false]);
});

test('what is handed to another tool arrives there each time', async () => {
  const { page, frame } = await newUser();
  const prompt = frame.getByRole('textbox', { name: '프롬프트' });
  await page.goto('/studio/text');
  await prompt.fill('고래');
  await page.keyboard.press('Enter');
  for (let times = 0; times < 2; times++) {
    await press(frame, /이미지로/);
    await expect.poll(() => prompt.inputValue()).toContain('고래');
    await prompt.fill('');
    await page.getByRole('link', { name: '채팅' }).click();
  }
});

test('a project behind another tool can be renamed and opened in a second window, and opens here again once it is closed there', async () => {
  const { page, frame } = await newUser();
  const editor = frame.frameLocator('iframe');
  const nameIn = (place: Page | typeof editor) => place.getByRole('textbox', { name: '프로젝트 이름' });
  const rename = async (place: Page | typeof editor, name: string) => {
    await nameIn(place).click();
    await nameIn(place).fill(name);
  };
  await page.goto('/studio/edit');
  await editor.getByRole('button', { name: '새 프로젝트' }).first().click();
  await rename(editor, '제주');
  await page.getByRole('link', { name: '메시지' }).click();
  const other = await page.context().newPage();
  await other.goto('/editor/projects');
  await other.getByRole('link', { name: /제주/ }).click({ button: 'right' });
  await other.getByRole('menuitem', { name: 'Rename' }).click();
  await other.getByRole('dialog').getByRole('textbox').fill('부산');
  await other.keyboard.press('Enter');
  await page.getByRole('link', { name: '편집기' }).click();
  await expect.poll(() => nameIn(editor).inputValue()).toBe('부산');
  await page.getByRole('link', { name: '메시지' }).click();
  await other.getByRole('link', { name: /부산/ }).click();
  await rename(other, '서울');
  await page.getByRole('link', { name: '편집기' }).click();
  await editor.getByText('다른 창에 열려 있는 프로젝트예요.').waitFor();
  await other.close({ runBeforeUnload: true });
  await expect.poll(() => nameIn(editor).inputValue()).toBe('서울');
});

test("an older application's editor, which knows nothing of being put out of sight, is told to pause", async () => {
  const { page, frame } = await newUser();
  const body = `<script>onmessage = ({ data }) => document.querySelector('p').append(data.name)</script><p>`;
  await page.route('**/editor', (route) => route.fulfill({ contentType: 'text/html', body }));
  await page.goto('/studio/edit');
  const told = frame.frameLocator('iframe').locator('p');
  await told.waitFor({ state: 'attached' });
  await page.getByRole('link', { name: '메시지' }).click();
  await page.getByRole('link', { name: '편집기' }).click();
  await expect.poll(() => told.textContent()).toBe('pause');
});

test('an export goes on while other tools are shown, and even a second editor', async () => {
  const page = await visit('/editor/projects');
  await signUp(page);
  await page.goto('/studio/mail');
  await page.getByRole('link', { name: '편집기' }).click();
  await page.waitForURL('**/studio/edit');
  const first = await page.locator('iframe:visible').elementHandle();
  const isThere = () => first?.evaluate((frame) => frame.isConnected);
  await page.evaluate(() => {
    const end = new Promise((resolve) => addEventListener('exported', resolve));
    void navigator.locks.request('tavo-unfinished', () => end);
  });
  await page.evaluate(() => history.back());
  await page.waitForURL('**/studio/mail');
  const editAnew = async (prompt: string) => {
    const opener = await (await page.locator('iframe:visible').elementHandle())?.contentFrame();
    await opener?.evaluate(
      (words) => parent.postMessage({ type: 'qd:open', app: 'edit', prompt: words }),
      prompt,
    );
    await page.waitForURL('**/studio/edit');
  };
  await editAnew('하나');
  await page.waitForTimeout(1000);
  expect(await isThere()).toBe(true);
  await page.evaluate(() => dispatchEvent(new Event('exported')));
  await page.getByRole('link', { name: '메시지' }).click();
  await expect.poll(isThere).toBe(false);
});

test('a medium that the address brings to the editor is imported once, however often the page is loaded', async () => {
  const page = await visit('/editor/projects');
  await signUp(page);
  const query = new URLSearchParams({ src: `${inject('origin')}/tavo-logo.png`, prompt: '우리 로고' });
  await page.goto(`/studio/edit/?${query}`);
  const editor = page.frameLocator('iframe:visible').frameLocator('iframe:visible');
  await editor.getByRole('button', { name: /tavo-logo.* 타임라인에 추가/ }).waitFor();
  await page.waitForURL('**/studio/edit');

  await page.reload();
  await editor.getByText('우리 로고').waitFor();
  expect(await editor.locator('main a').count()).toBe(1);
  await page.getByRole('link', { name: '메시지' }).click();
  await page.frameLocator('iframe:visible').getByRole('button', { name: '새 채팅' }).waitFor();
});

test('a name that is still being typed is kept when the window closes, once the user agrees', async () => {
  const page = await visit('/editor/projects');
  const next = await page.context().newPage();
  await page.getByRole('button', { name: '새 프로젝트' }).first().click();
  await page.getByRole('textbox', { name: '프로젝트 이름' }).click();
  await page.getByRole('textbox', { name: '프로젝트 이름' }).fill('제주');
  const closed = page.waitForEvent('close');
  page.on('dialog', (question) => question.accept());
  await page.close({ runBeforeUnload: true });
  await closed;
  await next.goto('/editor/projects');
  await next.getByRole('link', { name: /제주/ }).waitFor();
});

test('a press on the ruler gives the editor the keys, wherever they were', async () => {
  const page = await visit('/editor/projects');
  await signUp(page);
  await page.goto('/studio/edit');
  const editor = page.frameLocator('iframe:visible').frameLocator('iframe:visible');
  await editor.getByRole('button', { name: '새 프로젝트' }).first().click();
  await editor.getByRole('button', { name: '텍스트', exact: true }).first().click();
  await editor.getByRole('button', { name: '기본 텍스트 타임라인에 추가' }).click();
  await page.getByRole('link', { name: '메시지' }).focus();
  await editor.getByRole('slider', { name: 'Timeline ruler' }).click({ position: { x: 60, y: 8 } });
  await page.keyboard.press('s');
  const clips = editor.getByRole('region', { name: 'Timeline' }).getByText('기본 텍스트');
  await expect.poll(() => clips.count()).toBe(2);
});

test('an address reaches its tool as it was written', async () => {
  const page = await visit('/editor/projects');
  await signUp(page);
  const prompt = encodeURIComponent('1+1 %2B 100%');
  await page.goto(`/studio/image?prompt=${prompt}`);
  expect(await page.locator('iframe').getAttribute('src')).toContain(`prompt=${prompt}`);
});
