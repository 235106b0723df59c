/** Pulls what is dragged along the timeline to the edges, markers and keyframes nearby. */
import { getElementKeyframes } from '../animation/queries.ts';
import { getDisplayTracks } from '../project/scene-tracks.ts';
import type { SceneTracks } from '../project/types.ts';
import { addMediaTime } from '../time/media-time.ts';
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

const listElements = ({ tracks, excludeElementIds }: ElementSource) =>
  getDisplayTracks({ tracks }).flatMap((track) =>
    track.elements
      .filter(({ id }) => !excludeElementIds?.has(id))
      .map((element) => ({ element, ref: { elementId: element.id, trackId: track.id } })),
  );

export const getElementEdgeSnapPoints = (source: ElementSource): TimelineSnapPoint[] =>
  listElements(source).flatMap(({ element: { startTime, duration }, ref }) => [
    { time: startTime, type: 'element-start', ...ref },
    { time: addMediaTime({ a: startTime, b: duration }), type: 'element-end', ...ref },
  ]);

export const getAnimationKeyframeSnapPointsForTimeline = (source: ElementSource): TimelineSnapPoint[] =>
  listElements(source).flatMap(({ element, ref }) =>
    getElementKeyframes(element).map(({ time }) => ({
      time: addMediaTime({ a: element.startTime, b: time }),
      type: 'keyframe' as const,
      ...ref,
    })),
  );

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
