import type { Point } from '../../lib/points.ts';
import { isMaskableElement } from '../../model/elements/kinds.ts';
import type { ElementRef, MaskableElement } from '../../model/elements/types.ts';
import {
  asFreeform,
  type FreeformMaskParams,
  insertPointOnFreeformSegment,
  removeFreeformPathPoints,
} from '../../model/masks/pen.ts';
import { readMask, withMaskParams } from '../../model/masks/registry.ts';
import type { MaskBounds, MaskInstance } from '../../model/masks/types.ts';
import type { MaskPointSelection } from '../../model/timeline/types.ts';
import { ElementCommand } from '../command.ts';

export interface MaskRef extends ElementRef {
  readonly maskId: string;
}

type Masks = readonly MaskInstance[];

/** An edit of the masks that a film, picture or graphic carries. */
abstract class MasksCommand<Input extends MaskRef = MaskRef> extends ElementCommand<Input, MaskableElement> {
  protected override readonly accepts = isMaskableElement;

  protected abstract edit(masks: Masks): Masks;

  protected update(element: MaskableElement): MaskableElement {
    const masks = this.edit(element.masks ?? []);
    return masks === element.masks ? element : { ...element, masks };
  }
}

export class RemoveMaskCommand extends MasksCommand {
  protected edit(masks: Masks): Masks {
    return masks.filter(({ id }) => id !== this.input.maskId);
  }
}

export class ToggleMaskInvertedCommand extends MasksCommand {
  protected edit(masks: Masks): Masks {
    const { maskId } = this.input;
    const inverted = masks.find(({ id }) => id === maskId)?.params.inverted !== true;
    return withMaskParams({ masks, maskId, params: { inverted } });
  }
}

/** An edit of the points of a drawn mask. */
abstract class PathCommand<Input extends MaskRef> extends MasksCommand<Input> {
  /** The mask's new values and the point to select; null when nothing changes. */
  protected abstract editPath(
    params: FreeformMaskParams,
  ): { params: FreeformMaskParams; pointId?: string } | null;

  protected edit(masks: Masks): Masks {
    const { trackId, elementId, maskId } = this.input;
    const mask = masks.find(({ id }) => id === maskId);
    const before = mask && asFreeform(readMask(mask));
    const edited = before && this.editPath(before);
    if (!edited) return masks;
    const { params, pointId } = edited;
    const selectedMaskPoints = pointId ? { trackId, elementId, maskId, pointIds: [pointId] } : null;
    this.result = { selection: { selectedMaskPoints } };
    return withMaskParams({ masks, maskId, params });
  }
}

export class DeleteFreeformPathMaskPointsCommand extends PathCommand<MaskPointSelection> {
  protected editPath(before: FreeformMaskParams) {
    const params = removeFreeformPathPoints({ params: before, pointIds: this.input.pointIds });
    return params && { params };
  }
}

export interface MaskSegmentPress extends MaskRef {
  readonly segmentIndex: number;
  readonly canvasPoint: Point;
  readonly bounds: MaskBounds;
}

export class InsertFreeformPathMaskPointCommand extends PathCommand<MaskSegmentPress> {
  protected editPath(params: FreeformMaskParams) {
    return insertPointOnFreeformSegment({ ...this.input, params });
  }
}
