import { TracksCommand } from '../editor/command.ts';
import { clamp } from '../lib/numbers.ts';
import { generateUUID } from '../lib/uuid.ts';
import { splitAnimationsAtTime } from '../model/animation/split.ts';
import type { ElementAnimations } from '../model/animation/types.ts';
import { isHeardWith } from '../model/elements/source-audio.ts';
import { getTrimsOfPart } from '../model/elements/source-span.ts';
import type { ElementRef, TrackElement } from '../model/elements/types.ts';
import { applyElementUpdate, withoutTransition } from '../model/elements/update.ts';
import {
  findElementInSceneTracks,
  findTrackInSceneTracks,
  mapSceneTracks,
  updateTrackInSceneTracks,
  withElements,
} from '../model/project/scene-tracks.ts';
import { getElementEnd, spansOverlap } from '../model/project/tracks.ts';
import type { SceneTracks, TimelineTrack } from '../model/project/types.ts';
import { mediaTimeFromSeconds, TICKS_PER_SECOND } from '../model/time/media-time.ts';
import type { MediaTime } from '../model/time/types.ts';
import { trimAnimations } from '../model/timeline/trim-animations.ts';
import { type SecondsRange, secondsOf } from './clip-time.ts';
import { invertRanges } from './sound/find-silence.ts';

interface Span {
  readonly from: MediaTime;
  readonly to: MediaTime;
}

/** Both ends are rounded, not the length: ranges that touch give spans that touch. */
export const toSpan = ({ start, end }: SecondsRange, { duration }: Pick<TrackElement, 'duration'>): Span => ({
  from: mediaTimeFromSeconds({ seconds: start }),
  to: Math.min(duration, mediaTimeFromSeconds({ seconds: end })),
});

/**
 * The ranges of a clip as clips, one right after the other. The first stays the clip it was.
 *
 *     clip     [ a |    | b |  | c ]
 *     pieces   [ a ][ b ][ c ]
 */
export function buildKeptPieces(input: {
  element: TrackElement;
  keptRanges: readonly SecondsRange[];
}): TrackElement[] {
  const { element, keptRanges } = input;
  const spans = keptRanges.map((range) => toSpan(range, element)).filter(({ from, to }) => from < to);
  // Trimmed to the pieces, so that an entrance begins with the first and an exit ends with the last.
  const whole = { from: spans[0]?.from ?? 0, to: spans.at(-1)?.to ?? 0 };
  const trimmed = { ...element, animations: trimAnimations(element, whole) };
  const animations = sliceAnimations(trimmed, whole, spans);
  let end = element.startTime;
  return spans.map(({ from, to }, index) => {
    const startTime = end;
    end += to - from;
    return {
      // The transition leads into the next clip.
      ...(index < spans.length - 1 ? withoutTransition(element) : element),
      ...getTrimsOfPart({ element, from, to }),
      id: index === 0 ? element.id : generateUUID(),
      startTime,
      duration: to - from,
      animations: animations[index],
    };
  });
}

type Animations = ElementAnimations | undefined;

/** The keys of each span within the whole. By halves: cut one by one, every key would be copied for every piece. */
function sliceAnimations(element: TrackElement, whole: Span, spans: readonly Span[]): Animations[] {
  const { animations } = element;
  const half = spans.length >> 1;
  const middle = spans[half];
  if (!animations || !middle) return spans.map(() => undefined);
  const time = middle.from > whole.from ? middle.from : middle.to;
  if (time === whole.to) return [animations];
  const { leftAnimations, rightAnimations } = splitAnimationsAtTime({
    animations,
    element,
    splitTime: time - whole.from,
  });
  const before = spans.filter(({ to }) => to <= time);
  return [
    ...sliceAnimations({ ...element, animations: leftAnimations }, { ...whole, to: time }, before),
    ...sliceAnimations(
      { ...element, animations: rightAnimations },
      { ...whole, from: time },
      spans.slice(before.length),
    ),
  ];
}

/**
 * Takes the time between its kept ranges out of a clip, and out of the tracks that go with it: those with the sound of
 * the film, its captions, and all texts when it is the main film. Music and other pictures stay.
 *
 *     film      [ a |    | b |  | c ][ next ]      [ a ][ b ][ c ][ next ]
 *     sound     [ a |    | b |  | c ][ next ]      [ a ][ b ][ c ][ next ]
 *     caption     [    ]  [ ]        [ ]             [ ] [ ]     [ ]
 */
function removeTime(
  tracks: SceneTracks,
  { keptRanges, ...ref }: ElementRef & { keptRanges: readonly SecondsRange[] },
): SceneTracks {
  const clip = findElementInSceneTracks({ tracks, ...ref });
  if (!clip) return tracks;
  const spans = invertRanges({ ranges: keptRanges, totalSeconds: secondsOf(clip) }).map((range) =>
    toSpan(range, clip),
  );
  const timeAfter = (time: MediaTime): MediaTime =>
    spans.reduce(
      (left, { from, to }) => left - clamp({ value: time - clip.startTime, min: from, max: to }) + from,
      time,
    );

  const row: readonly TrackElement[] = findTrackInSceneTracks({ tracks, ...ref })?.elements ?? [];
  const moving = row.filter(({ startTime }) => startTime >= clip.startTime);

  const cut = (element: TrackElement): TrackElement[] => {
    if (element === clip) return buildKeptPieces({ element, keptRanges });
    if (getElementEnd(element) <= clip.startTime) return [element];
    const startTime = timeAfter(element.startTime);
    const duration = timeAfter(getElementEnd(element)) - startTime;
    if (duration === element.duration) return [{ ...element, startTime }];
    if (duration === 0) return [];
    if (moving.some((one) => isHeardWith(one, element))) {
      // From the rounded spans, or a piece could reach into the next clip by a tick.
      const secondsAt = (time: MediaTime) => (clip.startTime + time - element.startTime) / TICKS_PER_SECOND;
      const ranges = spans.map(({ from, to }) => ({ start: secondsAt(from), end: secondsAt(to) }));
      return buildKeptPieces({
        element: { ...element, startTime },
        keptRanges: invertRanges({ ranges, totalSeconds: secondsOf(element) }),
      });
    }
    const trims = getTrimsOfPart({ element, from: 0, to: duration });
    const animations = trimAnimations(element, { from: 0, to: duration });
    return [applyElementUpdate({ element, patch: { ...trims, startTime, duration, animations } })];
  };

  const isOfFilm = ({ id, elements }: TimelineTrack) =>
    id === ref.trackId || elements.some((one) => moving.some((other) => isHeardWith(other, one)));
  const isMainFilm = isOfFilm(tracks.main);
  const isCaptionOfFilm = (text: TrackElement) =>
    /^Caption \d/.test(text.name) && row.some((one) => spansOverlap(one, text));
  // A voice may come in late; an insert near the end has none of the film's captions.
  const hasPlayed = (text: TrackElement) => clip.type === 'audio' && getElementEnd(text) <= clip.startTime;
  const goesAlong = (track: TimelineTrack) =>
    track.type === 'text'
      ? isMainFilm || track.elements.every((one) => isCaptionOfFilm(one) || hasPlayed(one))
      : isOfFilm(track);
  return mapSceneTracks({
    tracks,
    update: (track) => (goesAlong(track) ? withElements(track, track.elements.flatMap(cut)) : track),
  });
}

export class RemoveSilenceCommand extends TracksCommand<
  ElementRef & { keptRanges: readonly SecondsRange[] }
> {
  protected change(tracks: SceneTracks): SceneTracks {
    return removeTime(tracks, this.input);
  }
}

export class SplitScenesCommand extends TracksCommand<ElementRef & { ranges: readonly SecondsRange[] }> {
  protected change(tracks: SceneTracks): SceneTracks {
    const { trackId, elementId, ranges } = this.input;
    const split = (element: TrackElement) =>
      element.id === elementId ? buildKeptPieces({ element, keptRanges: ranges }) : [element];
    return updateTrackInSceneTracks({
      tracks,
      trackId,
      update: (track) => withElements(track, track.elements.flatMap(split)),
    });
  }
}
