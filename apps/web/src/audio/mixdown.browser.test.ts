import { describe, expect, it } from 'vitest';
import { key } from '../../testing/keyframes.ts';
import { filmFile, repack, soundFile, toneBuffer } from '../../testing/media.ts';
import type { AudioElement, UploadAudioElement } from '../model/elements/types.ts';
import { buildEmptyTrack, buildMainTrack } from '../model/project/tracks.ts';
import type { MediaAsset, SceneTracks } from '../model/project/types.ts';
import { mixTimeline } from './mixdown.ts';

const SECOND = 120000;
const RATE = 44100;

const assetOf = (file: File): MediaAsset => ({
  id: file.name,
  name: file.name,
  type: 'audio',
  file,
  url: 'blob:',
});

const clip = (mediaId: string, fields: Partial<UploadAudioElement> = {}): UploadAudioElement => ({
  id: `${mediaId}-${fields.startTime ?? 0}`,
  name: mediaId,
  type: 'audio',
  sourceType: 'upload',
  mediaId,
  startTime: 0,
  duration: SECOND,
  trimStart: 0,
  trimEnd: 0,
  params: {},
  ...fields,
});

const tracksOf = (...tracks: (readonly AudioElement[])[]): SceneTracks => ({
  overlay: [],
  main: buildMainTrack(),
  audio: tracks.map((elements, index) => ({
    ...buildEmptyTrack({ id: `${index}`, type: 'audio' }),
    elements,
  })),
});

async function mix(input: { tracks: SceneTracks; files: readonly File[]; seconds?: number }) {
  const { tracks, files, seconds = 4 } = input;
  const mediaAssets = files.map(assetOf);
  const { buffer, missingSounds } = await mixTimeline({ tracks, mediaAssets, duration: seconds * SECOND });
  return { samples: buffer?.getChannelData(0) ?? new Float32Array(), missingSounds };
}

/** Oscillations per second around a moment, and the loudest sample there. */
function listen(samples: Float32Array, seconds: number, width = 0.05) {
  const part = samples.subarray(Math.round((seconds - width) * RATE), Math.round((seconds + width) * RATE));
  let crossings = 0;
  for (let index = 1; index < part.length; index++) {
    if ((part[index - 1] as number) < 0 && (part[index] as number) >= 0) crossings++;
  }
  return { pitch: Math.round(crossings / (2 * width)), peak: Math.max(...part.map(Math.abs)) };
}

const scale = await soundFile(toneBuffer({ frequencies: [200, 400, 600, 800], sampleRate: RATE }), 'scale');
const dull = await soundFile(
  toneBuffer({ frequencies: [200, 400, 600, 800], sampleRate: 48000 }),
  'other rate',
);

describe('the mix of a timeline', () => {
  it('puts every sample at its place, and clips that touch meet without a seam', async () => {
    const source = toneBuffer({ frequencies: [200, 400, 600, 800], sampleRate: RATE }).getChannelData(0);
    const cut = 100001;
    const halves = [
      clip('scale', { duration: cut }),
      clip('scale', { startTime: cut, trimStart: cut, duration: 4 * SECOND - cut }),
    ];
    const { samples } = await mix({ tracks: tracksOf(halves), files: [scale] });
    expect(samples.length).toBe(4 * RATE);
    expect(samples.findIndex((sample, index) => Math.abs(sample - (source[index] as number)) > 1e-6)).toBe(
      -1,
    );
  });

  it.each([
    ['another sample rate', { duration: 4 * SECOND }, [200, 400, 600, 800]],
    ['double speed', { duration: 2 * SECOND, retime: { rate: 2, maintainPitch: false } }, [800, 1600, 0, 0]],
    [
      'double speed, pitch kept',
      { duration: 2 * SECOND, retime: { rate: 2, maintainPitch: true } },
      [400, 800, 0, 0],
    ],
    [
      'half speed, pitch kept',
      { duration: 4 * SECOND, retime: { rate: 0.5, maintainPitch: true } },
      [200, 200, 400, 400],
    ],
    ['reversed', { duration: 3 * SECOND, reversed: true }, [600, 400, 200, 0]],
    [
      'reversed, pitch kept',
      { duration: 2 * SECOND, reversed: true, retime: { rate: 2, maintainPitch: true } },
      [600, 200, 0, 0],
    ],
  ] satisfies [string, Partial<UploadAudioElement>, number[]][])(
    'hears %s',
    async (_name, fields, pitches) => {
      const { samples } = await mix({ tracks: tracksOf([clip('other rate', fields)]), files: [dull] });
      pitches.forEach((pitch, second) => {
        const at = second + 0.75;
        const heard = listen(samples, at);
        expect(Math.abs(heard.pitch - pitch), `${heard.pitch} at ${at} s`).toBeLessThanOrEqual(10);
      });
    },
  );

  it.each([
    ['a gap', (time: number) => (time > 0.3 && time < 0.7 ? null : time), [0, 400, 600]],
    ['overlaps', (time: number) => time * 0.75, [200, 600, 800]],
  ])('stays in step through %s in its source, wherever a clip begins', async (_name, retime, pitches) => {
    const sound = toneBuffer({ frequencies: [200, 400, 600, 800] });
    const file = await repack(await filmFile({ frames: 1, sound }), { retime, only: 'audio' });
    for (const from of [0, 0.72]) {
      const late = { startTime: from * SECOND, trimStart: from * SECOND, duration: 3 * SECOND };
      const { samples } = await mix({ tracks: tracksOf([clip(file.name, late)]), files: [file] });
      const heard = [0.5, 1.75, 2.75].map((at) => Math.round(listen(samples, at).pitch / 100) * 100);
      expect(heard).toEqual(from ? pitches.with(0, 0) : pitches);
    }
  });

  it('hears a clip at its own pitch beside a far later one of the same file', async () => {
    const long = await soundFile(toneBuffer({ frequencies: [200, ...Array(9).fill(0), 800] }), 'long');
    const slow = clip('long', { retime: { rate: 0.5, maintainPitch: true } });
    const later = clip('long', { startTime: SECOND, trimStart: 10 * SECOND });
    const { samples, missingSounds } = await mix({ tracks: tracksOf([slow, later]), files: [long] });
    expect(missingSounds).toEqual([]);
    expect([0.5, 1.5].map((at) => Math.round(listen(samples, at).pitch / 100))).toEqual([2, 8]);
  });

  it.each([0.5, 2])('hears a clip at speed %s and its own pitch to its end', async (rate) => {
    const end = 4 / rate;
    const fields = { duration: end * SECOND, retime: { rate, maintainPitch: true } };
    const { samples } = await mix({
      tracks: tracksOf([clip('scale', fields)]),
      files: [scale],
      seconds: end,
    });
    expect(listen(samples, end - 0.01, 0.01).peak).toBeGreaterThan(0.3);
  });

  it('fades a clip out to its very end, wherever that lies between two samples', async () => {
    const frame = SECOND / 24;
    const film = { type: 'video', hidden: false, params: {} } as const;
    const dissolve = { transitionOut: { type: 'dissolve', duration: 24 * frame } };
    const first = { ...clip('tone'), ...film, ...dissolve, duration: 49 * frame, trimEnd: SECOND };
    const next = { ...clip('rest'), ...film, startTime: 49 * frame, trimStart: SECOND };
    const files = [
      await soundFile(toneBuffer({ frequencies: [500, 500, 500, 500], sampleRate: RATE }), 'tone'),
      await soundFile(toneBuffer({ frequencies: [0, 0, 0, 0], sampleRate: RATE }), 'rest'),
    ];
    const tracks = { ...tracksOf(), main: { ...buildMainTrack(), elements: [first, next] } };
    const { samples } = await mix({ tracks, files });
    expect(listen(samples, 61 / 24, 0.01).peak).toBeLessThan(0.02);
  });

  it('follows volume, its keys, mutes and transitions', async () => {
    const volume = (value: number) => ({ params: { volume: value } });
    const rising = { volume: { keys: [key(0, -20), key(SECOND, 0)] } };
    const half = { duration: 2 * SECOND };
    const dissolve = { transitionOut: { type: 'dissolve', duration: SECOND } };
    const film = { type: 'video', hidden: false, ...half, params: {} } as const;
    const tracks = {
      ...tracksOf([clip('scale', volume(-6)), clip('scale', { startTime: SECOND, animations: rising })], []),
      main: {
        ...buildMainTrack(),
        elements: [
          { ...clip('steady'), ...film, ...dissolve, id: 'a', startTime: 2 * SECOND, trimEnd: SECOND },
          { ...clip('silence'), ...film, id: 'b', startTime: 4 * SECOND, trimStart: SECOND },
        ],
      },
    };
    const steady = await soundFile(
      toneBuffer({ frequencies: [500, 500, 500, 500], sampleRate: RATE }),
      'steady',
    );
    const silence = await soundFile(toneBuffer({ frequencies: [0, 0, 0, 0], sampleRate: RATE }), 'silence');
    const { samples } = await mix({ tracks, files: [scale, steady, silence], seconds: 6 });
    const peaks = [0.5, 1.5, 3, 4, 4.49].map((at) => listen(samples, at, 0.005).peak);
    const expected = [0.501, 0.316, 1, Math.SQRT1_2, 0.02].map((gain) => gain * 0.5);
    for (const [index, peak] of peaks.entries()) expect(peak).toBeCloseTo(expected[index] as number, 1.9);
  });

  it('keeps the volume keys of a clip that a transition lets begin earlier', async () => {
    const half = { duration: 2 * SECOND, trimStart: SECOND, trimEnd: SECOND };
    const keys = [key(SECOND, 0), key(SECOND + 1, -60)];
    const film = { type: 'video', hidden: false, ...half } as const;
    const dissolve = { transitionOut: { type: 'dissolve', duration: SECOND } };
    const elements = [
      { ...clip('scale'), ...film, ...dissolve, id: 'a' },
      { ...clip('scale'), ...film, id: 'b', startTime: 2 * SECOND, animations: { volume: { keys } } },
    ];
    const tracks = { ...tracksOf(), main: { ...buildMainTrack(), elements } };
    const { samples } = await mix({ tracks, files: [scale] });
    expect([2.9, 3.1].map((at) => listen(samples, at).peak > 0.1)).toEqual([true, false]);
  });

  it('presses loud passages together and names what it could not read', async () => {
    const broken = new File(['no sound'], 'broken');
    const loud = clip('scale', { params: { volume: 6 } });
    const tracks = tracksOf([loud], [{ ...loud, id: 'again' }], [clip('broken')], [clip('gone')]);
    const { samples, missingSounds } = await mix({ tracks, files: [scale, broken] });
    expect(missingSounds.toSorted()).toEqual(['broken', 'gone']);
    const { peak } = listen(samples, 0.5);
    expect(peak).toBeGreaterThan(0.8);
    expect(peak).toBeLessThan(0.9801);
    expect((await mix({ tracks: tracksOf([clip('broken')]), files: [broken] })).samples.length).toBe(0);
  });

  it('refuses at once what no browser can hold', async () => {
    const mixing = mix({ tracks: tracksOf([clip('scale')]), files: [scale], seconds: 4 * 3600 });
    await expect(mixing).rejects.toThrow('너무 길어요');
  });
});
