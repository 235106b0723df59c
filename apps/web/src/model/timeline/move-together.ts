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

/** Makes room on the main track by pushing its later clips on, and their separated sounds with them. */
function insertOnMainTrack(rows: readonly Row[], main: TimelineTrack, wanted: MediaTime) {
  const { members = [], neighbors = [] } = rows.find(({ track }) => track === main) ?? {};
  const [first] = members.toSorted((a, b) => a.timeOffset - b.timeOffset);
  if (!first) return null;
  const { timeOffset, duration } = first;
  const { start } = planRippleInsert({ wanted: wanted + timeOffset, duration, neighbors });
  const anchorStart = start - timeOffset;
  const films = neighbors.filter(({ startTime }) => startTime >= start);
  const push = findPush(films, findGaps(spansAt(members, anchorStart)));
  const sounds = rows.flatMap((row) => (row.track.type === 'audio' ? row.neighbors : []));
  const follows = (sound: TrackElement) => films.some((film) => isHeardWith(film, sound));
  const clips = push > 0 ? [...films, ...sounds.filter(follows)] : [];
  const pushed = new Map(clips.map(({ id, startTime }) => [id, startTime + push]));
  return haveRoom(rows, anchorStart, pushed) ? { anchorStart, pushed } : null;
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
