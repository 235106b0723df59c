/** What is said in a clip, at its own seconds: from captions that lie over it, else recognised anew. */
import type { Editor } from '../../editor/editor.ts';
import { isStillFrame } from '../../model/elements/kinds.ts';
import type { TrackElement, VideoElement } from '../../model/elements/types.ts';
import { getElementEnd } from '../../model/project/tracks.ts';
import type { SceneTracks } from '../../model/project/types.ts';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import {
  buildCaptionChunksByChars,
  type CaptionChunk,
  type TranscriptionSegment as Cue,
} from '../../transcription/caption-chunks.ts';
import { groupWordsByTempo } from '../../transcription/word-captions.ts';
import { secondsOf } from '../clip-time.ts';
import { describeFailure } from '../late-result.ts';
import { recognizeSpeech } from '../recognize-speech.ts';
import { cleanTranscriptCues } from './clean-cues.ts';
import { byStart } from './find-short-segments.ts';

/**
 * The two lists are one and the same unless speech was recognised without word times. Then cues
 * keep the recognised segments, while captions come from the chunks made of them.
 */
export interface ClipSpeech {
  /** The lines by which stretches are chosen, and those that the shorts show. */
  readonly cues: readonly Cue[];
  readonly captions: readonly Cue[];
  readonly transcriptSource: 'captions' | 'transcribed' | 'none';
  /**
   * Set when recognition failed. With the source 'none', null here tells a clip that has no lines
   * from one that couldn't be read.
   */
  readonly transcribeError: string | null;
}

interface SpeechInput {
  readonly editor: Editor;
  readonly element: VideoElement;
  readonly language: string;
  readonly onStep: (step: string) => void;
}

const NO_SPEECH: ClipSpeech = { cues: [], captions: [], transcriptSource: 'none', transcribeError: null };
const FEWEST_CAPTIONS = 3;

/**
 * Existing captions come first, even for a still frame, which could not be transcribed. A failed
 * recognition doesn't reject: it comes back as an empty result with its error.
 */
export async function findClipSpeech(input: SpeechInput): Promise<ClipSpeech> {
  const { editor, element } = input;
  const { tracks } = editor.scenes.getActiveScene();
  const cues = findCaptionsOver(element, tracks);
  // The span from the first start to the last end, gaps included: captions from 5 s to 40 s cover
  // 35 s, enough for a clip of 60 s.
  const covered = (cues.at(-1)?.end ?? 0) - (cues[0]?.start ?? 0);
  if (cues.length >= FEWEST_CAPTIONS && covered >= secondsOf(element) / 2) {
    return { ...NO_SPEECH, cues, captions: cues, transcriptSource: 'captions' };
  }
  if (isStillFrame(element)) return NO_SPEECH;
  return transcribe(input, tracks).catch((error) => ({
    ...NO_SPEECH,
    transcribeError: describeFailure(error),
  }));
}

/** Those of the track that has the most. */
function findCaptionsOver(clip: VideoElement, tracks: SceneTracks): Cue[] {
  // Ticks of the timeline become seconds of the clip, cut to its edges. A text from 2 s before the
  // clip to 3 s into it gives 0–3; one wholly outside ends up with no length and is dropped below.
  const toCue = (text: TrackElement): Cue => ({
    text: String(text.params.content ?? '')
      .replace(/\s+/g, ' ')
      .trim(),
    start: Math.max(0, text.startTime - clip.startTime) / TICKS_PER_SECOND,
    end: Math.min(clip.duration, getElementEnd(text) - clip.startTime) / TICKS_PER_SECOND,
  });
  // Lines outside the clip are gone before tracks are counted, and a tie keeps the earlier track.
  const most = tracks.overlay
    .filter(({ type }) => type === 'text')
    .map(({ elements }) => elements.map(toCue).filter(({ text, start, end }) => text && start < end))
    .reduce((most, cues) => (cues.length > most.length ? cues : most), []);
  // Sorting must come before cleaning, which compares each line with the ones kept just before it.
  return cleanTranscriptCues(most.sort(byStart));
}

async function transcribe(input: SpeechInput, { main }: SceneTracks): Promise<ClipSpeech> {
  const { editor, element, onStep } = input;
  onStep('소리 뽑는 중…');
  // A copy placed at zero, so that recognised times are already the clip's own seconds, and
  // audible even if the clip is muted in the project.
  const alone = {
    ...element,
    startTime: 0,
    isSourceAudioEnabled: true,
    params: { ...element.params, muted: false },
  };
  const { words, segments, language } = await recognizeSpeech({
    editor,
    tracks: { overlay: [], main: { ...main, muted: false, elements: [alone] }, audio: [] },
    language: input.language,
    onProgress: ({ status, progress }) =>
      onStep(status === 'loading-model' ? `받아쓰기 모델 불러오는 중 ${progress}%` : '받아쓰는 중…'),
  });
  const chunks = words?.length
    ? groupWordsByTempo({ words })
    : buildCaptionChunksByChars({ segments, language });
  const captions = cleanTranscriptCues(chunks.map(chunkToCue));
  // With word times the segments are single words, which make neither a title nor a first sentence.
  const cues = words?.length ? captions : cleanTranscriptCues(segments);
  // When nothing but fillers was heard, cues are empty and the source is 'none', without an error.
  return { ...NO_SPEECH, cues, captions, transcriptSource: cues.length > 0 ? 'transcribed' : 'none' };
}

const chunkToCue = ({ text, startTime, duration }: CaptionChunk): Cue => ({
  text,
  start: startTime,
  end: startTime + duration,
});
