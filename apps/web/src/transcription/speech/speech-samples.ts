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
  return (await decodeAudioToFloat32({ audioBlob, sampleRate })).samples;
}
