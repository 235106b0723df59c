import { mapShared } from '../lib/map-shared.ts';
import { joinSpans, type Span } from '../lib/spans.ts';
import type { TrackElement } from '../model/elements/types.ts';
import {
  getDisplayTracks,
  getSceneElements,
  mapSceneTracks,
  withElements,
} from '../model/project/scene-tracks.ts';
import { getElementEnd } from '../model/project/tracks.ts';
import type { SceneTracks } from '../model/project/types.ts';
import type { MediaTime } from '../model/time/types.ts';
import { haveRoom } from '../model/timeline/room.ts';
import { followFilms } from '../model/timeline/separated-sounds.ts';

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
  const closed = mapSceneTracks({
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
  return takeSoundsBack({ before, after, closed });
}

/**
 * Films that made way for others, and go back, have the sounds back that they took along. Where one has no room, a track
 * stands as it keeps the most of them with their films: as it was before the edit, or with its own gaps closed.
 */
function takeSoundsBack({ before, after, closed }: Record<'before' | 'after' | 'closed', SceneTracks>) {
  if (closed.main === after.main) return closed;
  const oldStarts = getStarts(before);
  const newStarts = getStarts(closed);
  const isPushed = ({ id, startTime }: TrackElement) => startTime > (oldStarts.get(id) ?? startTime);
  const planned = new Map(after.audio.map((track) => [track.id, track.elements]));
  return mapSceneTracks({
    tracks: closed,
    update: (track) => {
      const elements: Elements = planned.get(track.id) ?? [];
      const wanted = followFilms({
        films: after.main.elements,
        clips: elements.filter(isPushed),
        newStarts,
      });
      if (wanted.size === 0) return track;
      const placeAt = (starts: ReadonlyMap<string, MediaTime>) =>
        mapShared(elements, (one) => {
          const startTime = (wanted.has(one.id) ? starts.get(one.id) : undefined) ?? one.startTime;
          return startTime === one.startTime ? one : { ...one, startTime };
        });
      const isWithFilm = ({ id, startTime }: TrackElement) => wanted.get(id) === startTime;
      const countWithFilms = (clips: Elements) => clips.filter(isWithFilm).length;
      const [best = track.elements] = [placeAt(wanted), placeAt(oldStarts), track.elements]
        .filter(haveRoom)
        .toSorted((a, b) => countWithFilms(b) - countWithFilms(a));
      return withElements(track, best);
    },
  });
}

const getStarts = (tracks: SceneTracks) =>
  new Map(getSceneElements({ tracks }).map(({ id, startTime }) => [id, startTime]));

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
