import { afterEach, expect, test, vi } from 'vitest';
import { soundFile, toneBuffer } from '../../testing/media.ts';
import { waveformCache } from './waveform-cache.ts';

afterEach(() => {
  vi.restoreAllMocks();
  waveformCache.clearAll();
});

const tones = (...frequencies: number[]) => soundFile(toneBuffer({ frequencies }));
const peakAt = ({ amplitudes }: { amplitudes: Float32Array }, second: number) =>
  amplitudes[Math.round((second * 48000) / 128)];

test('a file becomes peaks, once for each key', async () => {
  const get = async (sourceFile: File) =>
    waveformCache.getSourceSummary({ sourceKey: 'media:a', sourceFile });
  const [first, second] = await Promise.all([get(await tones(0, 440)), get(await tones(440))]);
  expect(second).toBe(first);
  expect(first).toMatchObject({ sampleRate: 48000, totalSamples: 96000, bucketSize: 128 });
  expect(peakAt(first, 0.5)).toBe(0);
  expect(peakAt(first, 1.5)).toBeCloseTo(0.5, 2);
  waveformCache.clearSource({ sourceKey: 'media:a' });
  expect((await get(await tones(440))).totalSamples).toBe(48000);
});

test('a build that failed is tried again', async () => {
  const get = () => waveformCache.getSourceSummary({ sourceKey: 'library:/a', audioUrl: '/a' });
  const answer = vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(new Response(null, { status: 404 }));
  await expect(get()).rejects.toThrow('Failed to fetch waveform source: 404');
  answer.mockResolvedValueOnce(new Response(await tones(440)));
  expect((await get()).totalSamples).toBe(48000);
  const nothing = waveformCache.getSourceSummary({ sourceKey: 'media:b' });
  await expect(nothing).rejects.toThrow('No waveform source available for media:b');
});

test('sources that are cleared while they wait or are read give way to others', async () => {
  const sourceFile = await tones(...Array(60).fill(440));
  const asked = ['a', 'b', 'c', 'd'].map((id) =>
    waveformCache.getSourceSummary({ sourceKey: `media:${id}`, sourceFile }),
  );
  const outcomes = Promise.allSettled(asked);
  waveformCache.clearAll();
  expect((await outcomes).map(({ status }) => status)).toEqual(Array(4).fill('rejected'));
  const again = await waveformCache.getSourceSummary({ sourceKey: 'media:a', sourceFile });
  expect(again.totalSamples).toBe(60 * 48000);
});
