import { decodeAudioToFloat32 } from '../../audio/decode-mono.ts';
import { extractTimelineAudio } from '../../media/extract-timeline-audio.ts';
import { calculateTotalDuration } from '../../model/project/scene-tracks.ts';
import type { MediaAsset, SceneTracks } from '../../model/project/types.ts';
import { DEFAULT_TRANSCRIPTION_SAMPLE_RATE as sampleRate } from './models.ts';

/** What the tracks sound like, as the models hear it. */
export async function readSpeechSamples(input: {
  tracks: SceneTracks;
  mediaAssets: readonly MediaAsset[];
  onMixed?: () => void;
}): Promise<Float32Array> {
  const totalDuration = calculateTotalDuration(input);
  const audioBlob = await extractTimelineAudio({ ...input, totalDuration, sampleRate });
  input.onMixed?.();
  const { samples } = await decodeAudioToFloat32({ audioBlob, sampleRate });
  // Files that can't be read are mixed as silence, in which the models hear words that nobody said.
  if (samples.every((sample) => sample === 0)) throw new Error('소리를 읽지 못했어요');
  return samples;
}
