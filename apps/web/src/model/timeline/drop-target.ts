/** Where on the timeline something lands that is let go at the pointer; the insertion line and the drop both use it. */
import type { ElementRef, ElementType } from '../elements/types.ts';
import { getElementEnd, getTrackTypeForElementType } from '../project/tracks.ts';
import type { TimelineTrack } from '../project/types.ts';
import { roundMediaTime } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';
import { timelinePixelsToTicks } from './geometry.ts';
import { type PlacementStrategy, resolveTrackPlacement, type Side } from './placement.ts';
import { getCumulativeHeightBefore, getTrackHeight, layOutRows, type Rows } from './rows.ts';

export type VerticalDirection = 'up' | 'down';

export interface DropTarget {
  /** The row in display order; a new row will be inserted there. */
  readonly trackIndex: number;
  readonly isNewTrack: boolean;
  readonly insertPosition: Side | null;
  /** When the clip will start. */
  readonly xPosition: MediaTime;
  /** The clip that the payload applies to. */
  readonly targetElement: ElementRef | null;
}

interface DropQuery extends Rows {
  readonly elementType: ElementType;
  readonly elementDuration: MediaTime;
  /** From time 0. */
  readonly mouseX: number;
  /** From the top of the first row. */
  readonly mouseY: number;
  readonly zoomLevel: number;
  readonly playheadTime: MediaTime;
  /** Files from outside start at the playhead. */
  readonly isExternalDrop: boolean;
  readonly verticalDragDirection?: VerticalDirection | null;
  readonly startTimeOverride?: MediaTime;
  readonly excludeElementId?: string;
  /** Clips of these kinds take the payload themselves. */
  readonly targetElementTypes?: readonly ElementType[];
  /** A fitting row is taken even where its clips are in the way: the caller finds room on it. */
  readonly slideOnOverlap?: boolean;
}

interface RowHit {
  readonly track: TimelineTrack;
  readonly trackIndex: number;
  readonly relativeY: number;
}

/** In the gap between two rows the pointer belongs to the one it came from. */
function findRow({ mouseY, verticalDragDirection, ...rows }: DropQuery): RowHit | null {
  const laidOut = layOutRows(rows);
  const trackIndex = laidOut.findLastIndex(({ top }) => mouseY >= top);
  const row = laidOut[trackIndex];
  if (!row) return null;
  const relativeY = mouseY - row.top;
  if (relativeY < row.height) return { track: row.track, trackIndex, relativeY };
  const next = laidOut[trackIndex + 1];
  if (!next || !verticalDragDirection) return null;
  return verticalDragDirection === 'up'
    ? { track: row.track, trackIndex, relativeY: row.height - 1 }
    : { track: next.track, trackIndex: trackIndex + 1, relativeY: 0 };
}

const getPointerTime = ({ mouseX: pixels, zoomLevel }: DropQuery): MediaTime =>
  roundMediaTime({ time: timelinePixelsToTicks({ pixels, zoomLevel }) });

function getStartTime(query: DropQuery): MediaTime {
  if (query.startTimeOverride !== undefined) return query.startTimeOverride;
  return query.isExternalDrop ? query.playheadTime : Math.max(0, getPointerTime(query));
}

function findTargetElement(query: DropQuery, track: TimelineTrack): ElementRef | null {
  const time = getPointerTime(query);
  const element = track.elements.find(
    (one) =>
      query.targetElementTypes?.includes(one.type) && one.startTime <= time && time < getElementEnd(one),
  );
  return element ? { trackId: track.id, elementId: element.id } : null;
}

function place(query: DropQuery, startTime: MediaTime, strategy: PlacementStrategy): DropTarget {
  const { tracks, elementType, elementDuration, excludeElementId } = query;
  const timeSpans = [{ startTime, duration: elementDuration, excludeElementId }];
  const placement = resolveTrackPlacement({ tracks, elementType, timeSpans, strategy });
  const common = { xPosition: startTime, targetElement: null };
  if (placement?.kind === 'newTrack') {
    const { insertIndex, insertPosition } = placement;
    return { trackIndex: insertIndex, isNewTrack: true, insertPosition, ...common };
  }
  return { trackIndex: placement?.trackIndex ?? 0, isNewTrack: false, insertPosition: null, ...common };
}

function findTarget(query: DropQuery): DropTarget {
  const { tracks, mouseY, elementType, verticalDragDirection } = query;
  const xPosition = getStartTime(query);
  const row = findRow(query);
  if (!row) {
    return place(query, xPosition, {
      type: 'preferIndex',
      trackIndex: mouseY < 0 ? 0 : tracks.overlay.length + tracks.audio.length,
      hoverDirection: mouseY < 0 ? 'above' : 'below',
      createNewTrackOnly: true,
    });
  }
  const { track, trackIndex, relativeY } = row;
  const targetElement = findTargetElement(query, track);
  const isTaken = query.slideOnOverlap && track.type === getTrackTypeForElementType({ elementType });
  if (targetElement || isTaken) {
    return { trackIndex, isNewTrack: false, insertPosition: null, xPosition, targetElement };
  }
  return place(query, xPosition, {
    type: 'preferIndex',
    trackIndex,
    hoverDirection: relativeY < getTrackHeight(track) / 2 ? 'above' : 'below',
    verticalDragDirection,
  });
}

export function computeDropTarget(query: DropQuery): DropTarget {
  const target = findTarget(query);
  const { tracks, elementType, isExternalDrop } = query;
  const isForMainTrack = getTrackTypeForElementType({ elementType }) === tracks.main.type;
  const opensMainTrack = isExternalDrop && isForMainTrack && tracks.main.elements.length === 0;
  return target.isNewTrack && opensMainTrack
    ? { ...target, trackIndex: tracks.overlay.length, isNewTrack: false, insertPosition: null }
    : target;
}

/** Where the insertion line is drawn, from the top of the first row. */
export const getDropLineY = ({ dropTarget, ...rows }: Rows & { dropTarget: DropTarget }): number =>
  getCumulativeHeightBefore({ ...rows, trackIndex: dropTarget.trackIndex });
