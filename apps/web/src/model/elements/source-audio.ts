/** A film's own sound: heard with the film, or separated into an audio clip. */
import { cloneAnimations } from '../animation/keyframes.ts';
import { findElementInSceneTracks, mapSceneElements } from '../project/scene-tracks.ts';
import { getElementEnd, spansOverlap } from '../project/tracks.ts';
import type { MediaAsset, SceneTracks } from '../project/types.ts';
import { TICKS_PER_SECOND } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';
import { DEFAULTS } from './defaults.ts';
import { hasMediaId, isRetimableElement, isStillFrame } from './kinds.ts';
import { findMediaAsset } from './queries.ts';
import { getSourceTimeAtClipTime } from './retime.ts';
import type {
  ElementRef,
  RetimableElement,
  TrackElement,
  UploadAudioElement,
  VideoElement,
} from './types.ts';

export type SourceAudioAction = 'extract' | 'unlink' | 'recover';

export const SOURCE_AUDIO_ACTION_LABELS: Readonly<Record<SourceAudioAction, string>> = {
  extract: '오디오 분리',
  unlink: '오디오 연결 해제',
  recover: '오디오 되돌리기',
};

type Asset = Pick<MediaAsset, 'hasAudio'> | null | undefined;

export const isSourceAudioSeparated = ({ element }: { element: TrackElement }): boolean =>
  'isSourceAudioEnabled' in element && element.isSourceAudioEnabled === false;

export const canExtractSourceAudio = (element: TrackElement, asset: Asset): element is VideoElement =>
  element.type === 'video' && !isSourceAudioSeparated({ element }) && hasSound(asset);

/** A still has no sound: it would repeat that of the clip after it, and run past the end of its file. */
const canToggleSourceAudio = (element: TrackElement, asset: Asset): boolean =>
  element.type === 'video' &&
  !isStillFrame(element) &&
  (isSourceAudioSeparated({ element }) || canExtractSourceAudio(element, asset));

export const doesElementHaveEnabledAudio = (input: { element: TrackElement; mediaAsset: Asset }): boolean =>
  input.element.type === 'audio' || (hasSound(input.mediaAsset) && !isSourceAudioSeparated(input));

/** Only a false `hasAudio` means a silent film. */
const hasSound = (asset: Asset) => Boolean(asset) && asset?.hasAudio !== false;

/** The sound of a film as a clip of its own, exactly as it was heard in the film. */
export function buildSeparatedAudioElement(input: {
  sourceElement: VideoElement;
}): Omit<UploadAudioElement, 'id'> {
  const { mediaId, name, duration, startTime, trimStart, trimEnd, ...film } = input.sourceElement;
  const { volume, muted } = film.params;
  const volumeChannel = film.animations?.volume;
  const animations = cloneAnimations({
    animations: volumeChannel && { volume: volumeChannel },
    shouldRegenerateKeyframeIds: true,
  });
  return {
    type: 'audio',
    sourceType: 'upload',
    mediaId,
    name,
    duration,
    startTime,
    trimStart,
    trimEnd,
    sourceDuration: film.sourceDuration,
    params: {
      volume: typeof volume === 'number' ? volume : DEFAULTS.element.volume,
      muted: muted === true,
    },
    ...(film.retime && { retime: film.retime }),
    ...(film.reversed && { reversed: true }),
    ...(animations && { animations }),
  };
}

/** A separated sound may have been moved a little, to fit the lips. */
export const LIP_SYNC: MediaTime = TICKS_PER_SECOND / 2;

function getSourceTime(clip: RetimableElement, time: MediaTime): number {
  const [clipTime, retime] = [time - clip.startTime, clip.retime];
  return (
    clip.trimStart +
    getSourceTimeAtClipTime({ clipTime: clip.reversed ? clip.duration - clipTime : clipTime, retime })
  );
}

/** Whether one is the sound of the other: a film and a sound that play the same moments of one file together. */
export function isHeardWith(clip: TrackElement, other: TrackElement): boolean {
  if (!spansOverlap(clip, other)) return false;
  if (!isRetimableElement(clip) || !isRetimableElement(other) || clip.type === other.type) return false;
  if (!hasMediaId(clip) || !hasMediaId(other) || clip.mediaId !== other.mediaId) return false;
  return [clip.startTime, getElementEnd(clip)].every(
    (time) => Math.abs(getSourceTime(clip, time) - getSourceTime(other, time)) < LIP_SYNC,
  );
}

/** The audio clip that was separated from a film and still moves with it. */
export function findLinkedAudio(input: {
  tracks: SceneTracks;
  element: TrackElement;
}): UploadAudioElement | null {
  const { tracks, element: film } = input;
  if (film.type !== 'video' || !film.groupId) return null;
  const isLinked = (one: TrackElement): one is UploadAudioElement =>
    one.type === 'audio' &&
    one.sourceType === 'upload' &&
    one.groupId === film.groupId &&
    one.mediaId === film.mediaId;
  return tracks.audio.flatMap((track) => track.elements).find(isLinked) ?? null;
}

function sourceAudioAction(input: { tracks: SceneTracks; element: TrackElement }): SourceAudioAction | null {
  if (input.element.type !== 'video') return null;
  if (!isSourceAudioSeparated(input)) return 'extract';
  return findLinkedAudio(input) ? 'unlink' : 'recover';
}

/** Which clip the source-audio button works on: a film selected together with its linked audio is the film. */
function audioActionTarget(input: {
  tracks: SceneTracks;
  selection: readonly ElementRef[];
}): ElementRef | null {
  const { tracks, selection } = input;
  const [first, second] = selection;
  if (selection.length === 1) return first ?? null;
  if (selection.length !== 2 || !first || !second) return null;
  const isFilmOf = (film: ElementRef, other: ElementRef) => {
    const element = findElementInSceneTracks({ tracks, ...film });
    return element !== null && findLinkedAudio({ tracks, element })?.id === other.elementId;
  };
  if (isFilmOf(first, second)) return first;
  return isFilmOf(second, first) ? second : null;
}

/** What the source-audio button would do now, and to which film; null when there is nothing to do. */
export function findSourceAudioToggle(input: {
  tracks: SceneTracks;
  selection: readonly ElementRef[];
  mediaAssets: readonly MediaAsset[];
}): { readonly target: ElementRef; readonly action: SourceAudioAction } | null {
  const { tracks, mediaAssets } = input;
  const target = audioActionTarget(input);
  const element = target && findElementInSceneTracks({ tracks, ...target });
  const action = element && sourceAudioAction({ tracks, element });
  if (!target || !action || !canToggleSourceAudio(element, findMediaAsset({ element, mediaAssets })))
    return null;
  return { target, action };
}

export const removeGroupFromTracks = (input: { tracks: SceneTracks; groupId: string }): SceneTracks =>
  mapSceneElements({
    tracks: input.tracks,
    update: (element) => {
      if (element.groupId !== input.groupId) return element;
      const { groupId: _left, ...rest } = element;
      return rest;
    },
  });
