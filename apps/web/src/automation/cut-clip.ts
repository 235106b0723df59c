import { TracksCommand } from '../editor/command.ts';
import { generateUUID } from '../lib/uuid.ts';
import { splitAnimationsAtTime } from '../model/animation/split.ts';
import type { ElementAnimations } from '../model/animation/types.ts';
import { getTrimsOfPart } from '../model/elements/source-span.ts';
import type { ElementRef, TrackElement } from '../model/elements/types.ts';
import {
  findElementInSceneTracks,
  updateTrackInSceneTracks,
  withElements,
} from '../model/project/scene-tracks.ts';
import { getElementEnd } from '../model/project/tracks.ts';
import type { SceneTracks } from '../model/project/types.ts';
import { mediaTimeFromSeconds } from '../model/time/media-time.ts';
import type { MediaTime } from '../model/time/types.ts';
import type { SecondsRange } from './clip-time.ts';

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

export class RemoveSilenceCommand extends TracksCommand<
  ElementRef & { keptRanges: readonly SecondsRange[] }
> {
  protected override result = { hasClosedGaps: true };

  protected change(tracks: SceneTracks): SceneTracks {
    return cutClip(tracks, this.input, this.input.keptRanges);
  }
}

export class SplitScenesCommand extends TracksCommand<ElementRef & { ranges: readonly SecondsRange[] }> {
  protected change(tracks: SceneTracks): SceneTracks {
    return cutClip(tracks, this.input, this.input.ranges);
  }
}
