/** What the pen does to a drawn mask. */
import { minus, type Point } from '../../lib/points.ts';
import { generateUUID } from '../../lib/uuid.ts';
import {
  findClosestPointOnFreeformSegment,
  freeformCanvasPointToLocal,
  insertPointIntoFreeformSegment,
  MIN_CLOSED_POINTS,
  type PlacedPath,
  recenterFreeformPath,
} from './freeform-path.ts';
import { setMaskLocalCenter } from './place.ts';
import type { FreeformPathPoint, MaskBounds, MaskParams } from './types.ts';

export type FreeformMaskParams = MaskParams & {
  readonly path: readonly FreeformPathPoint[];
  readonly closed: boolean;
  readonly scale: number;
};

/** The values of a known mask if it is a drawn one. */
export const asFreeform = (mask: { definition: { type: string }; params: MaskParams } | null) =>
  mask?.definition.type === 'freeform' ? (mask.params as FreeformMaskParams) : null;

const NIB = [
  '<svg xmlns="http://www.w3.org/2000/svg" width="16" height="16" viewBox="0 0 16 16">',
  '<path d="M1 1L5 2L13 10L10 13L2 5Z" fill="white" stroke="#111" stroke-width="1" stroke-linejoin="round"/>',
  '<path d="M1 1L5 2L2 5Z" fill="#111"/></svg>',
].join('');

export const PEN_CURSOR = `url("data:image/svg+xml,${encodeURIComponent(NIB)}") 1 1, crosshair`;

export const placePath = (params: FreeformMaskParams, bounds: MaskBounds): PlacedPath => ({
  ...params,
  points: params.path,
  bounds,
});

function withPath(params: FreeformMaskParams, path: FreeformMaskParams['path'], bounds: MaskBounds) {
  const { points, ...center } = recenterFreeformPath({ ...params, points: path, bounds });
  return { ...params, ...center, path: points };
}

const corner = (at: Point): FreeformPathPoint => ({
  id: generateUUID(),
  ...at,
  inX: 0,
  inY: 0,
  outX: 0,
  outY: 0,
});

interface PenPress {
  readonly params: FreeformMaskParams;
  readonly canvasPoint: Point;
  readonly bounds: MaskBounds;
}

export function appendPointToFreeformPathMask({ params, canvasPoint, bounds }: PenPress): FreeformMaskParams {
  if (params.path.length > 0) {
    const point = corner(freeformCanvasPointToLocal({ ...params, bounds, point: canvasPoint }));
    return withPath(params, [...params.path, point], bounds);
  }
  const center = setMaskLocalCenter({ center: minus(canvasPoint, { x: bounds.cx, y: bounds.cy }), bounds });
  // A path that was lost may have left its "closed" behind.
  return { ...params, ...center, rotation: 0, scale: 1, closed: false, path: [corner({ x: 0, y: 0 })] };
}

/** A new anchor where the segment is nearest to the press; null when there is no such segment. */
export function insertPointOnFreeformSegment(
  input: PenPress & { segmentIndex: number; pointId?: string },
): { pointId: string; params: FreeformMaskParams } | null {
  const { params, bounds, canvasPoint, segmentIndex, pointId = generateUUID() } = input;
  const segment = { ...placePath(params, bounds), segmentIndex };
  const closest = findClosestPointOnFreeformSegment({ ...segment, canvasPoint });
  if (!closest) return null;
  const path = insertPointIntoFreeformSegment({ ...segment, pointId, t: closest.t });
  return { pointId, params: withPath(params, path, bounds) };
}

/** A path of fewer than three points is open again. Null when it has none of the points. */
export function removeFreeformPathPoints(input: {
  params: FreeformMaskParams;
  pointIds: readonly string[];
}): FreeformMaskParams | null {
  const { params, pointIds } = input;
  const path = params.path.filter(({ id }) => !pointIds.includes(id));
  if (path.length === params.path.length) return null;
  return { ...params, path, closed: params.closed && path.length >= MIN_CLOSED_POINTS };
}
