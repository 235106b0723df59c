import type { TrackElement } from '../model/elements/types.ts';
import { getDisplayTracks, mapSceneTracks, withElements } from '../model/project/scene-tracks.ts';
import { getElementEnd } from '../model/project/tracks.ts';
import type { SceneTracks } from '../model/project/types.ts';
import type { MediaTime } from '../model/time/types.ts';

type Elements = readonly TrackElement[];

interface Interval {
  readonly start: MediaTime;
  readonly end: MediaTime;
}

const spanOf = (element: TrackElement): Interval => ({
  start: element.startTime,
  end: getElementEnd(element),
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

/** What the clips of a track left empty, except where a new clip has arrived; in order of time. */
function findGaps(
  before: Elements,
  after: Elements,
  isDeleted: (element: TrackElement) => boolean,
): readonly Interval[] {
  const old = new Set(before.map(({ id }) => id));
  const kept = new Map(after.map((element) => [element.id, element]));
  const vacated = before.flatMap((element): Interval[] => {
    const now = kept.get(element.id);
    if (!now) return isDeleted(element) ? [spanOf(element)] : [];
    return [{ start: getElementEnd(now), end: getElementEnd(element) }];
  });
  const arrived = after.filter(({ id }) => !old.has(id)).map(spanOf);
  return merge(arrived).reduce(cutOut, merge(vacated));
}

function merge(intervals: readonly Interval[]): readonly Interval[] {
  const merged: Interval[] = [];
  for (const { start, end } of intervals.filter(isNotEmpty).toSorted((a, b) => a.start - b.start)) {
    const last = merged.at(-1);
    if (last && start <= last.end) merged[merged.length - 1] = { ...last, end: Math.max(last.end, end) };
    else merged.push({ start, end });
  }
  return merged;
}

const isNotEmpty = ({ start, end }: Interval) => start < end;

const cutOut = (intervals: readonly Interval[], hole: Interval): readonly Interval[] =>
  intervals.flatMap(({ start, end }) =>
    [
      { start, end: Math.min(end, hole.start) },
      { start: Math.max(start, hole.end), end },
    ].filter(isNotEmpty),
  );

/** Later clips move no farther than there is room: other clips may stand within the gap. */
function closeGap(elements: Elements, gap: Interval): Elements {
  let lastStaying = 0;
  let firstMoving = Number.POSITIVE_INFINITY;
  for (const { start, end } of elements.map(spanOf)) {
    if (start < gap.end) lastStaying = Math.max(lastStaying, end);
    else firstMoving = Math.min(firstMoving, start);
  }
  const shift = Math.min(gap.end - gap.start, firstMoving - lastStaying);
  if (shift <= 0) return elements;
  return elements.map((element) =>
    element.startTime < gap.end ? element : { ...element, startTime: element.startTime - shift },
  );
}
