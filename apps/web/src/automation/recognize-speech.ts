import type { Editor } from '../editor/editor.ts';
import { rememberOpen } from '../editor/remember-open.ts';
import type { SceneTracks } from '../model/project/types.ts';
import type { TranscriptionResult } from '../transcription/speech/messages.ts';
import {
  type AccuracyPreference,
  DEFAULT_TRANSCRIPTION_SAMPLE_RATE,
  hasWebGPU,
  pickTranscriptionModel,
} from '../transcription/speech/models.ts';
import { type TranscriptionProgress, transcriptionService } from '../transcription/speech/service.ts';
import { readSpeechSamples } from '../transcription/speech/speech-samples.ts';

/**
 * What is said on tracks of the open project. The models hear one sound at a time: a run for a project that was closed
 * goes on until the open one needs them.
 */
export async function recognizeSpeech(input: {
  editor: Editor;
  tracks: SceneTracks;
  language: string;
  preference?: AccuracyPreference;
  onMixed?: () => void;
  onProgress: (progress: TranscriptionProgress) => void;
}): Promise<TranscriptionResult & { seconds: number }> {
  const { editor, tracks, language, preference, onMixed, onProgress } = input;
  const isSameProject = rememberOpen(editor, 'project');
  const audioData = await readSpeechSamples({ tracks, mediaAssets: editor.media.getAssets(), onMixed });
  const modelId = pickTranscriptionModel({ hasWebGPU: await hasWebGPU(), preference });
  if (isSameProject()) transcriptionService.cancel();
  const result = await transcriptionService.transcribe({ audioData, language, modelId, onProgress });
  return { ...result, seconds: audioData.length / DEFAULT_TRANSCRIPTION_SAMPLE_RATE };
}
