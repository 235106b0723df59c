import { joinSpans, type Span } from '../lib/spans.ts';
import type { TrackElement } from '../model/elements/types.ts';
import { getDisplayTracks, mapSceneTracks, withElements } from '../model/project/scene-tracks.ts';
import { getElementEnd } from '../model/project/tracks.ts';
import type { SceneTracks } from '../model/project/types.ts';
import type { MediaTime } from '../model/time/types.ts';

type Elements = readonly TrackElement[];

const spanOf = (element: TrackElement): Span => ({
  from: element.startTime,
  to: getElementEnd(element),
});

/**
 * Ripple editing: on every track, later clips move up into the room that an edit left empty.
 *
 *     before   [ A ][ B ]    [ C ]
 *     after    [ A ]         [ C ]       B was deleted
 *     closed   [ A ]    [ C ]            C follows by the length of B
 */
export function closeGaps({ before, after }: { before: SceneTracks; after: SceneTracks }): SceneTracks {
  const elementsBefore = new Map(
    getDisplayTracks({ tracks: before }).map(({ id, elements }) => [id, elements]),
  );
  let present: ReadonlySet<string> | undefined;
  const isDeleted = ({ id }: TrackElement) => {
    present ??= new Set(
      getDisplayTracks({ tracks: after }).flatMap((track) => track.elements.map(({ id }) => id)),
    );
    return !present.has(id);
  };
  return mapSceneTracks({
    tracks: after,
    update: (track) => {
      const earlier: Elements = elementsBefore.get(track.id) ?? track.elements;
      if (earlier === track.elements) return track;
      // From the last gap to the first: a clip beyond several gaps moves by all of them.
      return withElements(
        track,
        findGaps(earlier, track.elements, isDeleted).reduceRight<Elements>(closeGap, track.elements),
      );
    },
  });
}

interface Gap extends Span {
  /** The next clip that the edit itself has moved up: it and those behind it follow no more. */
  readonly end: number;
  /** By how much the edit has pushed on the clips behind it, to insert others before them: they only go back. */
  readonly push: MediaTime;
}

/** What the clips of a track left empty, except where another clip has arrived; in order of time. */
function findGaps(
  before: Elements,
  after: Elements,
  isDeleted: (element: TrackElement) => boolean,
): readonly Gap[] {
  const old = new Map(before.map(({ id, startTime }) => [id, startTime]));
  const kept = new Map(after.map((element) => [element.id, element]));
  const vacated = before.flatMap((element): Span[] => {
    const now = kept.get(element.id);
    if (!now) return isDeleted(element) ? [spanOf(element)] : [];
    return [{ from: getElementEnd(now), to: getElementEnd(element) }];
  });
  const arrived = after.filter(({ id, startTime }) => startTime < (old.get(id) ?? Number.POSITIVE_INFINITY));
  const filled = joinSpans(arrived.map(spanOf).filter(isNotEmpty));
  const gaps = joinSpans(vacated.filter(isNotEmpty)).flatMap((span) =>
    filled.filter(({ from, to }) => from < span.to && span.from < to).reduce(cutOut, [span]),
  );
  const moves = after.flatMap(({ id, startTime: to }): Span[] => {
    const from = old.get(id) ?? to;
    return from === to ? [] : [{ from, to }];
  });
  return gaps.map((gap) => {
    const later = moves.filter(({ from }) => from >= gap.to);
    const movedUp = later.filter(({ from, to }) => to < from);
    return {
      ...gap,
      end: Math.min(...movedUp.map(({ to }) => to)),
      push: Math.max(0, ...later.map(({ from, to }) => to - from)),
    };
  });
}

const isNotEmpty = ({ from, to }: Span) => from < to;

const cutOut = (spans: readonly Span[], hole: Span): readonly Span[] =>
  spans.flatMap(({ from, to }) =>
    [
      { from, to: Math.min(to, hole.from) },
      { from: Math.max(from, hole.to), to },
    ].filter(isNotEmpty),
  );

/** Later clips move no farther than there is room: other clips may stand within the gap. */
function closeGap(elements: Elements, gap: Gap): Elements {
  const follows = ({ startTime }: TrackElement) => startTime >= gap.to && startTime < gap.end;
  let lastStaying = 0;
  let firstMoving = Number.POSITIVE_INFINITY;
  for (const element of elements) {
    if (element.startTime < gap.to) lastStaying = Math.max(lastStaying, getElementEnd(element));
    else if (follows(element)) firstMoving = Math.min(firstMoving, element.startTime);
  }
  const shift = Math.min(gap.push || gap.to - gap.from, firstMoving - lastStaying);
  if (shift <= 0) return elements;
  return elements.map((element) =>
    follows(element) ? { ...element, startTime: element.startTime - shift } : element,
  );
}
