import type { Editor } from '../editor/editor.ts';
import { holdPage } from '../lib/hold-page.ts';
import {
  buildCaptionChunks,
  buildCaptionChunksByChars,
  type CaptionChunk,
  joinLateCaptions,
  shouldChunkByChars,
} from '../transcription/caption-chunks.ts';
import { insertCaptionChunksAsTextTrack } from '../transcription/insert-captions.ts';
import type { TranscriptionResult } from '../transcription/speech/messages.ts';
import type { AccuracyPreference } from '../transcription/speech/models.ts';
import type { TranscriptionProgress } from '../transcription/speech/service.ts';
import { decodeSubtitleFile, parseSubtitleFile } from '../transcription/subtitles/subtitle-file.ts';
import { groupWordsByTempo } from '../transcription/word-captions.ts';
import { describeFailure, guardOpen } from './late-result.ts';
import { recognizeSpeech } from './recognize-speech.ts';
import { stepsFor } from './tool-runs.ts';

export interface CaptionsOutcome {
  readonly error?: string;
  readonly warnings?: readonly string[];
}

/** Recognises what is said in the open scene. */
export const generateCaptions = (input: {
  editor: Editor;
  language: string;
  preference: AccuracyPreference;
}) =>
  runCaptions(input.editor, '오디오 추출 중…', async (showStep) => {
    const result = await recognizeSpeech({
      ...input,
      tracks: input.editor.scenes.getActiveScene().tracks,
      onMixed: () => showStep('오디오 준비 중…'),
      onProgress: (progress) => showStep(describeProgress(progress)),
    });
    showStep('자막 만드는 중…');
    return { captions: joinLateCaptions({ captions: toCaptions(result), end: result.seconds }) };
  });

const describeProgress = ({ progress, model }: TranscriptionProgress) =>
  model
    ? `모델 불러오는 중 ${progress}% (${model.name}, 처음 한 번 약 ${model.downloadMb}MB)`
    : '받아쓰는 중…';

function toCaptions({ words, segments, language }: TranscriptionResult): CaptionChunk[] {
  if (words?.length) return groupWordsByTempo({ words });
  return shouldChunkByChars({ language })
    ? buildCaptionChunksByChars({ segments, language })
    : buildCaptionChunks({ segments });
}

export const importCaptions = ({ editor, file }: { editor: Editor; file: File }) =>
  runCaptions(editor, '자막 파일 읽는 중…', async (showStep) => {
    const input = decodeSubtitleFile(new Uint8Array(await file.arrayBuffer()));
    const { captions, skippedCueCount, warnings } = parseSubtitleFile({ fileName: file.name, input });
    if (captions.length === 0) throw new Error('자막 파일에서 읽을 수 있는 자막을 찾지 못했어요');
    showStep('자막 가져오는 중…');
    const skipped = `Imported ${captions.length} subtitle cue(s) and skipped ${skippedCueCount} malformed cue(s).`;
    return { captions, warnings: skippedCueCount > 0 ? [skipped, ...warnings] : warnings };
  });

async function runCaptions(
  editor: Editor,
  firstStep: string,
  make: (
    showStep: (step: string) => void,
  ) => Promise<{ captions: readonly CaptionChunk[]; warnings?: readonly string[] }>,
): Promise<CaptionsOutcome> {
  const requireSameScene = guardOpen(editor, 'scene');
  const showStep = stepsFor(editor, 'captions');
  showStep(firstStep);
  try {
    const { captions, warnings } = await holdPage(() => make(showStep)).finally(requireSameScene);
    if (!insertCaptionChunksAsTextTrack({ editor, captions })) throw new Error('자막이 만들어지지 않았어요');
    return { warnings };
  } catch (error) {
    return { error: describeFailure(error) };
  } finally {
    showStep(null);
  }
}
