import { createTimelineAudioBuffer } from '../audio/mixdown.ts';
import type { MediaAsset, SceneTracks } from '../model/project/types.ts';
import { TICKS_PER_SECOND } from '../model/time/media-time.ts';
import type { MediaTime } from '../model/time/types.ts';
import { encodeWav } from './wav.ts';

const DEFAULT_SAMPLE_RATE = 44100;
const SHORTEST_SILENCE_SECONDS = 0.001;

const silence = (seconds: number, sampleRate: number): Blob => {
  const samples = new Float32Array(Math.ceil(sampleRate * seconds));
  return encodeWav({ left: samples, right: samples, sampleRate });
};

/** What the tracks sound like, as a file for speech recognition. */
export async function extractTimelineAudio(input: {
  tracks: SceneTracks;
  mediaAssets: readonly MediaAsset[];
  totalDuration: MediaTime;
  sampleRate?: number;
  /** Percents. */
  onProgress?: (progress: number) => void;
}): Promise<Blob> {
  const { tracks, mediaAssets, totalDuration, sampleRate = DEFAULT_SAMPLE_RATE, onProgress } = input;
  if (totalDuration === 0) return silence(0.05, sampleRate);
  onProgress?.(10);
  const buffer = await createTimelineAudioBuffer({
    tracks,
    mediaAssets,
    duration: totalDuration,
    sampleRate,
  });
  if (!buffer)
    return silence(Math.max(SHORTEST_SILENCE_SECONDS, totalDuration / TICKS_PER_SECOND), sampleRate);
  onProgress?.(90);
  const left = buffer.getChannelData(0);
  const right = buffer.numberOfChannels > 1 ? buffer.getChannelData(1) : left;
  const file = encodeWav({ left, right, sampleRate });
  onProgress?.(100);
  return file;
}
