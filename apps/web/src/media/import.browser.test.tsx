import { InputVideoTrack } from 'mediabunny';
import { Toaster, toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { editorWith, makeTestEditor } from '../../testing/editor.ts';
import { filmFile, soundFile, toneBuffer } from '../../testing/media.ts';
import { show } from '../../testing/view.tsx';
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

test('without a project nothing is read', async () => {
  const { editor } = makeTestEditor();
  await importMediaFiles({ editor, files: [notes] });
  await expect.poll(notices).toEqual(['열린 프로젝트가 없어요']);
});

test('films and sounds tell their length, size and pace', async () => {
  const sound = toneBuffer({ frequencies: [440, 440] });
  const film = await filmFile({ frames: 50, fps: 25, width: 320, height: 180, sound });
  // A screen recording has a frame when something moved.
  const timestamps = [0, 0.03, 0.06, 0.09, 0.12, 2, 2.03, 2.06, 2.09, 4];
  const recording = await filmFile({ frames: timestamps.length, timestamps });
  const [first, second, third] = await process(film, recording, await soundFile(sound, 'tone.wav'));
  expect(first).toMatchObject({
    type: 'video',
    duration: expect.closeTo(2, 1),
    width: 320,
    height: 180,
    fps: 25,
    hasAudio: true,
  });
  expect(first?.thumbnailUrl).toMatch(/^data:image\/jpeg/);
  expect(second).toMatchObject({ type: 'video', hasAudio: false });
  expect(second).not.toHaveProperty('fps');
  expect(third).toMatchObject({ type: 'audio', name: 'tone.wav', duration: 2 });
  expect(notices()).toEqual([]);
});

test("a telephone's film is one, though the system knows no type for its name", async () => {
  const film = await filmFile({ frames: 5 });
  const [asset] = await process(new File([film], 'IMG_0042.MOV'));
  expect(asset).toMatchObject({ type: 'video', width: 320 });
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
