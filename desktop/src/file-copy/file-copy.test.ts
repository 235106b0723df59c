import { readdirSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { basename } from 'node:path';
import { PassThrough, Readable } from 'node:stream';
import { expect, test, vi } from 'vitest';
import type { FetchAnswer } from '../runtime/types.ts';
import { LOCAL_HOST } from '../settings.ts';
import type { Run } from '../system/programs.ts';
import { listen, newFolder } from '../testing.ts';

vi.mock('node:dns/promises', () => ({
  lookup: async (host: string) =>
    host === 'inside.test'
      ? [{ address: '203.0.113.7' }, { address: '10.0.0.5' }]
      : Promise.reject(new Error()),
}));
const temporary = newFolder();
for (const name of ['TMPDIR', 'TEMP']) vi.stubEnv(name, temporary);
const { copyDeniedReason } = await import('./addresses.ts');
const { copyFileToClipboard, safeFileName } = await import('./file-copy.ts');

const INTERNAL = '내부 주소의 파일은 복사할 수 없습니다.';
const file = (headers = {}): FetchAnswer => ({
  status: 200,
  headers,
  body: Readable.from([Buffer.from('film')]),
});
const redirect = (location?: string): FetchAnswer => ({ ...file({ location }), status: 302 });
const copies = () =>
  readdirSync(temporary, { recursive: true }).filter((path) => String(path).endsWith('.mp4'));

/** A desktop whose downloads get these answers, one after the other. */
async function desktop(platform: NodeJS.Platform, ...answers: FetchAnswer[]) {
  const fetch = vi.fn(
    async (_url: string): Promise<FetchAnswer> => answers[fetch.mock.calls.length - 1] ?? file(),
  );
  const run = vi.fn<Run>(async () => '');
  const writeBuffer = vi.fn(async (_format: string, _data: Buffer) => {});
  const parts = { platform, fetch, run, clipboard: { writeBuffer } };
  const port = await listen(
    createServer((req, res) => copyFileToClipboard(parts, new URL(req.url ?? '', 'http://x'), res)).unref(),
  );
  async function copy(query: Record<string, string>, signal?: AbortSignal) {
    const answer = await globalThis.fetch(`http://127.0.0.1:${port}/?${new URLSearchParams(query)}`, {
      signal,
    });
    return { status: answer.status, ...(await answer.json()) };
  }
  return { copy, fetch, run, writeBuffer };
}

test.each([
  ...[
    'localhost:81',
    'sub.localhost',
    '127.0.0.1:9',
    '10.0.0.5',
    '192.168.0.1',
    '172.31.0.1',
    '169.254.169.254',
  ],
  ...['100.64.0.1', '224.0.0.1', '2130706433', '0x7f000001', '127.1', '0', '[::1]', '[::]', '[fc00::1]'],
  ...['[fe80::1]', '[::ffff:127.0.0.1]', '[::ffff:0:7f00:1]'],
])('%s is inside', (host) => expect(copyDeniedReason(new URL(`http://${host}/`))).toBe(INTERNAL));

test.each(['fdroid.test', '172.32.0.1', '100.128.0.1', '[2001:db8::1]', '[::ffff:8.8.8.8]', LOCAL_HOST])(
  '%s is allowed',
  (host) => expect(copyDeniedReason(new URL(`http://${host}/`))).toBe(''),
);

test.each([
  [' ..', 'tavo-file'],
  ['../../x.mp4', 'x.mp4'],
  ['a:b?.mp4', 'ab.mp4'],
  ['con.mp4', '_con.mp4'],
  ['CONSOLE.mp4', 'CONSOLE.mp4'],
  ['a'.repeat(200), 'a'.repeat(120)],
])('the name "%s" becomes %s', (name, safe) => expect(safeFileName(name, 'tavo-file')).toBe(safe));

test('Windows gets the path through PowerShell, and the plain format only when that fails', async () => {
  const { copy, run, writeBuffer } = await desktop(
    'win32',
    ...Array.from({ length: 4 }, () => redirect('/next')),
  );
  const query = { url: 'https://files.test/a.mp4', name: '../한 & 글.mp4' };
  expect(await copy(query)).toEqual({ status: 200, ok: true, name: '한 & 글.mp4' });
  const first = Buffer.from(run.mock.lastCall?.[3] ?? '', 'base64').toString();
  expect([basename(first), readFileSync(first, 'utf8')]).toEqual(['한 & 글.mp4', 'film']);
  expect(writeBuffer).not.toHaveBeenCalled();

  run.mockRejectedValue(new Error('blocked'));
  await copy(query);
  const [format, data] = writeBuffer.mock.lastCall ?? [];
  expect([format, data?.toString('utf16le')]).toEqual([
    'FileNameW',
    expect.stringMatching(/한 & 글\.mp4\0$/),
  ]);
  expect(data?.toString('utf16le')).not.toContain(first);
});

test('macOS gets a property list, with the name that the address has', async () => {
  const { copy, writeBuffer } = await desktop('darwin');
  await copy({ url: '/files/a&b.png' });
  expect(writeBuffer.mock.lastCall?.map(String)).toEqual([
    'NSFilenamesPboardType',
    expect.stringMatching(/^<\?xml .*<array><string>.*a&amp;b\.png<\/string><\/array><\/plist>$/),
  ]);
});

const cut = () =>
  Readable.from(
    (async function* () {
      yield Buffer.from('half');
      throw new Error('aborted');
    })(),
  );

test.each<[string, FetchAnswer[], number, string]>([
  ['http://[', [], 400, '주소가 올바르지 않습니다.'],
  ['file:///a.mp4', [], 400, '지원하지 않는 주소입니다.'],
  ['https://inside.test/a.mp4', [], 400, INTERNAL],
  ['/a.mp4', [redirect('http://169.254.169.254/')], 400, INTERNAL],
  ['/a.mp4', Array.from({ length: 5 }, () => redirect('/next')), 502, '주소가 너무 여러 번 돌아갑니다.'],
  ['/a.mp4', [redirect()], 502, '파일을 받지 못했습니다 (302)'],
  ['/a.mp4', [file({ 'content-length': '536870913' })], 413, '파일이 너무 큽니다.'],
  [
    '/a.mp4',
    [{ ...file(), body: Readable.from([Buffer.allocUnsafe(536_870_913)]) }],
    413,
    '파일이 너무 큽니다.',
  ],
  ['/a.mp4', [{ ...file(), body: cut() }], 500, 'aborted'],
])(
  '%s (%#) asks no more than it must, and leaves no file and no open download',
  async (url, answers, status, detail) => {
    const before = copies();
    const { copy, fetch, run } = await desktop('win32', ...answers);
    expect(await copy({ url })).toEqual({ status, detail });
    expect(fetch).toHaveBeenCalledTimes(answers.length);
    expect(answers.every(({ body }) => body.destroyed)).toBe(true);
    expect([copies(), run.mock.calls]).toEqual([before, []]);
  },
);

test('other systems say so before any download', async () => {
  const { copy, fetch } = await desktop('linux');
  expect([(await copy({ url: '/a.mp4' })).status, (await copy({ url: 'data:,' })).status]).toEqual([
    501, 400,
  ]);
  expect(fetch).not.toHaveBeenCalled();
});

test('the download ends when the page gives up', async () => {
  const body = new PassThrough();
  const { copy } = await desktop('win32', { ...file(), body });
  const page = new AbortController();
  copy({ url: '/endless.mp4' }, page.signal).catch(() => {});
  const isThere = () => copies().some((path) => basename(String(path)) === 'endless.mp4');
  await expect.poll(isThere).toBe(true);
  page.abort();
  await expect.poll(() => [body.destroyed, isThere()]).toEqual([true, false]);
});
