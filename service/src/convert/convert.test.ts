/*
 * Drives the conversion tools over HTTP as signed-in users and judges them by the bytes that come
 * back, decoded with sharp, probe or unzipSync. Most cases go through convert, which posts the
 * files and then fetches the result; refusals are read from the bare status or body instead. Each
 * test opens its own school, so accounts, library and disk start afresh. Some tests replace timers
 * or PATH for the whole process, which the hook after each test undoes.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import sharp from 'sharp';
import { afterEach, expect, test, vi } from 'vitest';
import { film, formOf, HEIC, madeBy, pdf, picture, probe, withPrograms } from '../../testing/media.ts';
import { PASSWORD, school, scratchFolder, type Visitor } from '../../testing/service.ts';

// Without this the faked timers and the changed PATH would carry over into the tests that follow.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

/**
 * The reply's download_url starts below /api, so the prefix is added before fetching. The fields
 * of the reply and the fetched bytes come back as one object.
 */
async function convert(who: Visitor, tool: string, files: Record<string, Uint8Array>, format?: string) {
  const reply = await who.does(`POST /tools/${tool}`, formOf(files, format));
  return { ...reply, bytes: await who.bytes(`/api${reply.download_url}`) };
}

/**
 * Reads the stored width and height; sharp's metadata does not apply an orientation tag, so a
 * picture that still relies on one shows its unturned size.
 */
const sizeOf = async (picture: Buffer) => {
  const { width, height } = await sharp(picture).metadata();
  return [width, height];
};

test('transparency turns white only in JPG, and a photo stays upright', async () => {
  const { kim, boss } = await school();
  // Black with alpha 0: merely dropping the alpha would give 0, 0, 0, so white proves that the
  // picture was laid on a white ground.
  const clear = await picture(8, 8, '#0000').png().toBuffer();
  // Takes the first four raw values. PNG and WebP have four channels, so index 3 is the first
  // pixel's alpha; a JPG has three, so the fourth value is already the second pixel's red.
  const firstPixel = async (format: string) =>
    [
      ...(await sharp((await convert(kim, 'image/convert', { 'a.png': clear }, format)).bytes)
        .raw()
        .toBuffer()),
    ].slice(0, 4);
  expect([await firstPixel('jpg'), (await firstPixel('png'))[3], (await firstPixel('webp'))[3]]).toEqual([
    [255, 255, 255, 255],
    0,
    0,
  ]);

  // Orientation 6 asks for a quarter turn: stored as 40 by 20, the photo must come out as 20 by
  // 40.
  const photo = await picture(40, 20).withMetadata({ orientation: 6 }).jpeg().toBuffer();
  // The name carries a folder, shell characters, Hangul and an extension that does not fit the
  // JPEG inside. The folder and the last extension go, while the dot in 1.2 stays.
  const result = await convert(kim, 'image/convert', { '../$(소풍) 1.2.gif': photo }, 'png');
  expect(await sharp(result.bytes).metadata()).toMatchObject({ format: 'png', width: 20, height: 40 });
  expect((await kim.items())[0]).toMatchObject({
    modality: 'image',
    prompt: '$(소풍) 1.2.png',
    session_id: expect.stringMatching(/^s_tool_/),
  });
  // Even an admin gets 404 for a result that belongs to another account.
  expect(await boss.status(`GET ${result.download_url}`)).toBe(404);
});

withPrograms('a BMP and a telephone’s HEIC are pictures, for the tools and for the models', async () => {
  const { kim } = await school();
  const bmp = madeBy('ffmpeg -f lavfi -i color=red:64x32 -frames:v 1', 'a.bmp');
  // Both pictures are 64 by 32 and red, and are sent under a name without an extension, so their
  // content alone tells the format.
  for (const photo of [bmp, HEIC]) {
    const { bytes } = await convert(kim, 'image/convert', { photo }, 'jpg');
    const { data, info } = await sharp(bytes).raw().toBuffer({ resolveWithObject: true });
    // Lossy coding shifts colours a little, so each channel is only asked to lie above or below
    // 128.
    expect([info.width, info.height, ...[...data.subarray(0, 3)].map((value) => value > 128)]).toEqual([
      64,
      32,
      true,
      false,
      false,
    ]);
    // The data URL says PNG for both a BMP and a HEIC, so the job must go by the bytes and not by
    // the declared type.
    const init_image = `data:image/png;base64,${photo.toString('base64')}`;
    expect((await kim.generate('upscale', { init_image })).state).toBe('done');
  }
});

test('pictures that take for ever keep nobody waiting, and are ended', async () => {
  const { kim, stranger } = await school();
  // Three hundred noise filters of nine octaves over 4000 by 4000 pixels keep the renderer busy
  // far longer than a test may last.
  const noise = '<feTurbulence numOctaves="9" baseFrequency="0.1"/>'.repeat(300);
  const endless = `<svg xmlns="http://www.w3.org/2000/svg" width="4000" height="4000">
    <filter id="f">${noise}</filter><rect width="100%" height="100%" filter="url(#f)"/></svg>`;
  // Just these two are faked: the test can then bring on a timeout at will, while Date and input
  // and output run as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Four is the number of conversions that convertRoutes lets work at once, so these take every
  // turn.
  const answers = Array.from({ length: 4 }, () =>
    kim.status('POST /tools/image/convert', formOf({ 'a.svg': Buffer.from(endless) }, 'png')),
  );
  // Four pending timers are the sign that all four requests are under way; firing timers sooner
  // could miss some of them.
  await expect.poll(() => vi.getTimerCount()).toBe(4);
  // The login must be answered while the four pictures are still being worked on.
  await stranger().does('POST /auth/login', { user_id: 'kim', password: PASSWORD });

  let ended = false;
  const statuses = Promise.all(answers).finally(() => {
    ended = true;
  });
  // runOnlyPendingTimers returns vi, which is truthy, so the polled value is that of ended.
  // Repeating it also fires timers that were set after an earlier round.
  await expect.poll(() => vi.runOnlyPendingTimers() && ended).toBe(true);
  expect(await statuses).toEqual([503, 503, 503, 503]);
});

withPrograms('films and sounds come in the format asked for', async () => {
  const { kim } = await school();
  // Both sides are odd. The MP4 comes out as 66 by 50, since H.264 in its usual 4:2:0 form needs
  // even sides, while the GIF keeps 65 by 49.
  const odd = film('a.webm', { size: '65x49' });
  // The film is sent as a.txt, so the name is no help, and the audio rows draw the sound out of
  // the same film. toMatchObject compares just the fields that a row gives.
  for (const [tool, format, expected] of [
    ['video', 'mp4', { codecs: ['h264', 'aac'], size: [66, 50], seconds: 1 }],
    ['video', 'webm', { codecs: ['vp9', 'opus'] }],
    ['video', 'gif', { codecs: ['gif'], size: [65, 49] }],
    ['audio', 'mp3', { codecs: ['mp3'], seconds: 1 }],
    ['audio', 'wav', { codecs: ['pcm_s16le'] }],
    ['audio', 'm4a', { codecs: ['aac'] }],
  ] as const)
    expect(probe((await convert(kim, `${tool}/convert`, { 'a.txt': odd }, format)).bytes)).toMatchObject(
      expected,
    );
});

/** As a telephone held upright stores it: lying down, with the word to turn it. */
function turned(mp4: Buffer): Buffer {
  // In a version 0 tkhd box the matrix starts 44 bytes after the box's type: 4 for the type and 40
  // for the fields between. indexOf finds the first track's box.
  const matrix = mp4.indexOf('tkhd') + 44;
  // The values are 16.16 fixed point, so 1 is written as 0x10000. With 0, 1 and -1, 0 as its
  // turning part the matrix means a quarter turn; the other four values stay as they were.
  for (const [index, value] of [0, 1, 0, -1, 0].entries())
    mp4.writeInt32BE(value * 0x10000, matrix + 4 * index);
  // The buffer was changed in place, so the caller's film is the turned one too.
  return mp4;
}

withPrograms('a film keeps its shape, its side and its transparency', async () => {
  const { kim } = await school();
  const made = async (bytes: Buffer, format: string) =>
    (await convert(kim, 'video/convert', { a: bytes }, format)).bytes;
  const upright = turned(film('a.mp4'));
  // Pixels twice as wide as they are high: 64 by 48 is meant to be seen as 128 by 48, and the GIF
  // must have that width in real pixels.
  const wide = madeBy('ffmpeg -f lavfi -i testsrc=s=64x48,setsar=2 -t 1', 'a.mp4');
  for (const format of ['mp4', 'webm', 'gif'])
    expect(probe(await made(upright, format)).size).toEqual([48, 64]);
  expect(probe(await made(wide, 'gif')).size).toEqual([128, 48]);

  const clear = madeBy(
    'ffmpeg -f lavfi -i color=red@0:s=64x48,format=yuva420p -t 1 -c:v libvpx-vp9',
    'a.webm',
  );
  const files = { 'in.webm': await made(clear, 'webm') };
  // The decoder is named before the input because ffmpeg's own VP9 decoder drops the alpha
  // channel, which would make a good result look opaque.
  const frame = madeBy('ffmpeg -c:v libvpx-vp9 -i in.webm -frames:v 1', 'a.png', files);
  // Index 3 is the first pixel's alpha. Anything below 16 passes, as lossy coding may not give
  // exactly 0.
  for (const picture of [frame, await made(clear, 'gif')])
    expect((await sharp(picture).raw().toBuffer())[3]).toBeLessThan(16);
});

withPrograms('a scan comes with all its pages, and a word says what else is missing', async () => {
  const { kim } = await school();
  const noteOf = async (tool: string, bytes: Buffer, format: string) =>
    (await convert(kim, `${tool}/convert`, { a: bytes }, format)).note;
  const pages = await Promise.all([picture(8, 8).png().toBuffer(), picture(8, 8, '#00f').png().toBuffer()]);
  // Joins the two pictures as pages of one TIFF. The second is blue, so 0, 0, 255 in a-2.png shows
  // that it was not the first page repeated.
  const scan = await sharp(pages, { join: { animated: true } })
    .tiff({ compression: 'lzw' })
    .toBuffer();
  const { bytes, download_name } = await convert(kim, 'image/convert', { 'a.tif': scan }, 'png');
  const second = unzipSync(bytes)['a-2.png'];
  expect([download_name, ...(await sharp(second).raw().toBuffer()).subarray(0, 3)]).toEqual([
    'a.zip',
    0,
    0,
    255,
  ]);

  const whole = film('a.webm', { seconds: 3 });
  // The first third of the bytes still opens as a film, so the conversion succeeds and the note
  // has to say that the end is lacking.
  const cutOff = whole.subarray(0, whole.length / 3);
  const moving = madeBy('ffmpeg -f lavfi -i testsrc=s=64x48:r=5 -t 1', 'a.gif');
  const movingPng = madeBy('ffmpeg -f lavfi -i testsrc=s=64x48:r=5 -t 1 -f apng', 'a.png');
  // An empty note means that nothing was lost. A moving GIF stays whole as WebP but keeps one
  // frame as JPG; a moving PNG keeps one even as WebP; a still GIF has nothing to lose.
  for (const [tool, sent, format, said] of [
    ['video', whole, 'mp4', /^$/],
    ['video', cutOff, 'mp4', /끊겨서/],
    ['audio', cutOff, 'mp3', /끊겨서/],
    ['image', moving, 'webp', /^$/],
    ['image', moving, 'jpg', /첫 장면/],
    ['image', movingPng, 'webp', /첫 장면/],
    ['image', await picture(8, 8).png().toBuffer(), 'webp', /^$/],
    ['image', await picture(8, 8).gif().toBuffer(), 'jpg', /^$/],
  ] as const)
    expect([tool, format, await noteOf(tool, sent, format)]).toEqual([
      tool,
      format,
      expect.stringMatching(said),
    ]);
});

withPrograms('a gap in the sound keeps its length', async () => {
  const { kim } = await school();
  // Cuts seconds 1 to 3 out of four, and the timestamps keep the gap. A WAV has no timestamps, so
  // without silence put in it would last about 2 seconds.
  const gapped = madeBy("ffmpeg -f lavfi -i sine=d=4 -af aselect='not(between(t,1,3))'", 'a.mkv');
  expect(probe((await convert(kim, 'audio/convert', { 'a.mkv': gapped }, 'wav')).bytes).seconds).toBe(4);
});

withPrograms('PDFs are merged in order, split, read and never enlarged', async () => {
  const { kim } = await school();
  // The default covers a name that is not in the unzipped archive, where the lookup gives
  // undefined.
  const textOf = async (bytes = new Uint8Array()) =>
    String((await convert(kim, 'pdf/extract-text', { 'a.pdf': bytes })).bytes).match(/\w+/g);
  const numbers = Array.from({ length: 10 }, (_, page) => `p${page}`);
  // zebra is sent first though a.pdf sorts before 수업.pdf, so the order of sending must decide. The
  // result is named after the first file.
  const merged = await convert(kim, 'pdf/merge', { '수업.pdf': pdf('zebra'), 'a.pdf': pdf(...numbers) });
  expect([merged.download_name, await textOf(new Uint8Array(merged.bytes))]).toEqual([
    '수업.pdf',
    ['zebra', ...numbers],
  ]);

  // The merged file has 11 pages, so the names get two digits. Page 1 is zebra and page 2 is p0,
  // which makes page 10 p8.
  const split = await convert(kim, 'pdf/split', { '수업.pdf': merged.bytes });
  expect([split.download_name, await textOf(unzipSync(split.bytes)['수업-10.pdf'])]).toEqual([
    '수업.zip',
    ['p8'],
  ]);
  // A single page comes as a plain JPG without an archive, its long side drawn at 2000 pixels.
  const page = await convert(kim, 'pdf/to-jpg', { 'a.pdf': pdf('one') });
  expect([page.download_name, await sizeOf(page.bytes)]).toEqual(['a.jpg', [2000, 500]]);
  expect(
    Object.keys(unzipSync((await convert(kim, 'pdf/extract-images', { 'a.pdf': pdf('', '') })).bytes)),
  ).toEqual(['a-1.png', 'a-2.png']);

  const large = pdf('a'.repeat(20_000));
  expect((await convert(kim, 'pdf/compress', { 'a.pdf': large })).bytes.length).toBeLessThan(
    large.length / 4,
  );
  // Adds 1800 bytes behind the end of a small PDF. The file must still be taken, and the answer
  // may be no longer than what was sent.
  const small = Buffer.concat([pdf('a'), Buffer.from('<html>'.repeat(300))]);
  expect((await convert(kim, 'pdf/compress', { 'a.pdf': small })).bytes.length).toBeLessThanOrEqual(
    small.length,
  );
});

withPrograms('a scan gives its first four pages, and no item', async () => {
  const { kim } = await school();
  const { pages, total } = await kim.does(
    'POST /tools/pdf/to-pages',
    formOf({ 'a.pdf': pdf('', '', '', '', '', '') }),
  );
  // Six pages are counted but four are drawn, and the library stays empty, so the pages must be
  // reachable without an item.
  expect([pages.length, total, await kim.items()]).toEqual([4, 6, []]);
  const last = await kim.open(`/api${pages[3]}`);
  expect([last.headers.get('content-type'), await sizeOf(Buffer.from(await last.arrayBuffer()))]).toEqual([
    'image/jpeg',
    [1280, 320],
  ]);
});

withPrograms(
  'Korean that brings no font is read and drawn, or refused where its data are missing',
  async () => {
    const { kim } = await school();
    const drawn = async (text: string) => (await convert(kim, 'pdf/to-jpg', { 'a.pdf': pdf(text) })).bytes;
    expect(String((await convert(kim, 'pdf/extract-text', { 'a.pdf': pdf('한글') })).bytes).trim()).toBe(
      '한글',
    );
    // Boxes in place of the letters would look the same.
    expect((await drawn('가을')).equals(await drawn('여름'))).toBe(false);

    const bare = scratchFolder();
    // The script complains on stderr but ends with echo's status, 0, so the exit code alone would
    // pass for success.
    const complaint = `#!/bin/sh\necho "Syntax Error: Missing language pack for 'Adobe-Korea1' mapping" >&2\n`;
    for (const name of ['pdftotext', 'pdftoppm']) writeFileSync(join(bare, name), complaint, { mode: 0o755 });
    vi.stubEnv('PATH', `${bare}:${process.env.PATH}`);
    // The answer is 503 and not 400, because the file is in order and the service lacks the
    // language data.
    for (const tool of ['to-jpg', 'extract-text', 'to-pages'])
      expect([tool, await kim.status(`POST /tools/pdf/${tool}`, formOf({ 'a.pdf': pdf('가을') }))]).toEqual([
        tool,
        503,
      ]);
  },
);

withPrograms('unfit files are refused in one sentence, and leave nothing behind', async () => {
  const { kim, filesOnDisk } = await school();
  const secret = join(scratchFolder(), 'secret.ts');
  writeFileSync(secret, film('secret.ts'));
  // The playlist names a playable film in another folder. If ffmpeg followed it, the conversion
  // would succeed, so the refusal shows that it was not opened.
  const playlist = Buffer.from(`#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n${secret}\n#EXT-X-ENDLIST\n`);
  const locked = madeBy('qpdf --encrypt a b 256 -- in.pdf', 'out.pdf', { 'in.pdf': pdf('a') });
  const words = Buffer.from('just some words');
  const cutOff = (whole: Buffer) => whole.subarray(0, whole.length * 0.7);
  // Some rows nearly pass: BMW starts with the two letters that mark a BMP, and a linearized PDF
  // has an end marker near its start, so finding one there does not prove that the file is whole.
  for (const [tool, format, bytes, said] of [
    ['image/convert', 'png', words, '읽을 수 없어요'],
    ['image/convert', 'png', Buffer.from('BMW and more words'), '읽을 수 없어요'],
    ['image/convert', 'png', HEIC.subarray(0, 480), '읽을 수 없어요'],
    ['image/convert', 'png', Buffer.alloc(0), '빈 파일'],
    ['image/convert', '../x', words, '그 형식'],
    ['video/convert', 'mp4', playlist, '읽을 수 없어요'],
    ['video/convert', 'gif', madeBy('ffmpeg -f lavfi -i sine -t 1', 'a.m4a'), '영상이 없어요'],
    ['audio/convert', 'mp3', film('a.mp4', { sound: false }), '소리가 없어요'],
    ['pdf/split', '', locked, '암호'],
    ['pdf/to-jpg', '', locked, '암호'],
    ['pdf/compress', '', words, '읽을 수 없어요'],
    ['pdf/compress', '', cutOff(pdf('a', 'b', 'c')), '끊겨'],
    [
      'pdf/compress',
      '',
      cutOff(madeBy('qpdf --linearize in.pdf', 'out.pdf', { 'in.pdf': pdf('a', 'b') })),
      '끊겨',
    ],
    ['pdf/merge', '', pdf('a'), '2개 이상'],
    ['pdf/extract-text', '', pdf(''), '글자가 없어요'],
    ['pdf/extract-images', '', pdf('a'), '이미지가 없어요'],
  ] as const) {
    // Everything is sent as a.mp4, whatever it holds, so each refusal has to come from the
    // content.
    const response = await kim.ask(`POST /tools/${tool}`, formOf({ 'a.mp4': bytes }, format));
    expect([tool, response.status, await response.json()]).toEqual([
      tool,
      400,
      { ok: false, error: expect.stringContaining(said) },
    ]);
  }
  vi.stubEnv('PATH', '');
  const response = await kim.ask('POST /tools/pdf/split', formOf({ 'a.pdf': pdf('a') }));
  // A program that cannot be found is the service's trouble, hence 503, and the message names it.
  expect([response.status, (await response.json()).error]).toEqual([503, expect.stringContaining('qpdf')]);
  // Checked after all the refusals together: one work folder or item left by any of them would
  // show here.
  expect([await kim.items(), filesOnDisk()]).toEqual([[], []]);
});

withPrograms('the result is kept when the caller has gone', async () => {
  const { kim, filesOnDisk } = await school();
  const leave = new AbortController();
  // Five seconds at this size take long enough to encode that the caller can leave in the middle.
  const body = formOf({ 'a.mp4': film('a.mp4', { size: '640x360', seconds: 5 }) }, 'webm');
  // Aborting rejects the request, and the empty catch keeps that from failing the test.
  const asked = kim
    .open('/api/tools/video/convert', { method: 'POST', body, signal: leave.signal })
    .catch(() => {});
  // Something on disk shows that the upload has arrived and work has begun; leaving before that
  // would test nothing. The short interval catches it early.
  await expect.poll(filesOnDisk, { interval: 5 }).not.toEqual([]);
  leave.abort();
  await asked;
  // The item appears when the encoding ends, some time after the caller left, so the library is
  // polled.
  await expect.poll(() => kim.items()).toMatchObject([{ prompt: 'a.webm' }]);
});
