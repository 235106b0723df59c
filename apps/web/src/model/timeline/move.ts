/** Where dragged clips, and those they push aside, will stand. */
import { groupBy } from '../../lib/group-by.ts';
import { clamp } from '../../lib/numbers.ts';
import { generateUUID } from '../../lib/uuid.ts';
import type { ElementRef, ElementType, TrackElement } from '../elements/types.ts';
import { findElementInSceneTracks, getDisplayTracks } from '../project/scene-tracks.ts';
import { getTrackTypeForElementType } from '../project/tracks.ts';
import type { SceneTracks, TimelineTrack, TrackType } from '../project/types.ts';
import type { MediaTime } from '../time/types.ts';
import type { DropTarget } from './drop-target.ts';
import { makeWay, moveTogether } from './move-together.ts';
import { candidateStarts, findGaps, fitsGap, nearestTo, planRippleInsert } from './room.ts';
import { getTrackPlacementById, type TrackPlacement } from './rows.ts';
import { snapEdges, type TimelineSnapPoint } from './snapping.ts';

export interface MoveGroupMember {
  readonly trackId: string;
  readonly elementId: string;
  readonly elementType: ElementType;
  readonly duration: MediaTime;
  /** The clip's start minus that of the anchor. */
  readonly timeOffset: MediaTime;
  readonly trackSection: TrackPlacement['section'];
  readonly displayIndex: number;
}

/** The pressed clip and those that move with it; the pressed one comes first. */
export interface MoveGroup {
  readonly anchor: MoveGroupMember;
  readonly members: readonly MoveGroupMember[];
}

export interface PlannedMove {
  readonly sourceTrackId: string;
  readonly targetTrackId: string;
  readonly elementId: string;
  readonly newStartTime: MediaTime;
}

export interface GroupMovePlan {
  /** The members, and the clips that they push aside. */
  readonly moves: readonly PlannedMove[];
  readonly createTracks: readonly { readonly id: string; readonly type: TrackType; readonly index: number }[];
  /** Only the members. */
  readonly targetSelection: readonly ElementRef[];
}

export type MoveTarget =
  | {
      readonly kind: 'newTracks';
      readonly anchorInsertIndex: number;
      readonly newTrackIds: readonly string[];
    }
  | { readonly kind: 'existingTrack'; readonly anchorTargetTrackId: string };

export function buildMoveGroup(input: {
  anchorRef: ElementRef;
  selectedElements: readonly ElementRef[];
  tracks: SceneTracks;
}): MoveGroup | null {
  const { anchorRef, selectedElements, tracks } = input;
  const anchorStart = findElementInSceneTracks({ tracks, ...anchorRef })?.startTime;
  if (anchorStart === undefined) return null;
  const refs = new Map([anchorRef, ...selectedElements].map((ref) => [ref.elementId, ref]));
  const members = [...refs.values()].flatMap(({ trackId, elementId }): MoveGroupMember[] => {
    const element = findElementInSceneTracks({ tracks, trackId, elementId });
    const placement = getTrackPlacementById({ tracks, trackId });
    if (!element || !placement) return [];
    return [
      {
        trackId,
        elementId,
        elementType: element.type,
        duration: element.duration,
        timeOffset: element.startTime - anchorStart,
        trackSection: placement.section,
        displayIndex: placement.displayIndex,
      },
    ];
  });
  const [anchor] = members;
  return anchor ? { anchor, members } : null;
}

/** The edge of any member may snap; the nearest point moves the whole group. */
export function snapGroupEdges(input: {
  group: MoveGroup;
  anchorStartTime: MediaTime;
  tracks: SceneTracks;
  playheadTime: MediaTime;
  zoomLevel: number;
}): { snappedAnchorStartTime: MediaTime; snapPoint: TimelineSnapPoint | null } {
  const { group, anchorStartTime, ...view } = input;
  const { time, snapPoint } = snapEdges({
    ...view,
    time: anchorStartTime,
    edges: group.members.flatMap(({ timeOffset, duration }) => [timeOffset, timeOffset + duration]),
    excludeElementIds: new Set(group.members.map(({ elementId }) => elementId)),
  });
  return { snappedAnchorStartTime: time, snapPoint };
}

interface MoveQuery {
  readonly group: MoveGroup;
  readonly tracks: SceneTracks;
  readonly anchorStartTime: MediaTime;
}

/** The anchor stands first among the members of its row. */
const inDisplayOrder = ({ members }: MoveGroup) =>
  members.toSorted((a, b) => a.displayIndex - b.displayIndex);

/** The anchor's earliest start: no member begins before 0. */
const getEarliestStart = ({ members }: MoveGroup): MediaTime =>
  Math.max(0, ...members.map(({ timeOffset }) => -timeOffset));

const moveTo = (
  { trackId, elementId, timeOffset }: MoveGroupMember,
  targetTrackId: string,
  anchorStart: MediaTime,
): PlannedMove => ({
  sourceTrackId: trackId,
  targetTrackId,
  elementId,
  newStartTime: anchorStart + timeOffset,
});

const toSelection = (moves: readonly PlannedMove[]): ElementRef[] =>
  moves.map(({ targetTrackId, elementId }) => ({ trackId: targetTrackId, elementId }));

/** Every row that the members come from gets a new one; sounds and pictures never share a place. */
function planOnNewTracks(
  { group, tracks, anchorStartTime }: MoveQuery,
  { anchorInsertIndex, newTrackIds }: Extract<MoveTarget, { kind: 'newTracks' }>,
): GroupMovePlan | null {
  const sounds = group.members.filter(({ trackSection }) => trackSection === 'audio').length;
  if (sounds > 0 && sounds < group.members.length) return null;
  const mainIndex = tracks.overlay.length;
  const firstIndex = clamp({
    value: anchorInsertIndex,
    min: sounds > 0 ? mainIndex + 1 : 0,
    max: sounds > 0 ? mainIndex + 1 + tracks.audio.length : mainIndex,
  });
  const anchorStart = Math.max(anchorStartTime, getEarliestStart(group));
  const rows = [...groupBy(inDisplayOrder(group), ({ displayIndex }) => displayIndex).values()].map(
    (members, offset) => ({ members, index: firstIndex + offset, id: newTrackIds[offset] ?? generateUUID() }),
  );
  const moves = rows.flatMap(({ members, id }) => members.map((member) => moveTo(member, id, anchorStart)));
  return {
    moves,
    createTracks: rows.flatMap(({ members: [first], id, index }) =>
      first ? [{ id, type: getTrackTypeForElementType(first), index }] : [],
    ),
    targetSelection: toSelection(moves),
  };
}

/** A member on the row it is to stand on, among the clips that do not move. */
interface Place {
  readonly member: MoveGroupMember;
  readonly track: TimelineTrack;
  readonly neighbors: readonly TrackElement[];
  readonly gaps: ReturnType<typeof findGaps>;
}

/** Every member takes a row of its own: from the anchor's on, the nearest of its kind upwards and downwards. */
function findPlaces({ group, tracks }: MoveQuery, anchorTrackId: string): Place[] | null {
  const memberIds = new Set(group.members.map(({ elementId }) => elementId));
  const places: Place[] = [];
  const claimRows = (members: readonly MoveGroupMember[], rows: readonly TimelineTrack[]) => {
    let next = 0;
    for (const member of members) {
      const type = getTrackTypeForElementType(member);
      const found = rows.findIndex((track, index) => index >= next && track.type === type);
      const track = rows[found];
      if (!track) return false;
      const neighbors = track.elements.filter(({ id }) => !memberIds.has(id));
      places.push({ member, track, neighbors, gaps: findGaps(neighbors) });
      next = found + 1;
    }
    return true;
  };
  const rows = getDisplayTracks({ tracks });
  const anchorRow = rows.findIndex(({ id }) => id === anchorTrackId);
  const members = inDisplayOrder(group);
  const anchorPlace = members.indexOf(group.anchor);
  const isPlaced =
    claimRows([group.anchor], rows.slice(anchorRow, anchorRow + 1)) &&
    claimRows(members.slice(0, anchorPlace).reverse(), rows.slice(0, anchorRow).reverse()) &&
    claimRows(members.slice(anchorPlace + 1), rows.slice(anchorRow + 1));
  return isPlaced ? places : null;
}

const areFree = (places: readonly Place[], anchorStart: MediaTime): boolean =>
  places.every(({ member: { timeOffset, duration }, gaps }) =>
    fitsGap(gaps, { startTime: anchorStart + timeOffset, duration }),
  );

/** Opens a gap on the main track by pushing its later clips on. */
function insertOnMainTrack({ member, track, neighbors }: Place, wanted: MediaTime) {
  const { timeOffset, duration } = member;
  const { start, shifts } = planRippleInsert({ wanted: wanted + timeOffset, duration, neighbors });
  const shifted = new Map(shifts.map(({ id, newStartTime }) => [id, newStartTime]));
  const settled = neighbors.map((one) => ({ ...one, startTime: shifted.get(one.id) ?? one.startTime }));
  const pushedAside = shifts.map(({ id, newStartTime }) => makeWay(track, { id, startTime: newStartTime }));
  const isFree = fitsGap(findGaps(settled), { startTime: start, duration });
  return { anchorStart: start - timeOffset, pushedAside, isFree };
}

function planOnExistingTracks(query: MoveQuery, anchorTrackId: string): GroupMovePlan | null {
  const places = findPlaces(query, anchorTrackId);
  if (!places) return null;
  const plan = (anchorStart: MediaTime, pushedAside: readonly PlannedMove[] = []): GroupMovePlan => {
    const moves = places.map(({ member, track }) => moveTo(member, track.id, anchorStart));
    return { moves: [...moves, ...pushedAside], createTracks: [], targetSelection: toSelection(moves) };
  };
  const wanted = Math.max(query.anchorStartTime, getEarliestStart(query.group));
  if (areFree(places, wanted)) return plan(wanted);

  const onMain = places.find(({ track }) => track === query.tracks.main);
  if (onMain) {
    const { anchorStart, pushedAside, isFree } = insertOnMainTrack(onMain, wanted);
    const others = places.filter((place) => place !== onMain);
    if (isFree && areFree(others, anchorStart)) return plan(anchorStart, pushedAside);
  }

  const free = places
    .filter(({ member }) => member.duration > 0)
    .flatMap(({ member: { timeOffset, duration }, neighbors }) =>
      candidateStarts({ start: wanted + timeOffset, duration, neighbors }).map((start) => start - timeOffset),
    )
    .toSorted(nearestTo(wanted))
    .find((anchorStart) => areFree(places, anchorStart));
  return free === undefined ? null : plan(free);
}

function planOnOwnTracks({ group, tracks, anchorStartTime }: MoveQuery): GroupMovePlan {
  const { anchor, members } = group;
  const wanted = Math.max(anchorStartTime, getEarliestStart(group));
  const present = findElementInSceneTracks({ tracks, ...anchor })?.startTime ?? wanted;
  const { anchorStart, pushedAside } = moveTogether({ members, tracks, present, wanted });
  const moves = members.map((member) => moveTo(member, member.trackId, anchorStart));
  return { moves: [...moves, ...pushedAside], createTracks: [], targetSelection: toSelection(moves) };
}

/** Null when the group cannot stand there. */
export function resolveGroupMove({
  target,
  ...query
}: MoveQuery & { target: MoveTarget }): GroupMovePlan | null {
  if (target.kind === 'newTracks') return planOnNewTracks(query, target);
  const { anchor, members } = query.group;
  const isSideways = target.anchorTargetTrackId === anchor.trackId;
  return isSideways && members.length > 1
    ? planOnOwnTracks(query)
    : planOnExistingTracks(query, target.anchorTargetTrackId);
}

/** Rows around the place of a new one, nearest first, the upper before the lower. */
function findTrackAround({ group, tracks }: MoveQuery, insertIndex: number): TimelineTrack | undefined {
  const type = getTrackTypeForElementType(group.anchor);
  const distance = (index: number) => Math.abs(index + 0.5 - insertIndex);
  return getDisplayTracks({ tracks })
    .map((track, index) => ({ track, index }))
    .toSorted((a, b) => distance(a.index) - distance(b.index) || a.index - b.index)
    .find(({ track }) => track.type === type)?.track;
}

/**
 * What letting go would do, and the target to mark with an insertion line: only a move that opens a row, or that has
 * no place at all, shows one.
 */
export function planElementMove(
  input: MoveQuery & { dropTarget: DropTarget; newTrackIds: readonly string[] },
): { plan: GroupMovePlan | null; shownTarget: DropTarget | null } {
  const { dropTarget, newTrackIds, ...query } = input;
  const { trackIndex, isNewTrack } = dropTarget;
  const onNewTracks = () =>
    resolveGroupMove({ ...query, target: { kind: 'newTracks', anchorInsertIndex: trackIndex, newTrackIds } });
  const onTrack = (track: TimelineTrack | undefined) =>
    track && resolveGroupMove({ ...query, target: { kind: 'existingTrack', anchorTargetTrackId: track.id } });
  const plan = isNewTrack
    ? (onNewTracks() ?? onTrack(findTrackAround(query, trackIndex)))
    : (onTrack(getDisplayTracks(query)[trackIndex]) ?? onNewTracks());
  return {
    plan: plan ?? null,
    shownTarget: isNewTrack || !plan ? { ...dropTarget, isNewTrack: true } : null,
  };
}

/** Whether the plan would leave any clip elsewhere than it is. */
export const changesTracks = ({ plan, tracks }: { plan: GroupMovePlan; tracks: SceneTracks }): boolean =>
  plan.createTracks.length > 0 ||
  plan.moves.some(
    ({ sourceTrackId, targetTrackId, elementId, newStartTime }) =>
      sourceTrackId !== targetTrackId ||
      findElementInSceneTracks({ tracks, trackId: sourceTrackId, elementId })?.startTime !== newStartTime,
  );
