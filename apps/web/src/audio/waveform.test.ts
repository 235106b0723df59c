import { expect, test } from 'vitest';
import {
  buildSourceWaveformSummary,
  buildWaveformSampleBuckets,
  PeakCollector,
  sampleSourceWaveformSummary,
} from './waveform.ts';

const bufferOf = (...channels: number[][]) =>
  ({
    numberOfChannels: channels.length,
    sampleRate: 48000,
    getChannelData: (index: number) => Float32Array.from(channels[index] ?? []),
  }) as unknown as AudioBuffer;
const summarize = (buffer: AudioBuffer, bucketSize?: number) =>
  buildSourceWaveformSummary({ sourceKey: 'media:a', buffer, bucketSize });
const ramp = (length: number) => Array.from({ length }, (_, index) => index / 512);

test('each bucket holds the largest sample of all channels', () => {
  const left = ramp(300);
  const right = left.map(() => 0);
  right[130] = -0.75;
  const { amplitudes, totalSamples } = summarize(bufferOf(left, right));
  expect(totalSamples).toBe(300);
  expect([...amplitudes]).toEqual([127 / 512, 0.75, 299 / 512]);
  expect([...summarize(bufferOf([])).amplitudes]).toEqual([0]);
  expect(summarize(bufferOf([0.5, 0.25]), 0.5)).toMatchObject({ bucketSize: 1, amplitudes: { length: 2 } });
});

test('a sound read piece by piece gives the same peaks', () => {
  const samples = ramp(100_000).map((value) => Math.sin(value * 40));
  const collector = new PeakCollector();
  collector.add({ firstFrame: -100, channels: [new Float32Array(100).fill(1)] });
  for (let firstFrame = 0; firstFrame < samples.length; firstFrame += 1021) {
    const channels = [Float32Array.from(samples.slice(firstFrame, firstFrame + 1021))];
    collector.add({ firstFrame, channels });
  }
  const pieces = collector.summarize({ sourceKey: 'media:a', sampleRate: 48000 });
  expect(pieces).toEqual(summarize(bufferOf(samples)));
});

test('a range reads every bucket that it touches', () => {
  const summary = summarize(bufferOf(ramp(1024)));
  const peakOf = (bucketStart: number, bucketEnd: number) =>
    sampleSourceWaveformSummary({ summary, buckets: [{ bucketStart, bucketEnd }] })[0];
  expect(peakOf(100, 300)).toBe(383 / 512);
  expect(peakOf(0, 1)).toBe(127 / 512);
  expect(peakOf(200, 200)).toBe(0);
  expect(peakOf(1000, 5000)).toBe(1023 / 512);
});

test('bars find their samples through trim and speed, and stop at the end', () => {
  const bars = buildWaveformSampleBuckets({
    clipLeftPx: 100,
    clipRightPx: 105,
    barCount: 4,
    barStepPx: 2,
    pixelsPerSecond: 100,
    clipDurationSec: 1.05,
    sourceStartSec: 1,
    retime: { rate: 2, maintainPitch: false },
    sampleRate: 1000,
    maxSampleExclusive: 3095,
  });
  expect(bars).toEqual([
    { bucketStart: 3000, bucketEnd: 3040 },
    { bucketStart: 3040, bucketEnd: 3080 },
    { bucketStart: 3080, bucketEnd: 3095 },
    { bucketStart: 3100, bucketEnd: 3095 },
  ]);
});
