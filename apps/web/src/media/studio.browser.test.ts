/*
 * Follows media on its way into the editor and out to the library: which addresses may be fetched,
 * what an import reports, and how a film is posted. The mocks of `fetch` share one rule: a call
 * with an init is the upload, one without is the lookup of items by name. The bridge module keeps
 * state between calls, keyed by the Blob itself, so a test that sends the same film object twice
 * is testing a retry, and a new Blob starts afresh.
 */
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';
import { editorWith } from '../../testing/editor.ts';
import { importFromUrl, resolveImportUrl } from './import-from-url.ts';
import { saveToTavoLibrary } from './tavo-bridge.ts';

const PICTURE = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='4' height='4'/>";

// Spies are put back before a test, so that the call counts below begin at zero.
beforeEach(() => {
  vi.restoreAllMocks();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

test.for([
  ['/files/a.mp4', true],
  ['https://media.example/a.mp4', true],
  ['http://media.example/a.mp4', false],
  ['https://192.168.0.10/a.mp4', false],
  ['https://172.20.0.1/a.mp4', false],
  ['https://172.32.0.1/a.mp4', true],
  ['https://2130706433/a.mp4', false],
  ['https://[::1]/a.mp4', false],
  ['https://localhost/a.mp4', false],
  [`/files/${'a'.repeat(2000)}`, false],
  [PICTURE, true],
  [`data:,${'a'.repeat(40_000_000)}`, false],
  ['', false],
] as const)('an address like %.40s may be fetched: %s', ([address, isAllowed]) => {
  expect(resolveImportUrl(address) !== null).toBe(isAllowed);
});

test('an import succeeds only when something was stored', async () => {
  const { editor, stored } = await editorWith();
  const success = vi.spyOn(toast, 'success');
  const failure = vi.spyOn(toast, 'error');
  await importFromUrl({ editor, url: PICTURE, name: '고양이' });
  expect(editor.media.getAssets()).toMatchObject([{ name: '고양이', type: 'image' }]);
  expect(success).toHaveBeenCalledOnce();
  // From here the success count has to stay at one: neither the picture that finds the storage
  // full nor the text may report success. The last check sees only the message of the text.
  stored.isFull = true;
  await importFromUrl({ editor, url: PICTURE });
  await importFromUrl({ editor, url: 'data:text/plain,hello' });
  expect(success).toHaveBeenCalledOnce();
  expect(failure.mock.lastCall?.[0]).toBe('미디어를 가져오지 못했어요.');
});

test('a film reaches the library whole, and a refusal keeps its reason', async () => {
  // Just over one slice of 12,582,912 bytes, so the film is encoded in two parts that must join.
  // The length is no multiple of three either, so the text ends in padding.
  const bytes = new Uint8Array(13_000_001).map((_, index) => index * 7);
  const sent: { data_url: string; name: string }[] = [];
  vi.spyOn(window, 'fetch').mockImplementation(async (_address, init) => {
    if (init) sent.push(await new Response(init?.body).json());
    return Response.json({ id: 1 });
  });
  const film = { file: new File([bytes], 'film.mp4', { type: 'video/mp4' }), name: '"여행"' };
  await saveToTavoLibrary(film);
  // The real `fetch` is needed again, because it decodes the data URL below.
  vi.mocked(window.fetch).mockRestore();
  const { name, data_url = '' } = sent[0] ?? {};
  expect([name, data_url.slice(0, 22)]).toEqual(['"여행"', 'data:video/mp4;base64,']);
  const received = new Uint8Array(await (await fetch(data_url)).arrayBuffer());
  // Gives false at the first wrong byte and otherwise the length, so one check covers both content
  // and size.
  expect(received.every((byte, index) => byte === bytes[index]) && received.length).toBe(bytes.length);

  // The first answer carries a reason, which becomes the error. The second has no JSON to read, so
  // the status takes its place.
  const answers = [
    Response.json({ detail: '파일이 너무 커요' }, { status: 413 }),
    new Response('', { status: 502 }),
  ];
  vi.spyOn(window, 'fetch').mockImplementation(async (_address, init) =>
    init ? (answers.shift() as Response) : Response.json([]),
  );
  await expect(saveToTavoLibrary(film)).rejects.toThrow('파일이 너무 커요');
  await expect(saveToTavoLibrary(film)).rejects.toThrow('HTTP 502');
});

test.for(['another film has arrived', 'the newest one was removed'])(
  'a film is sent again, though of those with its name %s since its first try',
  async (since) => {
    // Newest first, as the lookup takes the first match: id 5 is remembered at the first try.
    const library = [5, 4].map((id) => ({ id, prompt: '여행' }));
    let sent = 0;
    vi.spyOn(window, 'fetch').mockImplementation(async (_address, init) => {
      if (!init) return Response.json(library);
      if (sent++ === 0) return new Response('', { status: 502 });
      library.unshift({ id: 5 + sent, prompt: '여행' });
      return Response.json({});
    });
    const film = { file: new Blob(['a']), name: '여행' };
    await expect(saveToTavoLibrary(film)).rejects.toThrow('HTTP 502');
    // Removal leaves 4 as the newest, which is not above 5. The other film gets id 7, which is
    // above 5 but known as the page's own. Neither may pass for the lost upload.
    if (since === 'the newest one was removed') library.shift();
    else await saveToTavoLibrary({ ...film, file: new Blob(['b']) });
    const before = sent;
    await saveToTavoLibrary(film);
    expect(sent).toBe(before + 1);
  },
);

test('a film never goes to the library of whoever has signed in since', async () => {
  localStorage.setItem('qd_run_owner', 'kim');
  // The query makes the browser load a second instance of the module. It reads its owner while
  // loading, so the owner has to be stored before this import.
  const anew = './tavo-bridge.ts?opened=anew';
  const opened: { saveToTavoLibrary: typeof saveToTavoLibrary } = await import(/* @vite-ignore */ anew);
  const sending = vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json([]));
  const film = { file: new Blob(['a']), name: '여행' };
  await opened.saveToTavoLibrary(film);
  // Forgets the calls of the first save, which did upload. The owner then changes during the
  // lookup, after the save has begun but before its check of the account.
  sending.mockClear().mockImplementation(async () => {
    localStorage.setItem('qd_run_owner', 'lee'); // while the film is made ready
    return Response.json([]);
  });
  await expect(opened.saveToTavoLibrary(film)).rejects.toThrow('계정이 바뀌었어요');
  // The lookup may still have gone out; only calls with an init are uploads.
  expect(sending.mock.calls.filter(([, init]) => init)).toEqual([]);
  localStorage.removeItem('qd_run_owner');
});
