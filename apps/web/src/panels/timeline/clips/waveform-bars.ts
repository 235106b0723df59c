import {
  buildWaveformSampleBuckets,
  sampleSourceWaveformSummary,
  type WaveformSummary,
} from '../../../audio/waveform.ts';
import { clamp } from '../../../lib/numbers.ts';
import type { Retime } from '../../../model/elements/types.ts';
import { getBarFractionFromOutputAmplitude } from './volume-scale.ts';

/** One pixel of bar and one of gap. */
export const BAR_STEP_PX = 2;

/** The sound of a clip, as far as its waveform shows it. */
export interface WaveformClip {
  readonly clipDurationSec: number;
  readonly sourceStartSec: number;
  readonly retime?: Retime;
  readonly reversed?: boolean;
  /** Linear gains at even distances over the clip. */
  readonly gainSamples: readonly number[];
}

export interface Bar {
  /** Of the view's height. */
  readonly fraction: number;
  /** Louder than the sound can be played. */
  readonly isOverloaded: boolean;
}

/** Between two samples the gain runs straight. */
function getGain({ gainSamples, clipDurationSec }: WaveformClip, clipTime: number): number {
  const last = gainSamples.length - 1;
  if (last < 0 || clipDurationSec <= 0) return 1;
  const position = clamp({ value: clipTime / clipDurationSec, min: 0, max: 1 }) * last;
  const before = gainSamples[Math.floor(position)] ?? 1;
  const after = gainSamples[Math.ceil(position)] ?? before;
  return before + (after - before) * (position % 1);
}

/** The bars of the clip between two of its pixels. */
export function buildWaveformBars(input: {
  summary: WaveformSummary;
  clip: WaveformClip;
  left: number;
  right: number;
  pixelsPerSecond: number;
}): Bar[] {
  const { summary, clip, left, right, pixelsPerSecond } = input;
  const width = clip.clipDurationSec * pixelsPerSecond;
  // A reversed clip begins with the end of its source.
  const [clipLeftPx, clipRightPx] = clip.reversed ? [width - right, width - left] : [left, right];
  const buckets = buildWaveformSampleBuckets({
    ...clip,
    clipLeftPx,
    clipRightPx,
    pixelsPerSecond,
    barStepPx: BAR_STEP_PX,
    barCount: Math.max(1, Math.floor((right - left) / BAR_STEP_PX)),
    sampleRate: summary.sampleRate,
    maxSampleExclusive: summary.totalSamples,
  });
  const peaks = sampleSourceWaveformSummary({ summary, buckets });
  if (clip.reversed) peaks.reverse();
  return peaks.map((peak, index) => {
    const outputAmplitude = peak * getGain(clip, (left + index * BAR_STEP_PX + 0.5) / pixelsPerSecond);
    return {
      fraction: getBarFractionFromOutputAmplitude({ outputAmplitude }),
      isOverloaded: outputAmplitude > 1,
    };
  });
}
