/** Pulls what is dragged along the timeline to the edges, markers and keyframes nearby. */
import { getElementKeyframes } from '../animation/queries.ts';
import type { TrackElement } from '../elements/types.ts';
import { getDisplayTracks } from '../project/scene-tracks.ts';
import { getElementEnd } from '../project/tracks.ts';
import type { SceneTracks } from '../project/types.ts';
import type { MediaTime } from '../time/types.ts';
import { timelinePixelsToTicks } from './geometry.ts';
import type { Bookmark } from './types.ts';

export interface TimelineSnapPoint {
  readonly time: MediaTime;
  readonly type: 'element-start' | 'element-end' | 'playhead' | 'bookmark' | 'keyframe';
  /** Of clips and keyframes. */
  readonly elementId?: string;
  readonly trackId?: string;
}

export interface TimelineSnapResult {
  readonly snappedTime: MediaTime;
  readonly snapPoint: TimelineSnapPoint | null;
  /** Infinite when there was no point within reach. */
  readonly snapDistance: number;
}

interface ElementSource {
  tracks: SceneTracks;
  excludeElementIds?: ReadonlySet<string>;
}

/** Every move of the pointer goes through all clips, so no lists are made on the way. */
function listElementPoints(
  { tracks, excludeElementIds }: ElementSource,
  addPointsOf: (
    element: TrackElement,
    add: (time: MediaTime, type: TimelineSnapPoint['type']) => void,
  ) => void,
): TimelineSnapPoint[] {
  const points: TimelineSnapPoint[] = [];
  for (const { id: trackId, elements } of getDisplayTracks({ tracks })) {
    for (const element of elements) {
      const { id: elementId } = element;
      if (excludeElementIds?.has(elementId)) continue;
      addPointsOf(element, (time, type) => points.push({ time, type, elementId, trackId }));
    }
  }
  return points;
}

export const getElementEdgeSnapPoints = (source: ElementSource): TimelineSnapPoint[] =>
  listElementPoints(source, (element, add) => {
    add(element.startTime, 'element-start');
    add(getElementEnd(element), 'element-end');
  });

export const getAnimationKeyframeSnapPointsForTimeline = (source: ElementSource): TimelineSnapPoint[] =>
  listElementPoints(source, (element, add) => {
    for (const { time } of getElementKeyframes(element)) add(element.startTime + time, 'keyframe');
  });

export const getPlayheadSnapPoints = (input: { playheadTime: MediaTime }): TimelineSnapPoint[] => [
  { time: input.playheadTime, type: 'playhead' },
];

export const getBookmarkSnapPoints = (input: {
  bookmarks: readonly Bookmark[];
  excludeBookmarkTime?: MediaTime;
}): TimelineSnapPoint[] =>
  input.bookmarks
    .filter(({ time }) => time !== input.excludeBookmarkTime)
    .map(({ time }) => ({ time, type: 'bookmark' }));

/** Of equally near points the one listed first wins, so the order of the sources matters. */
export const buildTimelineSnapPoints = (input: {
  sources: readonly (() => readonly TimelineSnapPoint[])[];
}): TimelineSnapPoint[] => input.sources.flatMap((source) => source());

/** The reach is the same on the screen at every zoom. */
export const getTimelineSnapThresholdInTicks = (input: {
  zoomLevel: number;
  snapThresholdPx?: number;
}): number => timelinePixelsToTicks({ pixels: input.snapThresholdPx ?? 10, zoomLevel: input.zoomLevel });

export function resolveTimelineSnap(input: {
  targetTime: MediaTime;
  snapPoints: readonly TimelineSnapPoint[];
  maxSnapDistance: number;
}): TimelineSnapResult {
  const { targetTime, snapPoints, maxSnapDistance } = input;
  let nearest: TimelineSnapPoint | null = null;
  let snapDistance = Number.POSITIVE_INFINITY;
  for (const point of snapPoints) {
    const distance = Math.abs(targetTime - point.time);
    if (distance > maxSnapDistance || distance >= snapDistance) continue;
    nearest = point;
    snapDistance = distance;
  }
  return { snappedTime: nearest?.time ?? targetTime, snapPoint: nearest, snapDistance };
}

/** Moves the time so that the nearest of several edges meets a point; each edge is its distance from the time. */
export function snapEdges(input: {
  time: MediaTime;
  edges: readonly MediaTime[];
  tracks: SceneTracks;
  /** The clips that the gesture changes. */
  excludeElementIds: ReadonlySet<string>;
  playheadTime: MediaTime;
  zoomLevel: number;
}): { time: MediaTime; snapPoint: TimelineSnapPoint | null } {
  const { time, edges, playheadTime, zoomLevel } = input;
  const snapPoints = buildTimelineSnapPoints({
    sources: [
      () => getElementEdgeSnapPoints(input),
      () => getPlayheadSnapPoints({ playheadTime }),
      () => getAnimationKeyframeSnapPointsForTimeline(input),
    ],
  });
  const maxSnapDistance = getTimelineSnapThresholdInTicks({ zoomLevel });
  let nearest = { time, snapPoint: null as TimelineSnapPoint | null, distance: Number.POSITIVE_INFINITY };
  for (const edge of edges) {
    const snap = resolveTimelineSnap({ targetTime: time + edge, snapPoints, maxSnapDistance });
    if (snap.snapDistance >= nearest.distance) continue;
    nearest = { time: snap.snappedTime - edge, snapPoint: snap.snapPoint, distance: snap.snapDistance };
  }
  return { time: nearest.time, snapPoint: nearest.snapPoint };
}
