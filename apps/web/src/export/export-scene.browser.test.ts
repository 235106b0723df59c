import { ALL_FORMATS, BlobSource, Input, VideoSampleSink } from 'mediabunny';
import { beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest';
import { filmFile, readNumber, repack, toneBuffer } from '../../testing/media.ts';
import { clip, imageFile, mediaAsset, sceneTracks } from '../../testing/scenes.ts';
import { openSound } from '../audio/sound-source.ts';
import { registerDefaultMasks } from '../model/masks/default-masks.ts';
import { buildEmptyTrack } from '../model/project/tracks.ts';
import type { CanvasSize, MediaAsset, SceneTracks } from '../model/project/types.ts';
import { renderQueue } from '../render/render-queue.ts';
import { OPFSAdapter } from '../storage/opfs.ts';
import { exportScene } from './export-scene.ts';
import type { ExportOptions } from './types.ts';

/** How frames get from the GPU to the encoder; elsewhere a trial decides. */
const transfer = vi.hoisted(() => ({ picturesAsBytes: true, framesAsBytes: true }));
vi.mock('../core/gpu/transfer.ts', () => ({ AS_BYTES: transfer, fastestTransfer: async () => transfer }));

const SECOND = 120000;
const SIZE = { width: 320, height: 180 };

let film: MediaAsset;

beforeAll(async () => {
  registerDefaultMasks();
  const sound = toneBuffer({ frequencies: [200, 400, 600] });
  film = mediaAsset('film', await filmFile({ frames: 90, ...SIZE, sound }));
});

function exportTracks(input: {
  tracks: SceneTracks;
  duration: number;
  mediaAssets?: readonly MediaAsset[];
  canvasSize?: CanvasSize;
  options?: Partial<ExportOptions>;
  onProgress?: (state: { progress: number }) => void;
  onCancel?: () => boolean;
}) {
  const { tracks, duration, options, mediaAssets = [film], canvasSize = SIZE } = input;
  return exportScene({
    ...input,
    scene: {
      tracks,
      duration,
      mediaAssets,
      canvasSize,
      background: { type: 'color', color: '#000' },
    },
    fps: { numerator: 30, denominator: 1 },
    options: { format: 'mp4', quality: 'high', ...options },
  });
}

/** Opens a finished file and reads it frame by frame. */
async function inspect(file: File) {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
  const track = await input.getPrimaryVideoTrack();
  const audio = await input.getPrimaryAudioTrack();
  if (!track) throw new Error('No picture');
  const frames: { number: number; timestamp: number; duration: number }[] = [];
  for await (const sample of new VideoSampleSink(track).samples()) {
    const picture = sample.toVideoFrame();
    frames.push({ number: readNumber(picture), timestamp: sample.timestamp, duration: sample.duration });
    picture.close();
    sample.close();
  }
  const { width, height } = { width: await track.getDisplayWidth(), height: await track.getDisplayHeight() };
  return { frames, width, height, codecs: [await track.getCodec(), await audio?.getCodec()] };
}

describe('a film made of a scene', () => {
  it.each([
    ['read back as bytes', true],
    ['handed over', false],
  ])('shows every frame at its time, through cuts, and sounds in step: frames %s', async (_name, asBytes) => {
    Object.assign(transfer, { picturesAsBytes: asBytes, framesAsBytes: asBytes });
    onTestFinished(() => void Object.assign(transfer, { picturesAsBytes: true, framesAsBytes: true }));
    const part = (from: number, to: number, start: number) =>
      clip('video', [start, start + to - from], {}, { mediaId: 'film', trimStart: from * SECOND });
    const tracks = sceneTracks([part(1, 2, 0), part(0, 1, 1), part(2, 3, 2)]);
    const progress: number[] = [];
    const result = await exportTracks({
      tracks,
      duration: 3 * SECOND + 1000,
      options: { includeAudio: true },
      onProgress: (state) => progress.push(state.progress),
    });
    if (!result.success) throw new Error('failed');
    const { frames, codecs, ...size } = await inspect(result.file);
    expect(size).toEqual(SIZE);
    expect(codecs[0]).toBe('avc');
    const expected = Array.from({ length: 90 }, (_, index) =>
      index < 30 ? index + 30 : index < 60 ? index - 30 : index,
    );
    expect(frames.map(({ number }) => number)).toEqual(expected);
    for (const [index, { timestamp, duration }] of frames.entries()) {
      expect(timestamp).toBeCloseTo(index / 30, 3);
      expect(duration).toBeCloseTo(1 / 30, 3);
    }
    expect([progress[0], progress.at(-1)]).toEqual([0.05, 1]);
    expect(progress).toEqual(progress.toSorted((a, b) => a - b));
    expect(await pitches(result.file)).toEqual([400, 200, 600]);
  });

  const wholeFilm = sceneTracks([clip('video', [0, 3], {}, { mediaId: 'film' })]);

  it.each([
    [
      'a part of a frame at the end is left out',
      121000,
      { format: 'webm', width: 160, height: 90 },
      [30, 160, 90, 'vp9'],
    ],
    ['there is always a first frame', 100, {}, [1, 320, 180, 'avc']],
    ['odd sizes grow by one for H.264', 4000, { width: 161, height: 91 }, [1, 162, 92, 'avc']],
    [
      'another frame rate keeps the length',
      SECOND,
      { fps: { numerator: 30000, denominator: 1001 } },
      [29, 320, 180, 'avc'],
    ],
  ] as const)('%s', async (_name, duration, options, expected) => {
    const result = await exportTracks({ tracks: wholeFilm, duration, options });
    if (!result.success) throw new Error('failed');
    const { frames, width, height, codecs } = await inspect(result.file);
    expect([frames.length, width, height, codecs[0]]).toEqual(expected);
  });

  it('shows through its mask the frames of a clip that is trimmed, sped up and not the first', async () => {
    // Of the twelve fields of a number, it shows those in the middle.
    const masks = [{ id: 'mask', type: 'rectangle', params: { width: 0.5, height: 2 } }];
    const fields = { mediaId: 'film', masks, trimStart: SECOND, retime: { rate: 2, maintainPitch: true } };
    const tracks = sceneTracks([clip('video', [0.5, 1], {}, fields)]);
    const result = await exportTracks({ tracks, duration: SECOND });
    const shown = Array.from({ length: 15 }, (_, index) => (30 + 2 * index) & 0b111111000);
    const numbers = result.success && (await inspect(result.file)).frames.map(({ number }) => number);
    expect(numbers).toEqual([...Array(15).fill(0), ...shown]);
  });

  it('keeps no specks of the picture before a dissolve', async () => {
    const size = { width: 640, height: 360 };
    const slide = (from: string, to: string) =>
      imageFile(size.width, size.height, (context) => {
        const gradient = context.createLinearGradient(0, 0, size.width, size.height / 3);
        gradient.addColorStop(0, from);
        gradient.addColorStop(1, to);
        context.fillStyle = gradient;
        context.fillRect(0, 0, size.width, size.height);
      });
    const [blue, red] = [await slide('#003058', '#6a90c0'), await slide('#501028', '#c08098')];
    const transitionOut = { type: 'dissolve', duration: SECOND };
    const result = await exportTracks({
      tracks: sceneTracks([
        clip('image', [0, 0.8], {}, { mediaId: 'blue', transitionOut }),
        clip('image', [0.8, 1.9], {}, { mediaId: 'red' }),
      ]),
      duration: 1.9 * SECOND,
      mediaAssets: [mediaAsset('blue', blue), mediaAsset('red', red)],
      canvasSize: size,
      options: { videoBitrate: 2_000_000 },
    });
    if (!result.success) throw new Error('No film');
    const input = new Input({ source: new BlobSource(result.file), formats: ALL_FORMATS });
    const track = await input.getPrimaryVideoTrack();
    const last = track && (await new VideoSampleSink(track).getSample(1.88));
    if (!last) throw new Error('No picture');
    const frame = last.toVideoFrame();
    const [got, wanted] = [frame, await createImageBitmap(red)].map((picture) => {
      const context = new OffscreenCanvas(size.width, size.height).getContext('2d');
      context?.drawImage(picture, 0, 0);
      return context?.getImageData(0, 0, size.width, size.height).data ?? [];
    });
    frame.close();
    last.close();
    expect(got?.filter((value, index) => Math.abs(value - (wanted?.[index] ?? 0)) > 15)).toHaveLength(0);
  });

  it('lets a transparent film show what lies below', async () => {
    const file = await filmFile({
      ...SIZE,
      frames: 2,
      codec: 'vp9',
      alpha: true,
      draw: (context) => context.clearRect(0, 0, 320, 180),
    });
    const above = [clip('video', [0, 0.05], {}, { mediaId: 'glass', id: 'glass' })];
    const below = [clip('video', [0, 1], {}, { mediaId: 'film', trimStart: SECOND })];
    const tracks = sceneTracks(below, above);
    const result = await exportTracks({
      tracks,
      duration: 0.05 * SECOND,
      mediaAssets: [film, mediaAsset('glass', file)],
    });
    if (!result.success) throw new Error('failed');
    expect((await inspect(result.file)).frames.map(({ number }) => number)).toEqual([30]);
  });

  it.each([
    ['at once', () => true],
    ['during the mix', (progress: number) => progress >= 0.05],
    ['halfway', (progress: number) => progress > 0.5],
    ['during the last frame', (progress: number) => progress > 0.98],
  ])('is given up when the user cancels %s', async (_name, isTime) => {
    let latest = 0;
    const result = await exportTracks({
      tracks: wholeFilm,
      duration: 3 * SECOND,
      options: { includeAudio: true },
      onProgress: ({ progress }) => {
        latest = progress;
      },
      onCancel: () => isTime(latest),
    });
    expect(result).toEqual({ success: false, cancelled: true });
    expect(renderQueue.isBusy).toBe(false);
  });

  it('says so when the disk is full', async () => {
    const films = new OPFSAdapter('films');
    const before = await films.list();
    const full = new DOMException('', 'QuotaExceededError');
    const write = vi.spyOn(FileSystemWritableFileStream.prototype, 'getWriter');
    write.mockImplementation(() => new WritableStream({ write: () => Promise.reject(full) }).getWriter());
    onTestFinished(() => write.mockRestore());
    const exporting = exportTracks({ tracks: wholeFilm, duration: SECOND });
    await expect(exporting).rejects.toThrow('디스크 공간이 부족해');
    expect(await films.list()).toEqual(before);
  });

  it('is as large as the encoder allows where it refuses the size', async () => {
    const { isConfigSupported } = VideoEncoder;
    const refusing = vi
      .spyOn(VideoEncoder, 'isConfigSupported')
      .mockImplementation(async (config) =>
        config.width > 401 ? { supported: false } : isConfigSupported(config),
      );
    onTestFinished(() => refusing.mockRestore());
    const options = { width: 4032, height: 3024 };
    const result = await exportTracks({ tracks: wholeFilm, duration: SECOND / 10, options });
    expect(result.success && (await inspect(result.file))).toMatchObject({ width: 400, height: 300 });
  });

  it.each([8400, 9000])(
    'of a panorama %i pixels wide is drawn whole, as large as it can be',
    async (width) => {
      const filling = { 'transform.scaleX': (width * SIZE.height) / (1000 * SIZE.width) };
      const tracks = sceneTracks([clip('video', [0, 1], filling, { mediaId: 'film', trimStart: SECOND })]);
      const result = await exportTracks({
        tracks,
        duration: SECOND / 30,
        canvasSize: { width, height: 1000 },
      });
      if (!result.success) throw new Error('No film');
      const made = await inspect(result.file);
      expect(made.frames.map(({ number }) => number)).toEqual([30]);
      expect(made.width).toBeGreaterThan(8000);
      expect(made.width / made.height).toBeCloseTo(width / 1000, 1);
    },
  );

  it('can be long', async () => {
    const options = { includeAudio: true, fps: { numerator: 1, denominator: 1 } };
    expect(await exportTracks({ tracks: wholeFilm, duration: 100 * SECOND, options })).toHaveProperty(
      'success',
      true,
    );
  });

  it('has no sound of a muted row', async () => {
    const tracks = { ...wholeFilm, main: { ...wholeFilm.main, muted: true } };
    const result = await exportTracks({ tracks, duration: SECOND / 10, options: { includeAudio: true } });
    expect(result.success && (await inspect(result.file)).codecs).toEqual(['avc', undefined]);
  });

  it('fails for a clip whose file is gone, and misses its sound where it is not seen', async () => {
    const lost = clip('video', [0.05, 1], {}, { mediaId: 'none', name: '사라진 영상' });
    const input = { duration: SECOND / 10, options: { includeAudio: true } };
    await expect(exportTracks({ ...input, tracks: sceneTracks([lost]) })).rejects.toThrow('사라진 영상');
    const hidden = sceneTracks([{ ...lost, hidden: true } as typeof lost]);
    expect(await exportTracks({ ...input, tracks: hidden })).toMatchObject({
      missingSounds: ['사라진 영상'],
    });
  });

  it('begins where a film does whose times begin late, in picture and sound', async () => {
    const file = await repack(film.file, { retime: (time) => time + 3 });
    const result = await exportTracks({
      tracks: sceneTracks([clip('video', [0, 3], {}, { mediaId: 'late' })]),
      duration: 3 * SECOND,
      mediaAssets: [mediaAsset('late', file, { firstTimestamp: 3 })],
      options: { includeAudio: true },
    });
    if (!result.success) throw new Error('No film');
    const made = await inspect(result.file);
    expect(made.frames.map(({ number }) => number)).toEqual([...Array(90).keys()]);
    expect(await pitches(result.file)).toEqual([200, 400, 600]);
  });

  it('names a clip that it can not draw, and the sounds that it could not read', async () => {
    const gone = mediaAsset('gone', new File(['nothing'], 'gone.png', { type: 'image/png' }));
    const silent = {
      ...clip('audio', [0, 1], {}, { sourceType: 'upload', mediaId: 'lost' }),
      name: '사라진 노래',
    };
    const tracks = {
      ...wholeFilm,
      audio: [{ ...buildEmptyTrack({ id: 'a', type: 'audio' }), elements: [silent] }],
    } as SceneTracks;
    const options = { includeAudio: true };
    const result = await exportTracks({ tracks, duration: SECOND / 10, options });
    expect(result).toMatchObject({ success: true, missingSounds: ['사라진 노래'] });
    const picture = { ...clip('image', [0.05, 1], {}, { mediaId: 'gone' }), name: '사라진 그림' };
    const broken = sceneTracks([picture]);
    await expect(exportTracks({ tracks: broken, duration: SECOND, mediaAssets: [gone] })).rejects.toThrow(
      '사라진 그림',
    );
    const bytes = new Uint8Array(await film.file.arrayBuffer());
    const damaged = mediaAsset(
      'damaged',
      new File([bytes.fill(0, bytes.length * 0.6)], 'film.mp4', film.file),
    );
    const scratched = sceneTracks([clip('video', [0, 3], {}, { mediaId: 'damaged' })]);
    const whole = { tracks: scratched, duration: 3 * SECOND, mediaAssets: [damaged] };
    await expect(exportTracks(whole)).rejects.toThrow('video 0');
    expect(renderQueue.isBusy).toBe(false);
  });
});

/** The tone in the middle of each second, and that it starts with the second. */
async function pitches(file: Blob) {
  const sound = await openSound(file);
  if (!sound) throw new Error('No sound');
  const samples = new Float32Array(3.5 * sound.sampleRate);
  for await (const { firstFrame, left } of sound.read({ from: 0, to: 3.1 })) {
    if (firstFrame >= 0) samples.set(left.subarray(0, samples.length - firstFrame), firstFrame);
  }
  sound.close();
  return [0, 1, 2].map((second) => {
    const part = samples.subarray((second + 0.02) * sound.sampleRate, (second + 0.98) * sound.sampleRate);
    const rising = part.filter((sample, index) => sample >= 0 && (part[index - 1] as number) < 0).length;
    return Math.round(rising / 0.96 / 10) * 10;
  });
}
