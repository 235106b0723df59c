import { TracksCommand } from '../editor/command.ts';
import { clamp } from '../lib/numbers.ts';
import { generateUUID } from '../lib/uuid.ts';
import { splitAnimationsAtTime } from '../model/animation/split.ts';
import type { ElementAnimations } from '../model/animation/types.ts';
import { isRetimableElement } from '../model/elements/kinds.ts';
import { getTrimsOfPart } from '../model/elements/source-span.ts';
import type { ElementRef, TrackElement } from '../model/elements/types.ts';
import { applyElementUpdate } from '../model/elements/update.ts';
import {
  findElementInSceneTracks,
  getDisplayTracks,
  mapSceneTracks,
  updateTrackInSceneTracks,
  withElements,
} from '../model/project/scene-tracks.ts';
import { getElementEnd } from '../model/project/tracks.ts';
import type { SceneTracks, TimelineTrack } from '../model/project/types.ts';
import { mediaTimeFromSeconds, TICKS_PER_SECOND } from '../model/time/media-time.ts';
import type { MediaTime } from '../model/time/types.ts';
import { reanchorTailFade } from '../model/timeline/edge-fades.ts';
import { type SecondsRange, secondsOf, TOUCH_SECONDS, toSourceSeconds } from './clip-time.ts';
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
  const animations = sliceAnimations(element, { from: 0, to: element.duration }, spans);
  const { transitionOut: _lost, ...common } = { transitionOut: undefined, ...element };
  let end = element.startTime;
  return spans.map(({ from, to }, index) => {
    const startTime = end;
    end += to - from;
    return {
      ...common,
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

/** Puts its pieces in a clip's place; the later clips of its track follow by the time that is left out. */
function cutClip(tracks: SceneTracks, ref: ElementRef, keptRanges: readonly SecondsRange[]): SceneTracks {
  const element = findElementInSceneTracks({ tracks, ...ref });
  const pieces = element ? buildKeptPieces({ element, keptRanges }) : [];
  const last = pieces.at(-1);
  if (!element || !last || last.duration === element.duration) return tracks;
  const end = getElementEnd(element);
  const removed = end - getElementEnd(last);
  const follow = (other: TrackElement) =>
    removed > 0 && other.startTime >= end ? { ...other, startTime: other.startTime - removed } : other;
  return updateTrackInSceneTracks({
    tracks,
    trackId: ref.trackId,
    update: (track) =>
      withElements(
        track,
        track.elements.flatMap((other) => (other === element ? pieces : follow(other))),
      ),
  });
}

const secondsBetween = (from: TrackElement, to: TrackElement) =>
  (to.startTime - from.startTime) / TICKS_PER_SECOND;

/** Whether one is the sound of the other: both play the same moments of one file together. */
function playsAlong(clip: TrackElement, other: TrackElement): boolean {
  if (!isRetimableElement(clip) || !isRetimableElement(other) || clip.type === other.type) return false;
  if (!('mediaId' in clip && 'mediaId' in other) || clip.mediaId !== other.mediaId) return false;
  if (other.startTime >= getElementEnd(clip) || getElementEnd(other) <= clip.startTime) return false;
  return [0, secondsOf(clip)].every((time) => {
    const offset = toSourceSeconds(clip, time) - toSourceSeconds(other, time + secondsBetween(other, clip));
    return Math.abs(offset) < TOUCH_SECONDS;
  });
}

const isCaptionTrack = ({ type, elements }: TimelineTrack) =>
  type === 'text' && elements.some(({ name }) => /^Caption \d/.test(name));

/**
 * Takes the time that a clip has lost out of the tracks that go with it. Texts on the film itself do, and captions of
 * any clip; music and other pictures stay.
 */
function cutAlong(input: {
  tracks: SceneTracks;
  trackId: string;
  /** As it was. */
  clip: TrackElement;
  keptRanges: readonly SecondsRange[];
}): SceneTracks {
  const { tracks, trackId, clip, keptRanges } = input;
  const hasItsSound = ({ elements }: TimelineTrack) => elements.some((other) => playsAlong(clip, other));
  const withSound = getDisplayTracks({ tracks })
    .filter(({ id }) => id !== trackId)
    .filter(hasItsSound);
  const isFilm = [trackId, ...withSound.map(({ id }) => id)].includes(tracks.main.id);

  const spans = keptRanges.map((range) => toSpan(range, clip));
  const cuts = invertRanges({ ranges: keptRanges, totalSeconds: secondsOf(clip) });
  const timeAfter = (time: MediaTime): MediaTime => {
    const clipTime = time - clip.startTime;
    if (clipTime <= 0) return time;
    const kept = spans.map(({ from, to }) => clamp({ value: clipTime, min: from, max: to }) - from);
    return clip.startTime + kept.reduce((sum, part) => sum + part, Math.max(0, clipTime - clip.duration));
  };
  const cut = (element: TrackElement): TrackElement[] => {
    const startTime = timeAfter(element.startTime);
    const duration = timeAfter(getElementEnd(element)) - startTime;
    if (duration === element.duration) {
      return startTime === element.startTime ? [element] : [{ ...element, startTime }];
    }
    if (duration <= 0) return [];
    if (isRetimableElement(element)) {
      const offset = secondsBetween(element, clip);
      const ranges = cuts.map(({ start, end }) => ({ start: start + offset, end: end + offset }));
      return buildKeptPieces({
        element: { ...element, startTime },
        keptRanges: invertRanges({ ranges, totalSeconds: secondsOf(element) }),
      });
    }
    const animations =
      element.animations &&
      reanchorTailFade({
        ...element,
        animations: element.animations,
        oldDuration: element.duration,
        newDuration: duration,
      });
    return [applyElementUpdate({ element, patch: { startTime, duration, animations } })];
  };
  return mapSceneTracks({
    tracks,
    update: (track) => {
      const goesAlong = withSound.includes(track) || (isFilm ? track.type === 'text' : isCaptionTrack(track));
      return goesAlong && track.id !== trackId ? withElements(track, track.elements.flatMap(cut)) : track;
    },
  });
}

export class RemoveSilenceCommand extends TracksCommand<
  ElementRef & { keptRanges: readonly SecondsRange[] }
> {
  protected override result = { hasClosedGaps: true };

  protected change(tracks: SceneTracks): SceneTracks {
    const clip = findElementInSceneTracks({ tracks, ...this.input });
    const cut = cutClip(tracks, this.input, this.input.keptRanges);
    return clip && cut !== tracks ? cutAlong({ ...this.input, tracks: cut, clip }) : cut;
  }
}

export class SplitScenesCommand extends TracksCommand<ElementRef & { ranges: readonly SecondsRange[] }> {
  protected change(tracks: SceneTracks): SceneTracks {
    return cutClip(tracks, this.input, this.input.ranges);
  }
}
