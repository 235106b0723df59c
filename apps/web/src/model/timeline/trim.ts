/** Dragging the edges of clips: how far they may go, and what they show then. */
import { clamp } from '../../lib/numbers.ts';
import type { ElementAnimations } from '../animation/types.ts';
import { isRetimableElement, isStillFrame } from '../elements/kinds.ts';
import { getTimelineDurationForSourceSpan } from '../elements/retime.ts';
import { getTrimsOfPart } from '../elements/source-span.ts';
import type { ElementRef, ElementUpdates, Retime, TrackElement } from '../elements/types.ts';
import { findTrackInSceneTracks } from '../project/scene-tracks.ts';
import { getElementEnd } from '../project/tracks.ts';
import type { SceneTracks } from '../project/types.ts';
import { getFrameDuration } from '../time/frame-rate.ts';
import { roundFrameTicks, roundMediaTime } from '../time/media-time.ts';
import type { FrameRate, MediaTime } from '../time/types.ts';
import { snapEdges, type TimelineSnapPoint } from './snapping.ts';
import { trimAnimations } from './trim-animations.ts';

export type TrimSide = 'left' | 'right';

/** A trimmed clip as it was when the drag began. */
export interface ResizeMember extends ElementRef {
  readonly startTime: MediaTime;
  readonly duration: MediaTime;
  readonly trimStart: MediaTime;
  readonly trimEnd: MediaTime;
  /** Missing where the clip can be as long as one likes. */
  readonly sourceDuration?: MediaTime;
  readonly retime?: Retime;
  readonly reversed?: boolean;
  readonly animations?: ElementAnimations;
  /** Where the neighbours on the same track end and begin. */
  readonly leftNeighborBound: MediaTime | null;
  readonly rightNeighborBound: MediaTime | null;
}

export interface TrimUpdate extends ElementRef {
  readonly patch: ElementUpdates;
}

export interface GroupResizeResult {
  /** By how much every edge moves. */
  readonly deltaTime: MediaTime;
  readonly updates: readonly TrimUpdate[];
}

/** The clips of the main track that stay attached to the trimmed one. */
export interface RippleTrimPlan {
  readonly trackId: string;
  readonly memberElementId: string;
  readonly followers: readonly TrackElement[];
}

/** Clips that are trimmed together bound each other too: their edges move, but they must not overlap. */
function buildMember(
  trackId: string,
  element: TrackElement,
  elements: readonly TrackElement[],
): ResizeMember {
  const { id, startTime, duration, trimStart, trimEnd } = element;
  const neighbors = elements.filter((one) => one !== element);
  const before = neighbors.map(getElementEnd).filter((time) => time <= startTime);
  const after = neighbors.map((one) => one.startTime).filter((time) => time >= getElementEnd(element));
  const source = isRetimableElement(element) && !isStillFrame(element) ? element : undefined;
  return {
    trackId,
    elementId: id,
    startTime,
    duration,
    trimStart,
    trimEnd,
    sourceDuration: source?.sourceDuration,
    retime: source?.retime,
    reversed: source?.reversed,
    animations: element.animations,
    leftNeighborBound: before.length > 0 ? Math.max(...before) : null,
    rightNeighborBound: after.length > 0 ? Math.min(...after) : null,
  };
}

export const buildResizeMembers = (input: {
  tracks: SceneTracks;
  refs: readonly ElementRef[];
}): ResizeMember[] =>
  input.refs.flatMap(({ trackId, elementId }) => {
    const elements: readonly TrackElement[] = findTrackInSceneTracks({ ...input, trackId })?.elements ?? [];
    const element = elements.find(({ id }) => id === elementId);
    return element ? [buildMember(trackId, element, elements)] : [];
  });

/** Only for a single clip of the main track whose successor touches its end. */
export function planRippleTrim(input: {
  tracks: SceneTracks;
  members: readonly ResizeMember[];
  side: TrimSide;
}): RippleTrimPlan | null {
  const { tracks, members, side } = input;
  const { id: trackId, elements } = tracks.main;
  const [member, ...others] = members.filter((one) => one.trackId === trackId);
  if (side === 'left' || !member || others.length > 0) return null;
  const fromTime = getElementEnd(member);
  const followers = elements
    .filter(({ id, startTime }) => id !== member.elementId && startTime >= fromTime)
    .toSorted((a, b) => a.startTime - b.startTime);
  return followers[0]?.startTime === fromTime
    ? { trackId, memberElementId: member.elementId, followers }
    : null;
}

/** The followers make room for a clip that ripples. */
export const releaseRightBound = (input: {
  members: readonly ResizeMember[];
  plan: RippleTrimPlan | null;
}): readonly ResizeMember[] =>
  input.members.map((member) =>
    member.elementId === input.plan?.memberElementId ? { ...member, rightNeighborBound: null } : member,
  );

/** How much longer the clip may become on this side. */
function getRoomToGrow(member: ResizeMember, side: TrimSide): number {
  const { startTime, leftNeighborBound, rightNeighborBound, sourceDuration, retime, reversed } = member;
  const room =
    side === 'left'
      ? startTime - (leftNeighborBound ?? 0)
      : (rightNeighborBound ?? Number.POSITIVE_INFINITY) - getElementEnd(member);
  if (sourceDuration === undefined) return room;
  const isSourceStart = (side === 'left') !== Boolean(reversed);
  const sourceSpan = isSourceStart ? member.trimStart : member.trimEnd;
  return Math.min(room, roundMediaTime({ time: getTimelineDurationForSourceSpan({ sourceSpan, retime }) }));
}

/** A bound that is reached holds exactly, also off the frame grid. */
function limitDelta(deltaTime: number, min: number, max: number, fps: FrameRate): MediaTime {
  if (deltaTime <= min) return min;
  if (deltaTime >= max) return max;
  return clamp({ value: roundFrameTicks({ ticks: deltaTime, fps }), min, max });
}

function trimMember(member: ResizeMember, side: TrimSide, delta: MediaTime): TrimUpdate {
  const { trackId, elementId, startTime, duration, animations } = member;
  const [from, to] = side === 'left' ? [delta, duration] : [0, duration + delta];
  const { trimStart, trimEnd } = getTrimsOfPart({ element: member, from, to });
  return {
    trackId,
    elementId,
    patch: {
      startTime: startTime + from,
      duration: to - from,
      trimStart: Math.max(0, trimStart),
      trimEnd: Math.max(0, trimEnd),
      ...(animations && { animations: trimAnimations(member, { from, to }) }),
    },
  };
}

/** Moves the edges of all members by one amount, as far as the tightest of them allows. */
export function computeGroupResize(input: {
  members: readonly ResizeMember[];
  side: TrimSide;
  deltaTime: number;
  fps: FrameRate;
}): GroupResizeResult {
  const { members, side, deltaTime, fps } = input;
  if (members.length === 0) return { deltaTime: 0, updates: [] };
  const frame = getFrameDuration({ fps });
  const growth = Math.min(...members.map((member) => Math.max(0, getRoomToGrow(member, side))));
  const loss = Math.min(...members.map(({ duration }) => Math.max(0, duration - frame)));
  const [min, max] = side === 'left' ? [-growth, loss] : [-loss, growth];
  const delta = limitDelta(deltaTime, min, max, fps) || 0; // never a negative zero
  return { deltaTime: delta, updates: members.map((member) => trimMember(member, side, delta)) };
}

/** Keeps the followers attached. */
export const rippleUpdates = (input: { plan: RippleTrimPlan | null; deltaTime: MediaTime }): TrimUpdate[] => {
  const { plan, deltaTime } = input;
  if (!plan || deltaTime === 0) return [];
  return plan.followers.map(({ id, startTime }) => ({
    trackId: plan.trackId,
    elementId: id,
    patch: { startTime: startTime + deltaTime },
  }));
};

/** Pulls the moving edge of one member to a point nearby, and the others with it. */
export function snapTrim(input: {
  members: readonly ResizeMember[];
  side: TrimSide;
  deltaTime: MediaTime;
  tracks: SceneTracks;
  playheadTime: MediaTime;
  zoomLevel: number;
}): { deltaTime: MediaTime; snapPoint: TimelineSnapPoint | null } {
  const { members, side, deltaTime, ...view } = input;
  const { time, snapPoint } = snapEdges({
    ...view,
    time: deltaTime,
    edges: members.map((member) => (side === 'left' ? member.startTime : getElementEnd(member))),
    excludeElementIds: new Set(members.map(({ elementId }) => elementId)),
  });
  return { deltaTime: time, snapPoint };
}

/** What the release commits: nothing when no edge moved. */
export function getTrimCommit(input: {
  result: GroupResizeResult;
  ripple: RippleTrimPlan | null;
  /** Ripple editing closes the gap behind a shortened clip itself; the followers must not move twice. */
  isRippleEnabled: boolean;
}): TrimUpdate[] {
  const { result, ripple, isRippleEnabled } = input;
  const { deltaTime, updates } = result;
  if (deltaTime === 0) return [];
  const isLeftToRipple = isRippleEnabled && deltaTime < 0;
  return isLeftToRipple ? [...updates] : [...updates, ...rippleUpdates({ plan: ripple, deltaTime })];
}
