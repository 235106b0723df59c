/** All that the shapes with a width and a height share: each of them only says how it runs through its box. */
import type { Point } from '../../../lib/points.ts';
import { snapScale, snapScaleAxes } from '../../elements/canvas-snapping.ts';
import type { ParamDefinition } from '../../params/types.ts';
import { computeCommonParamUpdate } from '../drag.ts';
import { getBoxMaskHandlePositions, getBoxMaskOverlays, isUpright, SIDE_SIGNS } from '../handles.ts';
import { getStrokeOffset } from '../outline.ts';
import {
  CENTER_PARAMS,
  getCenteredMaskParams,
  MIN_MASK_DIMENSION,
  ROTATION_PARAM,
  SCALE_PARAM,
  SIZE_PARAMS,
} from '../params.ts';
import { boundsAtOrigin, fractionOf, getMaskCenter, pathCommand, placeInMask } from '../place.ts';
import { getMaskSnapGeometry, snapMaskPlace, snappedTo } from '../snapping.ts';
import type {
  MaskBox,
  MaskDefinition,
  MaskDrag,
  MaskParams,
  MaskSizeMode,
  MaskSnap,
  MaskType,
  Size,
  SnappedMask,
} from '../types.ts';

/**
 * Width and height are fractions of the clip's box: 0.5 in a clip 200 pixels wide is 100 pixels.
 */
type BoxMaskParams = MaskParams & {
  readonly width: number;
  readonly height: number;
  readonly scale: number;
};

const BOX_LIKE_MASK_PARAMS: readonly ParamDefinition[] = [
  ...CENTER_PARAMS,
  ...SIZE_PARAMS,
  ROTATION_PARAM,
  SCALE_PARAM,
  {
    key: 'strokeAlign',
    label: '테두리 위치',
    type: 'select',
    default: 'center',
    options: [
      { value: 'inside', label: '안쪽' },
      { value: 'center', label: '가운데' },
      { value: 'outside', label: '바깥쪽' },
    ],
  },
];

export const DEFAULT_SHAPE_MASK_SHORT_SIDE_RATIO = 0.6;

/**
 * Without this floor, a side dragged past the middle would give a negative length.
 */
const atLeastSmallest = (fraction: number) => Math.max(MIN_MASK_DIMENSION, fraction);

/** A square in the middle of the clip. */
function getDefaultSquareMaskSize({ width, height }: Size): Size {
  // In a clip of 1920 by 1080 the side is 0.6 * 1080 = 648 pixels, so the width is 648 / 1920 =
  // 0.3375 and the height 0.6. The two fractions differ so that the pixels are equal. A clip
  // without an area gets 0.6 for both, which avoids dividing by zero.
  const side = DEFAULT_SHAPE_MASK_SHORT_SIDE_RATIO * Math.min(width, height);
  const share = (whole: number) => (side > 0 ? side / whole : DEFAULT_SHAPE_MASK_SHORT_SIDE_RATIO);
  return { width: share(width), height: share(height) };
}

/**
 * The floor is applied to the fractions, before they become pixels, so the smallest mask grows
 * with its clip.
 */
const getPixelSize = ({ width, height }: Size, box: Size): Size => ({
  width: atLeastSmallest(width) * box.width,
  height: atLeastSmallest(height) * box.height,
});

/**
 * Each length is floored by itself, so the proportions hold only while neither falls below the
 * minimum.
 */
const scaled = ({ width, height }: Size, factor: number): Size => ({
  width: atLeastSmallest(width * factor),
  height: atLeastSmallest(height * factor),
});

/** Sizes change about the middle, and by the pointer's way along the clip, however the mask is turned. */
function computeBoxMaskParamUpdate(drag: MaskDrag<BoxMaskParams>): Partial<BoxMaskParams> {
  // Results are worked out from startParams, so the deltas must count from the start of the drag,
  // not from the last move.
  const { handleId, startParams, bounds, deltaX, deltaY } = drag;
  if (handleId.kind === 'edge') {
    const [length, delta] = isUpright(handleId.side)
      ? (['width', deltaX] as const)
      : (['height', deltaY] as const);
    // Doubled because the middle stays put and the opposite side moves as far the other way. With
    // a sign of 1, 20 pixels in a box 200 wide add 2 * 20 / 200 = 0.2. A box without that length
    // adds 0.
    const growth = fractionOf(2 * SIDE_SIGNS[handleId.side] * delta, bounds[length]);
    return { [length]: atLeastSmallest(startParams[length] + growth) };
  }
  if (handleId.kind !== 'corner') return computeCommonParamUpdate(drag);
  const { x, y } = handleId.corner;
  // A corner keeps the proportions by comparing diagonals. A mask of 60 by 80 pixels has one of
  // 100; if the signed deltas are 30 and 40 it becomes 150, and both lengths grow by 1.5. A
  // diagonal of 0 leaves the size as it was.
  const [width, height] = [startParams.width * bounds.width, startParams.height * bounds.height];
  const before = Math.hypot(width, height);
  const after = Math.hypot(width + SIDE_SIGNS[x] * deltaX, height + SIDE_SIGNS[y] * deltaY);
  return scaled(startParams, before > 0 ? after / before : 1);
}

/**
 * Snapping works with scales relative to the size at the start of the drag, and the snapped scale
 * is then applied to startParams, not to the proposed values. Handles that don't resize only have
 * their place snapped.
 */
function snapBoxMaskInteraction(input: MaskSnap<BoxMaskParams>): SnappedMask<BoxMaskParams> {
  const { handleId, startParams, proposedParams, bounds } = input;
  const base = getPixelSize(startParams, bounds);
  const proposed = getPixelSize(proposedParams, bounds);
  const frame = { ...getMaskSnapGeometry(input), baseWidth: base.width, baseHeight: base.height };
  if (handleId.kind === 'edge') {
    const [length, axis] = isUpright(handleId.side) ? (['width', 'x'] as const) : (['height', 'y'] as const);
    // Both axes are computed, but only the one that the dragged side changes is read and written
    // back.
    const { snappedScale, activeLines } = snapScaleAxes({
      ...frame,
      proposedScaleX: proposed.width / base.width,
      proposedScaleY: proposed.height / base.height,
      preferredEdges: { [handleId.side]: true },
    })[axis];
    return snappedTo(input, { [length]: scaled(startParams, snappedScale)[length] }, activeLines);
  }
  if (handleId.kind !== 'corner') return snapMaskPlace(input, proposed);
  // The width's ratio stands for both lengths, since a corner drag multiplies them by one factor.
  const { snappedScale, activeLines } = snapScale({
    ...frame,
    proposedScale: proposed.width / base.width,
    preferredEdges: { [handleId.corner.x]: true, [handleId.corner.y]: true },
  });
  return snappedTo(input, scaled(startParams, snappedScale), activeLines);
}

/** The upright shape as an SVG path. `at` gives a point of its box: (-1, -1) is the top left corner, (0, 0) the middle. */
type Trace = (at: (x: number, y: number) => Point) => string;

export const BOX_CORNERS = [
  [-1, -1],
  [1, -1],
  [1, 1],
  [-1, 1],
] as const;

/**
 * The corners are joined in the order given, and Z draws the last side back to the first.
 */
export const tracePolygon =
  (corners: readonly (readonly [x: number, y: number])[]): Trace =>
  (at) =>
    `${corners.map(([x, y], index) => pathCommand(index ? 'L' : 'M', at(x, y))).join(' ')} Z`;

/**
 * Turns the box's units into pixels: with a centre of 100 and a half length of 50, -1 lands on 50
 * and 1 on 150.
 */
const traceAround = (trace: Trace, center: Point, half: Point) =>
  trace((x, y) => ({ x: center.x + x * half.x, y: center.y + y * half.y }));

interface BoxLikeShape {
  readonly type: MaskType;
  readonly name: string;
  readonly trace: Trace;
  readonly sizeMode?: MaskSizeMode;
  /** The preview draws the box alone. */
  readonly isItsBox?: boolean;
  /** Screen pixels by which the preview's outline keeps inside the box. */
  readonly previewInset?: number;
  /** The fraction of the clip's width that is drawn at least. */
  readonly minWidth?: number;
  /** Gets a size of 0 by 0 when the clip's isn't known. */
  readonly getDefaultSize?: (elementSize: Size) => Size;
}

/**
 * One trace serves the mask, its stroke and its preview, so a new shape has to be described just
 * once, in units of its box.
 */
export function defineBoxLikeMask(shape: BoxLikeShape): MaskDefinition<BoxMaskParams> {
  const { type, name, trace, sizeMode = 'width-height', previewInset = 0, minWidth = 0 } = shape;
  const { getDefaultSize = getDefaultSquareMaskSize } = shape;

  // Only what is drawn is widened; the stored width stays as it is, and the handles follow that
  // one.
  const getDrawnSize = ({ resolvedParams: { width, height }, ...box }: MaskBox<BoxMaskParams>) =>
    getPixelSize({ width: Math.max(width, minWidth), height }, box);

  const listHull = (box: MaskBox<BoxMaskParams>): Point[] => {
    const { width, height } = getDrawnSize(box);
    return BOX_CORNERS.map(([x, y]) =>
      placeInMask(box.resolvedParams, boundsAtOrigin(box), (x * width) / 2, (y * height) / 2),
    );
  };

  // The stroke passes `resize` to move the outline in or out; it gets half lengths, so an offset
  // of 3 makes the shape 6 pixels wider.
  const buildPath = (box: MaskBox<BoxMaskParams>, resize = (half: number) => half): Path2D => {
    const params = box.resolvedParams;
    const { width, height } = getDrawnSize(box);
    // Traced around the origin, because the rotation below turns about that point. The matrix
    // rotates first and translates afterwards; the other way round, the mask would swing about the
    // clip's corner.
    const upright = traceAround(trace, { x: 0, y: 0 }, { x: resize(width / 2), y: resize(height / 2) });
    const { x, y } = getMaskCenter(params, boundsAtOrigin(box));
    const path = new Path2D();
    path.addPath(new Path2D(upright), new DOMMatrix().translate(x, y).rotate(params.rotation));
    return path;
  };

  const buildOverlayPath = ({ width, height }: Size): string => {
    // A preview smaller than its inset shrinks to a point instead of turning inside out.
    const half = (length: number) => Math.max(0, length / 2 - previewInset);
    return traceAround(trace, { x: width / 2, y: height / 2 }, { x: half(width), y: half(height) });
  };

  return {
    type,
    name,
    features: { hasPosition: true, hasRotation: true, sizeMode },
    params: BOX_LIKE_MASK_PARAMS,
    buildDefault: ({ elementSize: { width, height } = { width: 0, height: 0 } }) => {
      // Negative lengths count by their magnitude, and a missing clip size arrives as 0 by 0.
      const size = getDefaultSize({ width: Math.abs(width), height: Math.abs(height) });
      return { type, params: { ...getCenteredMaskParams(), ...size, scale: 1 } };
    },
    computeParamUpdate: computeBoxMaskParamUpdate,
    interaction: {
      getInteraction: ({ params, bounds, displayScale }) => {
        // Measured in screen pixels, so that the preview's inset looks the same at every zoom.
        const onScreen = {
          width: params.width * bounds.width * displayScale,
          height: params.height * bounds.height * displayScale,
        };
        const pathData = shape.isItsBox ? undefined : buildOverlayPath(onScreen);
        return {
          handles: getBoxMaskHandlePositions({ ...params, sizeMode, bounds, displayScale }),
          overlays: getBoxMaskOverlays({ params, bounds, pathData }),
        };
      },
      snap: snapBoxMaskInteraction,
    },
    renderer: {
      body: { kind: 'fillPath', buildPath, listHull },
      stroke: {
        kind: 'strokeFromPath',
        // An inward offset larger than the shape would flip the outline, so half a side stays at
        // least 1 pixel.
        buildStrokePath: (box) =>
          buildPath(box, (half) => Math.max(1, half + getStrokeOffset(box.resolvedParams))),
      },
    },
  };
}
