/** A mask snaps to the middle lines and the edges of its clip's box, as a clip does to those of the canvas. */
import { type SnapLine, snapPosition, snapRotation } from '../elements/canvas-snapping.ts';
import { getMaskOffset, setMaskLocalCenter } from './place.ts';
import type { MaskBounds, MaskParams, MaskSnap, Size, SnappedMask } from './types.ts';

/** Lines that count from the middle of the box, as lines that count from the middle of the canvas. */
function toGlobalMaskSnapLines(input: {
  lines: readonly SnapLine[];
  bounds: MaskBounds;
  canvasSize: Size;
}): SnapLine[] {
  const { lines, bounds, canvasSize } = input;
  const shift = { vertical: bounds.cx - canvasSize.width / 2, horizontal: bounds.cy - canvasSize.height / 2 };
  return lines.map(({ type, position }) => ({ type, position: position + shift[type] }));
}

/** The proposed mask as the snapping functions take it. */
export const getMaskSnapGeometry = ({ proposedParams, bounds, snapThreshold }: MaskSnap) => ({
  position: getMaskOffset(proposedParams, bounds),
  rotation: proposedParams.rotation,
  canvasSize: bounds,
  snapThreshold,
});

/** The proposed mask with these values, standing on these lines of the box. */
export const snappedTo = <Params extends MaskParams>(
  input: MaskSnap<Params>,
  values: Partial<Params> | Partial<MaskParams>,
  lines: readonly SnapLine[] = [],
): SnappedMask<Params> => ({
  params: { ...input.proposedParams, ...values },
  activeLines: toGlobalMaskSnapLines({ ...input, lines }),
});

/** Snaps a mask of this size in pixels while it is moved or turned; other drags stay as proposed. */
export function snapMaskPlace<Params extends MaskParams>(
  input: MaskSnap<Params>,
  elementSize: Size,
): SnappedMask<Params> {
  const { handleId, proposedParams, bounds } = input;
  if (handleId.kind === 'rotation') {
    const { snappedRotation } = snapRotation({ proposedRotation: proposedParams.rotation });
    return snappedTo(input, { rotation: snappedRotation });
  }
  if (handleId.kind !== 'position') return snappedTo(input, {});
  const { position: proposedPosition, ...frame } = getMaskSnapGeometry(input);
  const { snappedPosition, activeLines } = snapPosition({ ...frame, proposedPosition, elementSize });
  return snappedTo(input, setMaskLocalCenter({ center: snappedPosition, bounds }), activeLines);
}
