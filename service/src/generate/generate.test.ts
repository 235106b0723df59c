/*
 * Tests generation from the outside, through a running service with two accounts: `kim`, who pays
 * from 1000 credits, and `boss`, who isn't charged. Most cases run a job and compare its outputs,
 * the balance and the library items, because these have to agree whether a job succeeds, is
 * refused or breaks off. Films and sounds are probed as real files.
 */
import { cpSync } from 'node:fs';
import sharp from 'sharp';
import { afterEach, expect, test, vi } from 'vitest';
import { pictureUrl, probe, withPrograms } from '../../testing/media.ts';
import { emptyService, school, scratchFolder } from '../../testing/service.ts';
import { chat } from './samples/chat.ts';

// Some tests change PATH or replace `chat.make`; left in place, either would alter the tests that
// follow.
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

const MARK = '샘플 · AI 생성 아님';
const sizeOf = async (bytes: Buffer) =>
  sharp(bytes)
    .metadata()
    .then(({ width, height }) => [width, height]);

test('a picture is paid once, kept with what made it, and the same for the same input', async () => {
  const { kim, boss } = await school();
  // Markup, an emoji and a NUL character check that the prompt comes back unaltered, and `unknown`
  // checks that a key without a control is dropped.
  const params = {
    prompt: '고양이 <b>&</b> 🐱\0',
    aspect_ratio: '16:9',
    count: 2,
    ref_images: [await pictureUrl(9, 9)],
    unknown: 1,
  };
  const more = { session_id: 's_a', idempotency_key: 'ik_1' };
  // Sent at the same time with one key, both requests must end in the same job. It costs 12
  // credits, so 988 remain; a second charge would leave 976.
  const [job, twin] = await Promise.all([
    kim.generate('sample-image', params, more),
    kim.generate('sample-image', params, more),
  ]);
  expect([twin, job.credits, await kim.balance()]).toEqual([job, 12, 988]);
  const items = await kim.items();
  expect(items).toMatchObject([
    { id: job.generation_id, modality: 'image', session_id: 's_a', outputs: job.outputs },
  ]);
  // The stored params hold a placeholder in place of the reference picture's data.
  expect(items[0]?.params).toEqual({
    prompt: params.prompt,
    aspect_ratio: '16:9',
    count: 2,
    ref_images: ['<media omitted>'],
  });
  // Another account's job is answered like one that doesn't exist.
  expect(await boss.status(`GET /generate/jobs/${job.job_id}`)).toBe(404);

  // The key is the same but the account isn't, so this is a new job. With `save: false` it leaves
  // no library item.
  const again = await boss.generate('sample-image', params, { ...more, save: false });
  const [first, second] = [await kim.bytes(job.outputs[0]), await kim.bytes(job.outputs[1])];
  // The two pictures of one job differ, yet the first equals the one made for the other account
  // from the same input.
  expect([
    await sizeOf(first),
    first.equals(second),
    first.equals(await boss.bytes(again.outputs[0])),
  ]).toEqual([[1024, 576], false, true]);
  expect([again.credits, await boss.items()]).toEqual([0, []]);
});

test('pictures of any size are edited and enlarged', async () => {
  const { kim } = await school();
  // Enlarging doubles the sides, up to a width of 4096: 3000×30 would be 6000×60, so it is scaled
  // by 4096 / 3000 instead, and 30 becomes 40.96, rounded to 41. Editing keeps the size.
  for (const [model, [width, height], size] of [
    ['upscale', [300, 200], [600, 400]],
    ['upscale', [3000, 30], [4096, 41]],
    ['upscale', [1, 1], [2, 2]],
    ['sample-edit', [3, 500], [3, 500]],
  ] as const) {
    const { outputs } = await kim.generate(model, {
      prompt: '밤으로',
      init_image: await pictureUrl(width, height),
    });
    expect(await sizeOf(await kim.bytes(outputs[0]))).toEqual(size);
  }
  // Here the picture is given by the address of an upload rather than as a data URL.
  const { url } = await kim.does('POST /uploads', { data_url: await pictureUrl(400, 400) });
  const grey = await kim.generate('sample-edit', {
    prompt: '흑백',
    init_image: url,
    mono: true,
    strength: 0.5,
  });
  const [red = 0, green = 0, blue = 0] = await sharp(await kim.bytes(grey.outputs[0]))
    .raw()
    .toBuffer();
  // Grey means nearly equal channels; the first pixel's may lie up to 3 apart.
  expect(Math.max(red, green, blue) - Math.min(red, green, blue)).toBeLessThan(4);
});

withPrograms('films and sounds are real files, marked as samples', async () => {
  const { kim } = await school();
  const made = async (model: string, params: object) =>
    kim.bytes((await kim.generate(model, params)).outputs[0]);
  // Frames of odd and unequal sizes must not change the film's own size of 432×768.
  const frames = { start_frame: await pictureUrl(31, 17), end_frame: await pictureUrl(9, 9, '#00f') };
  expect(
    probe(await made('sample-video', { prompt: '해', duration: 5, aspect_ratio: '9:16', ...frames })),
  ).toEqual({ codecs: ['h264', 'aac'], size: [432, 768], seconds: 5, title: MARK });
  // No duration is sent, so the 3 seconds are the default of the audio control.
  expect(probe(await made('sample-tune', { prompt: '노래' }))).toMatchObject({
    codecs: ['mp3'],
    seconds: 3,
    title: MARK,
  });
  expect(probe(await made('sample-beeps', { prompt: '가나다라 마바사아 자차카타' }))).toMatchObject({
    seconds: 2,
    title: MARK,
  });
  // The example is enlarged from a painted ground of 512×384, which doubles to 1024×768.
  expect(await sizeOf(await kim.bytes('/model-examples/upscale.jpg'))).toEqual([1024, 768]);
  expect(probe(await kim.bytes('/model-examples/sample-video.mp4')).seconds).toBe(2);
});

test('a chat quotes the last question and says what it was sent', async () => {
  const { kim } = await school();
  // A conversation arrives as one text with speaker labels. The last question has two lines, and
  // both must be quoted.
  const prompt = '사용자: 처음\n\n어시스턴트: 답\n\n사용자: 둘째\n질문\n\n어시스턴트:';
  const { outputs } = await kim.generate('sample-vision', { prompt, images: [await pictureUrl(30, 20)] });
  expect(outputs).toEqual([
    expect.stringMatching(new RegExp(`^> 둘째\n> 질문\n\n.*${MARK}.*2개.*30×20`, 's')),
  ]);
});

test('what is out of range is refused before it is charged; a picture that cannot be read is refunded', async () => {
  const { kim, filesOnDisk } = await school();
  // Each case breaks one rule: for instance, 4001 characters is one too many, 1.5 isn't a whole
  // count, 3 seconds is within the control's range but not offered by the model, and `sample-edit`
  // lacks its picture.
  for (const [model_id, params] of [
    ['real-model', { prompt: 'a' }],
    ['sample-image', { prompt: ' ' }],
    ['sample-image', { prompt: 'a'.repeat(4001) }],
    ['sample-image', { prompt: 'a', count: 5 }],
    ['sample-image', { prompt: 'a', count: 1.5 }],
    ['sample-image', { prompt: 'a', aspect_ratio: '2:1' }],
    ['sample-video', { prompt: 'a', duration: 3 }],
    ['sample-edit', { prompt: 'a' }],
  ] as const)
    expect([model_id, params, await kim.status('POST /generate/jobs', { model_id, params })]).toEqual([
      model_id,
      params,
      400,
    ]);
  // These are strings, which is all the control check asks of a picture, so a job starts and is
  // charged. It fails once the picture is to be read, and its credits go back to 0.
  for (const init_image of [
    'https://other.test/a.png',
    'file:///etc/passwd',
    '/files/../records.db',
    `/files/${'0'.repeat(32)}.png`,
    'data:image/png;base64,AAAA',
  ])
    expect(await kim.generate('upscale', { init_image })).toMatchObject({
      state: 'failed',
      credits: 0,
      error: expect.stringContaining('이미지'),
    });
  // Neither the refusals nor the failures may leave a charge, an item or a file behind.
  expect([await kim.balance(), await kim.items(), filesOnDisk()]).toEqual([1000, [], []]);
});

test('without ffmpeg its models are not offered', async () => {
  const { kim } = await school();
  // With an empty PATH no program can be found, which stands in for a server without ffmpeg.
  vi.stubEnv('PATH', '');
  expect((await kim.does('GET /models?modality=video')).models).toEqual([]);
  expect((await kim.does('GET /workflows/wf_sample_film/estimate')).missing).toEqual(['n3']);
  expect(await kim.status('POST /generate/jobs', { model_id: 'sample-tune', params: { prompt: 'a' } })).toBe(
    503,
  );
});

test('a job that a crash or maintenance broke off is refunded, once, and its late result thrown away', async () => {
  const { kim, boss, dataFolder, origin } = await school();
  const answer: { give?: (text: string) => void } = {};
  // The model's answer stays pending until `give` is called, which holds the job in the running
  // state for as long as the test needs.
  vi.spyOn(chat, 'make').mockReturnValue(new Promise((resolve) => Object.assign(answer, { give: resolve })));
  const { job_id, state } = await kim.does('POST /generate/jobs', {
    model_id: 'sample-chat',
    params: { prompt: '안녕' },
  });
  const outcome = async () => [
    (await kim.does(`GET /generate/jobs/${job_id}`)).state,
    await kim.balance(),
    await kim.items(),
  ];
  expect([state, await kim.balance()]).toEqual(['running', 999]);

  // The disk as a kill at this moment would leave it.
  const left = scratchFolder();
  cpSync(dataFolder, left, { recursive: true });
  // A second service starts on the copy and finds a running job that nobody works on, so it must
  // fail it and return the 1 credit.
  kim.origin = (await emptyService({ dataFolder: left })).origin;
  expect(await outcome()).toEqual(['failed', 1000, []]);

  // Back on the first service the job is still running. Maintenance breaks it off and is removed
  // again before the late answer comes.
  kim.origin = origin;
  await boss.does('POST /maintenance', { scheduled_at: '2027-01-01T00:00:00Z' });
  await boss.does('PUT /maintenance/1/status?status=active');
  await boss.does('DELETE /maintenance/1');
  // The answer now meets a job that has already failed. Accepting it would add an item, and a
  // second refund would make the balance 1001.
  answer.give?.('늦은 답');
  expect(await outcome()).toEqual(['failed', 1000, []]);
});
