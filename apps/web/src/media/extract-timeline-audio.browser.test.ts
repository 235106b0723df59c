import { expect, test } from 'vitest';
import { soundFile, toneBuffer } from '../../testing/media.ts';
import { clip, mediaAsset, sceneTracks } from '../../testing/scenes.ts';
import { extractTimelineAudio } from './extract-timeline-audio.ts';
import { encodeWav } from './wav.ts';

const read = async (file: Blob) => {
  const bytes = await file.arrayBuffer();
  return { view: new DataView(bytes), samples: new Int16Array(bytes, 44) };
};

test('samples become whole numbers, cut towards zero', async () => {
  const left = Float32Array.of(-1, 1, 0.5, -2, 2, 0);
  const { samples } = await read(encodeWav({ left, right: left.toReversed(), sampleRate: 44100 }));
  expect([...samples.filter((_, index) => index % 2 === 0)]).toEqual([
    -32768, 32767, 16383, -32768, 32767, 0,
  ]);
  expect(samples[1]).toBe(0);
});

test('the timeline becomes a file that any player reads', async () => {
  const file = await soundFile(toneBuffer({ frequencies: [440] }));
  const film = clip('video', [0.5, 1], {}, { mediaId: 'm' });
  const progress: number[] = [];
  const wav = await extractTimelineAudio({
    tracks: sceneTracks([film]),
    mediaAssets: [mediaAsset('m', file)],
    totalDuration: 120_000,
    onProgress: (percent) => progress.push(percent),
  });
  const { samples } = await read(wav);
  expect(progress).toEqual([10, 90, 100]);
  expect(Math.max(...samples.subarray(0, 44000))).toBe(0);
  expect(Math.max(...samples.subarray(44200))).toBeGreaterThan(10_000);
  const context = new OfflineAudioContext(2, 1, 44100);
  expect(await context.decodeAudioData(await wav.arrayBuffer())).toMatchObject({ length: 44100 });
});

test.each([
  [0, 2205],
  [120_000, 44100],
  [1, 45],
])('%i ticks without a sound are %i silent frames', async (totalDuration, frames) => {
  const wav = await extractTimelineAudio({ tracks: sceneTracks([]), mediaAssets: [], totalDuration });
  expect((await read(wav)).samples).toEqual(new Int16Array(2 * frames));
});
