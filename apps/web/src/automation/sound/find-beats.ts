import type { WaveformSummary } from '../../audio/waveform.ts';
import { EPSILON } from '../clip-time.ts';

const AVERAGE_SECONDS = 0.5;

/** The seconds at which a sound gets suddenly louder than it has just been. */
export function findBeats(input: {
  summary: WaveformSummary;
  sensitivity?: number;
  minIntervalSeconds?: number;
}): number[] {
  const { summary, sensitivity = 1.4, minIntervalSeconds = 0.3 } = input;
  const { amplitudes } = summary;
  const bucketSeconds = summary.bucketSize / summary.sampleRate;
  if (!(bucketSeconds > 0)) return [];
  const window = Math.max(2, Math.round(AVERAGE_SECONDS / bucketSeconds));
  // Of all peaks before each bucket. Unlike a sliding sum, their difference over a silence is exactly 0.
  const sums = new Float64Array(amplitudes.length);
  const beats: number[] = [];
  for (let index = 1; index < amplitudes.length; index++) {
    const previous = amplitudes[index - 1] as number;
    const peak = amplitudes[index] as number;
    const first = Math.max(0, index - window);
    sums[index] = (sums[index - 1] as number) + previous;
    const mean = ((sums[index] as number) - (sums[first] as number)) / (index - first);
    if (mean <= 0 || peak <= previous || peak < mean * sensitivity) continue;
    const time = index * bucketSeconds;
    if (time - (beats.at(-1) ?? Number.NEGATIVE_INFINITY) >= minIntervalSeconds - EPSILON) beats.push(time);
  }
  return beats;
}
