import { expect, it } from 'vitest';
import { applyAudioMasteringToBuffer } from './mastering.ts';

it('limits a long loud sound without a seam', async () => {
  const period = 100;
  const length = 2 ** 22 + 50_000;
  const audioBuffer = new AudioBuffer({ numberOfChannels: 1, length, sampleRate: 44100 });
  const samples = audioBuffer.getChannelData(0);
  for (let index = 0; index < length; index++) samples[index] = 2 * Math.sin((2 * Math.PI * index) / period);
  const limited = (await applyAudioMasteringToBuffer({ audioBuffer })).getChannelData(0);
  let [peak, change] = [0, 0];
  for (let index = length - 100_000; index < length; index++) {
    const sample = limited[index] as number;
    peak = Math.max(peak, Math.abs(sample));
    change = Math.max(change, Math.abs(sample - (limited[index - period] as number)));
  }
  expect(peak).toBeGreaterThan(0.8);
  expect(peak).toBeLessThanOrEqual(0.981);
  expect(change).toBeLessThan(0.02);
});

it('leaves a beginning that is not too loud as it is', async () => {
  const [length, sampleRate] = [96_000, 48_000];
  const audioBuffer = new AudioBuffer({ numberOfChannels: 1, length, sampleRate });
  const samples = audioBuffer.getChannelData(0);
  for (let index = 0; index < length; index++)
    samples[index] = (index < length / 2 ? 0.5 : 1.5) * Math.sin(index / 8);
  const limited = (await applyAudioMasteringToBuffer({ audioBuffer })).getChannelData(0);
  const peakFrom = (start: number) => Math.max(...limited.subarray(start, start + 480));
  expect(peakFrom(480) / peakFrom(24_000)).toBeCloseTo(1, 1);
});
