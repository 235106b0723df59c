import { angleOf, minus, type Point, plus, turn } from '../../lib/points.ts';
import { computeFeatherUpdate } from './feather.ts';
import { fractionOf, getMaskCenter } from './place.ts';
import type { MaskDrag, MaskParams } from './types.ts';

/** Where the pointer was pressed and where it is now. */
export function getDragEnds({ startCanvasX, startCanvasY, deltaX, deltaY }: MaskDrag): [Point, Point] {
  const start = { x: startCanvasX, y: startCanvasY };
  return [start, plus(start, { x: deltaX, y: deltaY })];
}

const BELOW = { x: 0, y: 1 };

/**
 * Moves, turns or softens a mask of any type; other handles change nothing. `featherSide` is the direction in which
 * the feather handle stands from the upright mask.
 */
export function computeCommonParamUpdate(drag: MaskDrag, featherSide: Point = BELOW): Partial<MaskParams> {
  const { handleId, startParams, bounds, deltaX, deltaY } = drag;
  if (handleId.kind === 'position') {
    return {
      centerX: startParams.centerX + fractionOf(deltaX, bounds.width),
      centerY: startParams.centerY + fractionOf(deltaY, bounds.height),
    };
  }
  if (handleId.kind === 'rotation') {
    const center = getMaskCenter(startParams, bounds);
    const [from, to] = getDragEnds(drag);
    const rotation = startParams.rotation + angleOf(minus(to, center)) - angleOf(minus(from, center));
    return { rotation: ((rotation % 360) + 360) % 360 };
  }
  if (handleId.kind !== 'feather') return {};
  const { x: directionX, y: directionY } = turn(featherSide.x, featherSide.y, startParams.rotation);
  return computeFeatherUpdate({ startFeather: startParams.feather, deltaX, deltaY, directionX, directionY });
}
