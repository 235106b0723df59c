import type { Editor } from '../../editor/editor.ts';
import { isTyping } from '../../lib/dom.ts';
import { clamp } from '../../lib/numbers.ts';
import { generateUUID } from '../../lib/uuid.ts';
import { buildElementFromMedia } from '../../model/elements/builders.ts';
import { getTrimsOfPart } from '../../model/elements/source-span.ts';
import type { VideoElement } from '../../model/elements/types.ts';
import type { ElementParams } from '../../model/params/types.ts';
import { withElements } from '../../model/project/scene-tracks.ts';
import { buildMainTrack } from '../../model/project/tracks.ts';
import { readUncroppedMosaic } from '../../render/stages/mosaic.ts';
import type { CaptionChunk, TranscriptionSegment as Cue } from '../../transcription/caption-chunks.ts';
import { buildCaptionTrack } from '../../transcription/insert-captions.ts';
import { type ClipSource, type ClipToolInput, isFilm, sourceOf } from '../clip-job.ts';
import { type SecondsRange, secondsOf, TOUCH_SECONDS, toSourceSeconds } from '../clip-time.ts';
import { toSpan } from '../cut-clip.ts';
import { guardOpen } from '../late-result.ts';
import { readClipSummary } from '../sound/clip-summary.ts';
import { type ClipSpeech, findClipSpeech } from './clip-speech.ts';
import {
  byStart,
  findShortSegments,
  type LoudnessSample,
  type ShortCandidate,
} from './find-short-segments.ts';
import { type FocusMode, type ReframeKind, reframeShort } from './reframe.ts';
import { trackFocus } from './track-focus.ts';

export interface ShortsOptions {
  readonly count: number;
  readonly minSeconds: number;
  readonly maxSeconds: number;
  /** Turns the project to 9:16 and lets each short fill it. */
  readonly vertical: boolean;
  readonly focus: FocusMode;
  readonly language: 'ko' | 'en' | 'auto';
}

export const DEFAULT_SHORTS_OPTIONS: ShortsOptions = {
  count: 3,
  minSeconds: 30,
  maxSeconds: 60,
  vertical: true,
  focus: 'auto',
  language: 'ko',
};

interface Short extends SecondsRange {
  readonly sceneId: string;
  readonly name: string;
  readonly score: number;
  readonly reframe: ReframeKind;
}

export interface ShortsResult extends Pick<ClipSpeech, 'transcriptSource' | 'transcribeError'> {
  readonly shorts: readonly Short[];
  /** The earliest first, as the shorts are. */
  readonly candidates: readonly ShortCandidate[];
  readonly canvasChanged: boolean;
  /** Tells the user that there are fewer shorts than were asked for. */
  readonly shortfall: string | null;
}

export const FILM_GONE = '영상 파일을 찾을 수 없어요';

const VERTICAL_CANVAS = { width: 1080, height: 1920 };
const LOUDNESS_STEP_SECONDS = 0.5;
const SHORTEST_CAPTION_SECONDS = 0.3;

/** Makes a scene of each of the best stretches of a film. The film's own scene stays as it is. */
export async function buildShortsFromClip(
  input: ClipToolInput & {
    options?: ShortsOptions;
    onProgress?: (report: { step: string; ratio?: number }) => void;
  },
): Promise<ShortsResult> {
  const { editor, element: clip, options = DEFAULT_SHORTS_OPTIONS, onProgress = () => {} } = input;
  if (!isFilm(clip)) throw new Error('영상 클립을 골라야 해요');
  const { count, minSeconds, maxSeconds, vertical, focus, language } = options;
  const source = sourceOf(input);
  const totalSeconds = secondsOf(clip);
  const requireSameProject = guardOpen(editor, 'project');
  const hasAsset = () => editor.media.getAssets().some(({ id }) => id === clip.mediaId);
  const hadAsset = hasAsset();
  const requireFilm = () => {
    requireSameProject();
    if (hadAsset && !hasAsset()) throw new Error(FILM_GONE);
  };

  const onStep = (step: string) => onProgress({ step });
  const { cues, captions, ...speech } = await findClipSpeech({ editor, element: clip, language, onStep });
  requireFilm();
  onStep('소리 세기 재는 중…');
  const energy = await measureLoudness(clip, source);
  requireFilm();
  const idealSeconds = (minSeconds + maxSeconds) / 2;
  const candidates = findShortSegments({ ...options, cues, totalSeconds, energy, idealSeconds }).sort(
    byStart,
  );
  const shortfall =
    candidates.length < count
      ? `영상이 ${Math.round(totalSeconds)}초라 ${minSeconds}초 넘는 구간을 ${candidates.length}개만 만들 수 있어요`
      : null;

  const { width, height } = editor.project.getActive().settings.canvasSize;
  const canvasChanged = vertical && candidates.length > 0 && height <= width;
  if (canvasChanged) {
    await editor.project.updateSettings({
      settings: { canvasSize: VERTICAL_CANVAS, canvasSizeMode: 'preset' },
    });
  }

  const shorts: Short[] = [];
  for (const [index, { start, end, score, title }] of candidates.entries()) {
    const name = `숏폼 ${index + 1} · ${title}${score === 0 ? '' : ` (${score}점)`}`;
    const report = (doing: string, done: number) =>
      onProgress({ step: `${name} ${doing}`, ratio: (index + done) / candidates.length });
    report('준비 중…', 0);
    let short = { element: cutOut(clip, { start, end }), reframe: 'none' as ReframeKind };
    if (vertical && source) {
      const onSearch = (progress: number) => {
        requireFilm();
        report(`— 얼굴 찾는 중 ${Math.round(100 * progress)}%`, progress);
      };
      const track = await trackFocus({ ...short, source, onProgress: onSearch }).catch(() => null);
      requireFilm();
      const canvas = editor.project.getActive().settings.canvasSize;
      short = track ? reframeShort({ ...short, track, canvas, focus }) : { ...short, reframe: 'center' };
    }
    report('넣는 중…', 0.9);
    const content = { name, element: short.element, captions: captionsWithin(captions, { start, end }) };
    const sceneId = await addScene(editor, content);
    shorts.push({ sceneId, name, start, end, score, reframe: short.reframe });
  }
  if (shorts[0]) {
    if (!isTyping()) await editor.scenes.switchToScene(shorts[0]);
    onProgress({ step: '끝', ratio: 1 });
  }
  return { ...speech, shorts, candidates, canvasChanged, shortfall };
}

async function measureLoudness(
  clip: VideoElement,
  source: ClipSource | undefined,
): Promise<LoudnessSample[]> {
  const summary = await readClipSummary(clip, source);
  if (!summary) return [];
  const { amplitudes, sampleRate, bucketSize } = summary;
  return Array.from({ length: Math.ceil(secondsOf(clip) / LOUDNESS_STEP_SECONDS) }, (_, index) => {
    const time = index * LOUDNESS_STEP_SECONDS;
    const value = Math.floor((toSourceSeconds(clip, time) * sampleRate) / bucketSize);
    const bucket = clamp({ value, min: 0, max: amplitudes.length - 1 });
    return { time, level: Math.min(1, amplitudes[bucket] ?? 0) };
  });
}

/** A fresh clip of the range, which keeps how the film plays, its colours and what its mosaic hides. */
function cutOut(clip: VideoElement, range: SecondsRange): VideoElement {
  const { id, mediaId, name, sourceDuration, retime, reversed, freezeSourceTime } = clip;
  const { from, to } = toSpan(range, clip);
  const fresh = buildElementFromMedia({
    mediaId,
    mediaType: 'video',
    name,
    startTime: 0,
    duration: to - from,
  });
  const colors = Object.entries(clip.params).filter(([key]) => key.startsWith('color.'));
  return {
    ...(fresh as Omit<VideoElement, 'id'>),
    ...getTrimsOfPart({ element: clip, from, to }),
    ...{ id, sourceDuration, retime, reversed, freezeSourceTime },
    params: { ...fresh.params, ...Object.fromEntries(colors), ...keepHidden(clip) },
  };
}

/** A short shows the film without its crop, by which the mosaic was placed. */
function keepHidden(clip: VideoElement): ElementParams {
  const mosaic = readUncroppedMosaic(clip);
  if (!mosaic) return {};
  const values = Object.entries(mosaic).map(([key, value]) => [`mosaic.${key}`, value]);
  return { 'mosaic.enabled': true, ...Object.fromEntries(values) };
}

const captionsWithin = (captions: readonly Cue[], range: SecondsRange): CaptionChunk[] =>
  captions.flatMap(({ text, ...caption }) => {
    const start = Math.max(range.start, caption.start);
    const seconds = Math.min(range.end, caption.end) - start;
    if (seconds < TOUCH_SECONDS) return [];
    return { text, startTime: start - range.start, duration: Math.max(SHORTEST_CAPTION_SECONDS, seconds) };
  });

/** The open scene stays open: someone may be typing in it. */
function addScene(
  { project, scenes }: Editor,
  { name, element, captions }: { name: string; element: VideoElement; captions: readonly CaptionChunk[] },
): Promise<string> {
  const { canvasSize } = project.getActive().settings;
  const captionTrack = buildCaptionTrack({ captions, canvasSize });
  const main = withElements(buildMainTrack(), [{ ...element, id: generateUUID() }]);
  return scenes.createScene({
    name,
    tracks: { overlay: captionTrack ? [captionTrack] : [], main, audio: [] },
  });
}
