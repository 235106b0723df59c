import { InputVideoTrack } from 'mediabunny';
import { Toaster, toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { editorWith, makeTestEditor } from '../../testing/editor.ts';
import { filmFile, repack, soundFile, toneBuffer } from '../../testing/media.ts';
import { show } from '../../testing/view.tsx';
import { importFromUrl } from './import-from-url.ts';
import { importMediaFiles } from './import-media-files.ts';
import { processMediaAssets } from './process-media-assets.ts';

const notes = new File(['hello'], 'notes.txt', { type: 'text/plain' });

async function pictureFile(name: string): Promise<File> {
  const canvas = new OffscreenCanvas(40, 20);
  canvas.getContext('2d')?.fillRect(0, 0, 40, 20);
  return new File([await canvas.convertToBlob()], name, { type: 'image/png' });
}

const process = async (...files: File[]) => processMediaAssets({ files });
const notices = () =>
  [...document.querySelectorAll('[data-sonner-toast]')].map(({ textContent }) => textContent);

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  show(<Toaster duration={60_000} visibleToasts={9} />);
});
afterEach(() => {
  vi.restoreAllMocks();
  toast.dismiss();
});

test('of a text and a picture, the picture is imported', async () => {
  const { editor } = await editorWith();
  const progress: number[] = [];
  const files = [notes, await pictureFile('a.png')];
  await importMediaFiles({ editor, files, onProgress: (state) => progress.push(state.progress) });
  await expect.poll(notices).toEqual(['Unsupported file type: notes.txt', 'a.png has been uploaded']);
  expect(editor.media.getAssets()).toMatchObject([{ name: 'a.png', type: 'image', width: 40, height: 20 }]);
  expect(progress).toEqual([50]);
});

test('a file that cannot be stored is named, and the others go on', async () => {
  const { editor, stored } = await editorWith();
  const { saveMediaAsset } = stored.storage;
  vi.spyOn(stored.storage, 'saveMediaAsset').mockImplementation(async (input) => {
    if (input.mediaAsset.name === 'b.png') throw new DOMException('', 'NotReadableError');
    await saveMediaAsset(input);
  });
  await importMediaFiles({ editor, files: await Promise.all(['a.png', 'b.png', 'c.png'].map(pictureFile)) });
  await expect.poll(notices).toEqual(['b.png 파일을 저장하지 못했어요', '2 media assets have been uploaded']);
});

test('a half copied picture is imported with a word about it, unless nothing of it can be seen', async () => {
  const canvas = new OffscreenCanvas(400, 400);
  const context = canvas.getContext('2d');
  const empty = await canvas.convertToBlob();
  for (let x = 0; x < 400; x++) context?.fillRect(x, 0, 1, 400 * Math.sin(x) ** 2);
  const type = 'image/jpeg';
  const photo = await canvas.convertToBlob({ type });
  const assets = await process(
    new File([empty], 'empty.png', { type: 'image/png' }),
    new File([photo.slice(0, photo.size / 2)], 'half.jpg', { type }),
    new File([photo.slice(0, 640)], 'head.jpg', { type }),
  );
  expect(assets.map(({ name }) => name)).toEqual(['empty.png', 'half.jpg']);
  await expect
    .poll(notices)
    .toEqual(['Failed to process head.jpg', 'half.jpg 파일이 손상돼서 일부만 보여요']);
});

test('a small drawing keeps its size and gets a large thumbnail', async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="32" height="16"/>';
  const [asset] = await process(new File([svg], 'icon.svg', { type: 'image/svg+xml' }));
  const thumbnail = await createImageBitmap(await (await fetch(asset?.thumbnailUrl ?? '')).blob());
  expect([asset?.width, thumbnail.width, thumbnail.height]).toEqual([32, 640, 320]);
});

test('without a project nothing is read', async () => {
  const { editor } = makeTestEditor();
  await importMediaFiles({ editor, files: [notes] });
  await expect.poll(notices).toEqual(['열린 프로젝트가 없어요']);
});

test('films and sounds tell their length, size and pace', async () => {
  const sound = toneBuffer({ frequencies: [440, 440] });
  // Its times are whole milliseconds, as browsers record them, and three of its frames were lost.
  const times = Array.from({ length: 120 }, (_, frame) => Math.round((frame * 1000) / 60) / 1000);
  const kept = times.filter((_, frame) => frame % 50 !== 9);
  const film = await filmFile({ frames: kept.length, timestamps: kept, width: 320, height: 180, sound });
  // A screen recording has a frame when something moved.
  const timestamps = [0, 0.03, 0.06, 0.09, 0.12, 2, 2.03, 2.06, 2.09, 4];
  const recording = await filmFile({ frames: timestamps.length, timestamps });
  const [first, second, third] = await process(film, recording, await soundFile(sound, 'tone.wav'));
  expect(first).toMatchObject({
    type: 'video',
    duration: expect.closeTo(2, 1),
    width: 320,
    height: 180,
    fps: 60,
    hasAudio: true,
  });
  expect(first?.thumbnailUrl).toMatch(/^data:image\/jpeg/);
  expect(second).toMatchObject({ type: 'video', hasAudio: false });
  expect(second).not.toHaveProperty('fps');
  expect(third).toMatchObject({ type: 'audio', name: 'tone.wav', duration: 2 });
  expect(notices()).toEqual([]);
});

test('a film counts from its first time, and one without a picture is a sound', async () => {
  const film = await filmFile({ frames: 30, sound: toneBuffer({ frequencies: [440] }) });
  const late = await repack(film, { retime: (time) => time + 3 });
  const duration = expect.closeTo(1, 1);
  const assets = await process(film, late, await repack(film, { only: 'audio' }));
  expect(assets.map((asset) => [asset.type, asset.duration, asset.firstTimestamp])).toEqual([
    ['video', duration, undefined],
    ['video', duration, 3],
    ['audio', duration, undefined],
  ]);
});

test('a film that was only half copied is as long as what is there', async () => {
  const film = await filmFile({ frames: 120, keyFrameInterval: 0.1 });
  const [half] = await process(new File([film.slice(0, film.size * 0.6)], film.name, film));
  expect(half?.duration).toBeCloseTo(2, 0);
});

test('sound that cannot be decoded is told at once', async () => {
  const film = await repack(await filmFile({ frames: 5, sound: toneBuffer({ frequencies: [440] }) }), {});
  const bytes = new Uint8Array(await film.arrayBuffer());
  bytes.set(new TextEncoder().encode('A_NONE'), new TextDecoder('latin1').decode(bytes).indexOf('A_OPUS'));
  expect(await process(new File([bytes], film.name, film))).toHaveLength(1);
  await expect.poll(notices).toEqual([expect.stringContaining('film.mkv의 소리를 읽을 수 없어요')]);
});

test('a file that is stored after its project was left stays with that project, and holds the page', async () => {
  const { editor, stored } = await editorWith();
  const { id } = editor.project.getActive().metadata;
  const [onStored, place] = [vi.fn(), vi.fn()];
  const files = [await pictureFile('a.png')];
  const url = URL.createObjectURL(files[0] as File);
  const holds = vi.spyOn(navigator.locks, 'request');
  const imports = [
    importMediaFiles({ editor, files, onStored }),
    importMediaFiles({ editor, files, place }),
    importFromUrl({ editor, url }),
  ];
  await editor.project.createNewProject({ name: 'Other' });
  await Promise.all(imports);
  expect([stored.media.get(id)?.size, editor.media.getAssets()]).toEqual([3, []]);
  expect([...onStored.mock.calls, ...place.mock.calls]).toEqual([]);
  expect(holds.mock.calls.filter(([name]) => name === 'tavo-unfinished')).toHaveLength(3);
});

test("a telephone's film is one, though the system knows no type for its name, and stands upright", async () => {
  const film = await filmFile({ frames: 5, rotation: 90 });
  const [asset] = await process(new File([film], 'IMG_0042.MOV'));
  expect(asset).toMatchObject({ type: 'video', width: 180, height: 320 });
});

test('a film that cannot be shown is imported with a word about it; one that cannot be read is not', async () => {
  vi.spyOn(InputVideoTrack.prototype, 'canDecode').mockResolvedValue(false);
  vi.spyOn(InputVideoTrack.prototype, 'getCodec').mockResolvedValue('hevc');
  const film = await filmFile({ frames: 5 });
  const broken = new File(['no film'], 'broken.mp4', { type: 'video/mp4' });
  const assets = await process(film, broken);
  expect(assets.map(({ name, width, thumbnailUrl }) => [name, width, thumbnailUrl])).toEqual([
    ['film.mp4', 320, undefined],
  ]);
  await expect.poll(notices).toHaveLength(2);
  expect(notices()[0]).toContain("Couldn't process broken.mp4");
  expect(notices()[1]).toBe(
    "Can't preview film.mp4HEVC cannot be decoded in this browser, so this clip may not preview correctly. " +
      'Convert it to H.264 MP4 or try importing it in Safari.',
  );
});

test('a file that is damaged or too large is left out, and the others go on', async () => {
  const damaged = ['image/png', 'audio/mpeg'].map((type) => new File(['damaged'], type, { type }));
  const large = new File([new Uint8Array(3000)], 'large.png', { type: 'image/png' });
  vi.spyOn(navigator.storage, 'estimate').mockResolvedValue({ quota: 50 * 1024 ** 2 + 2500, usage: 0 });
  const assets = await process(...damaged, large, await pictureFile('a.png'));
  expect(assets.map(({ name }) => name)).toEqual(['a.png']);
  await expect
    .poll(notices)
    .toContain(
      'Not enough browser storage for large.pngFile size is 2.9 KB, but only 2.4 KB is safely available in browser storage.',
    );
  expect(notices()).toContain('Failed to process image/png');
  expect(notices()).toContain('Failed to process audio/mpeg');
});
