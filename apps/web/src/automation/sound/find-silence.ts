import type { WaveformSummary } from '../../audio/waveform.ts';
import { clamp } from '../../lib/numbers.ts';
import type { SecondsRange } from '../clip-time.ts';

/** The pauses of a sound, in its seconds. The padding stays at both ends, so that no word is clipped. */
export function findSilentRanges(input: {
  summary: WaveformSummary;
  thresholdDb?: number;
  minSilenceSeconds?: number;
  paddingSeconds?: number;
}): SecondsRange[] {
  const { summary, thresholdDb = -40, minSilenceSeconds = 0.4, paddingSeconds = 0.08 } = input;
  const { amplitudes } = summary;
  const bucketSeconds = summary.bucketSize / summary.sampleRate;
  if (!(bucketSeconds > 0)) return [];
  // Rounded as the peaks are, so that one right at the threshold is sound.
  const threshold = Math.fround(10 ** (thresholdDb / 20));
  const ranges: SecondsRange[] = [];
  let quietFrom = 0;
  for (let index = 0; index <= amplitudes.length; index++) {
    if ((amplitudes[index] ?? threshold) < threshold) continue;
    if ((index - quietFrom) * bucketSeconds >= minSilenceSeconds) {
      const start = quietFrom * bucketSeconds + paddingSeconds;
      const end = index * bucketSeconds - paddingSeconds;
      if (start < end) ranges.push({ start, end });
    }
    quietFrom = index + 1;
  }
  return ranges;
}

/** What lies between ranges that are in order, from 0 to the total. */
export function invertRanges(input: {
  ranges: readonly SecondsRange[];
  totalSeconds: number;
}): SecondsRange[] {
  const { ranges, totalSeconds } = input;
  const between: SecondsRange[] = [];
  let cursor = 0;
  for (const range of [...ranges, { start: totalSeconds, end: totalSeconds }]) {
    const end = clamp({ value: range.start, min: 0, max: totalSeconds });
    if (end > cursor) between.push({ start: cursor, end });
    cursor = Math.max(cursor, range.end);
  }
  return between;
}
