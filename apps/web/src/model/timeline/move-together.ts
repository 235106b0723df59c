/** Several clips that are dragged sideways: they keep their rows and distances, and go as far as they can together. */
import { isHeardWith } from '../elements/source-audio.ts';
import type { TrackElement } from '../elements/types.ts';
import { getDisplayTracks } from '../project/scene-tracks.ts';
import type { SceneTracks, TimelineTrack } from '../project/types.ts';
import type { MediaTime } from '../time/types.ts';
import { candidateStarts, findGaps, fitsGap, planRippleInsert, type Span } from './room.ts';

interface Member {
  readonly trackId: string;
  readonly elementId: string;
  readonly duration: MediaTime;
  readonly timeOffset: MediaTime;
}

/** The clips of a row: those that are dragged, and the others. */
interface Row {
  readonly track: TimelineTrack;
  readonly members: readonly Member[];
  readonly neighbors: readonly TrackElement[];
}

type Starts = ReadonlyMap<string, MediaTime>;

const spansAt = (members: readonly Member[], anchorStart: MediaTime): Span[] =>
  members.map(({ timeOffset, duration }) => ({ startTime: anchorStart + timeOffset, duration }));

function fitBetween(spans: readonly Span[], others: readonly Span[]): boolean {
  const gaps = findGaps(others);
  return spans.every((span) => fitsGap(gaps, span));
}

const haveRoom = (rows: readonly Row[], anchorStart: MediaTime, pushed: Starts): boolean =>
  rows.every(({ members, neighbors }) => {
    const staying = neighbors.filter(({ id }) => !pushed.has(id));
    const aside = neighbors.flatMap(({ id, duration }) => {
      const startTime = pushed.get(id);
      return startTime === undefined ? [] : [{ startTime, duration }];
    });
    return fitBetween(aside, staying) && fitBetween(spansAt(members, anchorStart), [...staying, ...aside]);
  });

/**
 * Pushes later clips of the main track on, and their separated sounds with them, until the members there have room:
 * behind the first of them, or behind the last where what follows doesn't fit between.
 */
function insertOnMainTrack(rows: readonly Row[], main: TimelineTrack, wanted: MediaTime) {
  const { members = [], neighbors = [] } = rows.find(({ track }) => track === main) ?? {};
  const first = Math.min(...members.map(({ timeOffset }) => timeOffset));
  const ends = findGaps(spansAt(members, -first)).map(({ start }) => start);
  const sounds = rows.flatMap((row) => (row.track.type === 'audio' ? row.neighbors : []));
  for (const duration of members.length > 0 ? new Set([Math.min(...ends), Math.max(...ends)]) : []) {
    const { start, shifts } = planRippleInsert({ wanted: wanted + first, duration, neighbors });
    const pushed = new Map(shifts.map(({ id, newStartTime }) => [id, newStartTime]));
    const films = neighbors.filter(({ id }) => pushed.has(id));
    for (const sound of sounds) {
      const film = films.find((one) => isHeardWith(one, sound));
      if (film) pushed.set(sound.id, sound.startTime + (pushed.get(film.id) ?? 0) - film.startTime);
    }
    const anchorStart = start - first;
    if (haveRoom(rows, anchorStart, pushed)) return { anchorStart, pushed };
  }
  return null;
}

/** From the wanted start back towards the present one, until every member has room. */
function stepBack(rows: readonly Row[], present: MediaTime, wanted: MediaTime): MediaTime {
  let nearest = wanted;
  for (const { members, neighbors } of rows) {
    for (const { timeOffset, duration } of members) {
      const starts = candidateStarts({ start: nearest + timeOffset, duration, neighbors });
      const isOnTheWay = (start: MediaTime) => (start - present) * (start - nearest) <= 0;
      nearest = starts.map((start) => start - timeOffset).find(isOnTheWay) ?? present;
    }
  }
  return nearest === wanted ? wanted : stepBack(rows, present, nearest);
}

/** Where the pressed clip, and the clips that are pushed aside, will start. */
export function moveTogether(input: {
  members: readonly Member[];
  tracks: SceneTracks;
  present: MediaTime;
  wanted: MediaTime;
}): { anchorStart: MediaTime; pushed: Starts } {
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
      pushed: new Map(),
    }
  );
}
