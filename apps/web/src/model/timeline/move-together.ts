/** Several clips that are dragged sideways: they keep their rows and distances, and go as far as they can together. */
import type { TrackElement } from '../elements/types.ts';
import { getDisplayTracks } from '../project/scene-tracks.ts';
import type { SceneTracks, TimelineTrack } from '../project/types.ts';
import type { MediaTime } from '../time/types.ts';
import type { MoveGroupMember, PlannedMove } from './move.ts';
import { candidateStarts, findGaps, fitsGap, planRippleInsert, type Span } from './room.ts';
import { findSounds } from './separated-sounds.ts';

/** The clips of a row: those that are dragged, and the others. */
interface Row {
  readonly track: TimelineTrack;
  readonly members: readonly MoveGroupMember[];
  readonly neighbors: readonly TrackElement[];
}

interface Place {
  readonly anchorStart: MediaTime;
  readonly pushedAside: readonly PlannedMove[];
}

const spansAt = (members: readonly MoveGroupMember[], anchorStart: MediaTime): Span[] =>
  members.map(({ timeOffset, duration }) => ({ startTime: anchorStart + timeOffset, duration }));

function fitBetween(others: readonly Span[], spans: readonly Span[]): boolean {
  const gaps = findGaps(others);
  return spans.every((span) => fitsGap(gaps, span));
}

/** The least by which the clips must all move on to fit into the gaps, of which the last is endless. */
function findPush(clips: readonly Span[], gaps: ReturnType<typeof findGaps>): MediaTime {
  let push: MediaTime = 0;
  for (;;) {
    const at = ({ startTime, duration }: Span) => ({ startTime: startTime + push, duration });
    const blocked = clips.find((clip) => !fitsGap(gaps, at(clip)));
    const next = blocked && gaps.find(({ start }) => start > at(blocked).startTime);
    if (!next) return push;
    push = next.start - blocked.startTime;
  }
}

/** The move of a clip that makes way on its own track. */
export const makeWay = (
  { id: trackId }: TimelineTrack,
  { id: elementId, startTime: newStartTime }: Pick<TrackElement, 'id' | 'startTime'>,
): PlannedMove => ({ sourceTrackId: trackId, targetTrackId: trackId, elementId, newStartTime });

/** Pushes later clips of the main track on, and their separated sounds with them; null if these have no room. */
function insertOnMainTrack(rows: readonly Row[], main: TimelineTrack, wanted: MediaTime): Place | null {
  const { members = [], neighbors = [] } = rows.find(({ track }) => track === main) ?? {};
  const [first] = members.toSorted((a, b) => a.timeOffset - b.timeOffset);
  if (!first) return null;
  const { timeOffset, duration } = first;
  const { start } = planRippleInsert({ wanted: wanted + timeOffset, duration, neighbors });
  const anchorStart = start - timeOffset;
  const followers = neighbors.filter(({ startTime }) => startTime >= start);
  const push = findPush(followers, findGaps(spansAt(members, anchorStart)));
  const films = push > 0 ? followers : [];
  // A sound that was fitted to the lips may reach into the next film.
  const isLater = ({ startTime, duration }: TrackElement) => startTime + duration / 2 >= start;

  const settled = rows.map(({ track, members, neighbors }) => {
    const pushed = new Set(track === main ? films : findSounds(films, neighbors.filter(isLater)).keys());
    const staying = neighbors.filter((one) => !pushed.has(one));
    const aside = [...pushed].map((one) => ({ ...one, startTime: one.startTime + push }));
    return { track, members, staying, aside };
  });
  const haveRoom = settled.every(
    ({ members, staying, aside }) =>
      fitBetween(staying, aside) && fitBetween([...staying, ...aside], spansAt(members, anchorStart)),
  );
  if (!haveRoom) return null;
  const pushedAside = settled.flatMap(({ track, aside }) => aside.map((one) => makeWay(track, one)));
  return { anchorStart, pushedAside };
}

/** From the wanted start back towards the present one, until every member has room. */
function stepBack(rows: readonly Row[], present: MediaTime, wanted: MediaTime): MediaTime {
  let nearest = wanted;
  for (const { members, neighbors } of rows) {
    const gaps = findGaps(neighbors);
    for (const { timeOffset, duration } of members) {
      const start = nearest + timeOffset;
      if (fitsGap(gaps, { startTime: start, duration })) continue;
      const starts = candidateStarts({ start, duration, neighbors });
      const isOnTheWay = (start: MediaTime) => (start - present) * (start - nearest) <= 0;
      nearest = starts.map((start) => start - timeOffset).find(isOnTheWay) ?? present;
    }
  }
  return nearest === wanted ? wanted : stepBack(rows, present, nearest);
}

export function moveTogether(input: {
  members: readonly MoveGroupMember[];
  tracks: SceneTracks;
  /** Where the pressed clip starts, and where it is dragged to. */
  present: MediaTime;
  wanted: MediaTime;
}): Place {
  const { members, tracks, present, wanted } = input;
  const ids = new Set(members.map(({ elementId }) => elementId));
  const rows = getDisplayTracks({ tracks }).map((track) => ({
    track,
    members: members.filter(({ trackId }) => trackId === track.id),
    neighbors: track.elements.filter(({ id }) => !ids.has(id)),
  }));
  return (
    insertOnMainTrack(rows, tracks.main, wanted) ?? {
      anchorStart: stepBack(rows, present, wanted),
      pushedAside: [],
    }
  );
}
