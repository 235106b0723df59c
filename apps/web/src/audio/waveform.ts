/** A sound as the peaks of short spans, so that drawing it never touches its samples. */
import { getSourceTimeAtClipTime } from '../model/elements/retime.ts';
import type { Retime } from '../model/elements/types.ts';

const WAVEFORM_BUCKET_SIZE = 128;

/**
 *     samples      0 ………… 127 | 128 ………… 255 | … | … totalSamples
 *     amplitudes       [0]    |      [1]     | … | the last bucket may be short
 */
export interface WaveformSummary {
  readonly sourceKey: string;
  readonly sampleRate: number;
  readonly totalSamples: number;
  /** Samples of each bucket. */
  readonly bucketSize: number;
  /** The largest absolute sample of each bucket, over all channels. */
  readonly amplitudes: Float32Array;
}

/** What one drawn bar covers, in samples of the source; the end is not part of it. */
interface WaveformSampleRange {
  readonly bucketStart: number;
  readonly bucketEnd: number;
}

export const buildWaveformSourceKey = ({ kind, id }: { kind: 'media' | 'library'; id: string }): string =>
  `${kind}:${id}`;

/** Takes in a sound piece by piece. */
export class PeakCollector {
  readonly #bucketSize: number;
  #peaks = new Float32Array(1024);
  #totalSamples = 0;

  constructor({ bucketSize = WAVEFORM_BUCKET_SIZE } = {}) {
    this.#bucketSize = Math.max(1, Math.floor(bucketSize));
  }

  /** Samples before the sound's start, which some decoders give, are passed over. */
  add({ firstFrame, channels }: { firstFrame: number; channels: readonly Float32Array[] }): void {
    const end = firstFrame + (channels[0]?.length ?? 0);
    this.#makeRoom(Math.ceil(end / this.#bucketSize));
    for (const channel of channels) this.#addChannel(channel, firstFrame);
    this.#totalSamples = Math.max(this.#totalSamples, end);
  }

  summarize({ sourceKey, sampleRate }: { sourceKey: string; sampleRate: number }): WaveformSummary {
    const bucketCount = Math.max(1, Math.ceil(this.#totalSamples / this.#bucketSize));
    return {
      sourceKey,
      sampleRate,
      totalSamples: this.#totalSamples,
      bucketSize: this.#bucketSize,
      amplitudes: this.#peaks.slice(0, bucketCount),
    };
  }

  #addChannel(samples: Float32Array, firstFrame: number): void {
    const size = this.#bucketSize;
    let index = Math.max(0, -firstFrame);
    while (index < samples.length) {
      const bucket = Math.floor((firstFrame + index) / size);
      const end = Math.min(samples.length, (bucket + 1) * size - firstFrame);
      let peak = this.#peaks[bucket] as number;
      for (; index < end; index++) {
        const height = Math.abs(samples[index] as number);
        if (height > peak) peak = height;
      }
      this.#peaks[bucket] = peak;
    }
  }

  #makeRoom(bucketCount: number): void {
    if (bucketCount <= this.#peaks.length) return;
    const larger = new Float32Array(Math.max(bucketCount, 2 * this.#peaks.length));
    larger.set(this.#peaks);
    this.#peaks = larger;
  }
}

export function buildSourceWaveformSummary(input: {
  sourceKey: string;
  buffer: AudioBuffer;
  bucketSize?: number;
}): WaveformSummary {
  const { sourceKey, buffer, bucketSize } = input;
  const collector = new PeakCollector({ bucketSize });
  const channels = Array.from({ length: buffer.numberOfChannels }, (_, index) =>
    buffer.getChannelData(index),
  );
  collector.add({ firstFrame: 0, channels });
  return collector.summarize({ sourceKey, sampleRate: buffer.sampleRate });
}

/** The samples under each bar. Pixels count from the clip's start on the timeline. */
export function buildWaveformSampleBuckets(input: {
  clipLeftPx: number;
  clipRightPx: number;
  barCount: number;
  barStepPx: number;
  pixelsPerSecond: number;
  clipDurationSec: number;
  sourceStartSec: number;
  retime?: Retime;
  sampleRate: number;
  maxSampleExclusive: number;
}): WaveformSampleRange[] {
  const { clipLeftPx, clipRightPx, barStepPx, pixelsPerSecond, clipDurationSec } = input;
  const { sourceStartSec, retime, sampleRate, maxSampleExclusive } = input;
  const sampleAt = (clipTime: number) =>
    (sourceStartSec + getSourceTimeAtClipTime({ clipTime, retime })) * sampleRate;
  return Array.from({ length: input.barCount }, (_, bar) => {
    const left = clipLeftPx + bar * barStepPx;
    const right = Math.min(clipRightPx, left + barStepPx);
    const from = Math.min(Math.max(0, left / pixelsPerSecond), clipDurationSec);
    const to = Math.max(from, Math.min(right / pixelsPerSecond, clipDurationSec));
    return {
      bucketStart: Math.max(0, Math.floor(sampleAt(from))),
      bucketEnd: Math.min(maxSampleExclusive, Math.max(0, Math.ceil(sampleAt(to)))),
    };
  });
}

/** The loudest bucket under each range; 0 for an empty range. */
export function sampleSourceWaveformSummary(input: {
  summary: WaveformSummary;
  buckets: readonly WaveformSampleRange[];
}): number[] {
  const { amplitudes, bucketSize } = input.summary;
  return input.buckets.map(({ bucketStart, bucketEnd }) => {
    if (bucketEnd <= bucketStart) return 0;
    const first = Math.max(0, Math.floor(bucketStart / bucketSize));
    const end = Math.min(amplitudes.length, Math.max(first + 1, Math.ceil(bucketEnd / bucketSize)));
    let peak = 0;
    for (let bucket = first; bucket < end; bucket++) peak = Math.max(peak, amplitudes[bucket] as number);
    return peak;
  });
}
