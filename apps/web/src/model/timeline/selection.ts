/** Which clips a selection reaches. */
import { isSameElement } from '../elements/queries.ts';
import type { ElementRef } from '../elements/types.ts';
import { findElementInSceneTracks, findElementRefs } from '../project/scene-tracks.ts';
import { getElementEnd } from '../project/tracks.ts';
import type { SceneTracks } from '../project/types.ts';
import { timelineTimeToPixels } from './geometry.ts';
import { layOutRows, type Rows } from './rows.ts';

/** The selection, followed by the other clips of its groups. */
export function expandSelectionToGroups(input: {
  tracks: SceneTracks;
  selection: readonly ElementRef[];
}): readonly ElementRef[] {
  const { tracks, selection } = input;
  const groupIds = new Set(
    selection.flatMap((ref) => findElementInSceneTracks({ tracks, ...ref })?.groupId ?? []),
  );
  if (groupIds.size === 0) return selection;
  const grouped = findElementRefs({
    tracks,
    isWanted: ({ groupId }) => groupId !== undefined && groupIds.has(groupId),
  });
  return [...selection, ...grouped.filter((ref) => !selection.some((one) => isSameElement(one, ref)))];
}

interface Point {
  readonly x: number;
  readonly y: number;
}

/** The clips that a rectangle touches; its corners count from time 0 and the top of the first row. */
export function resolveTimelineElementIntersections(
  input: Rows & { corners: readonly [Point, Point]; zoomLevel: number },
): ElementRef[] {
  const { corners, zoomLevel } = input;
  const touches = (axis: keyof Point, start: number, end: number) =>
    start <= Math.max(corners[0][axis], corners[1][axis]) &&
    end >= Math.min(corners[0][axis], corners[1][axis]);
  const toPixels = (time: number) => timelineTimeToPixels({ time, zoomLevel });
  return layOutRows(input)
    .filter(({ top, height }) => touches('y', top, top + height))
    .flatMap(({ track }) =>
      track.elements
        .filter((one) => touches('x', toPixels(one.startTime), toPixels(getElementEnd(one))))
        .map(({ id }) => ({ trackId: track.id, elementId: id })),
    );
}
