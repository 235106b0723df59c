/*
 * Works out which mask the preview's handles act on, and gathers what they need to draw and change
 * it. findMaskTarget reads the editor's selection, project settings, media and shown time afresh
 * on each call and changes nothing. findOpenPath takes such a target and narrows it to a freeform
 * path that is still unfinished.
 */
import type { MaskRef } from '../../../editor/commands/masks.ts';
import type { EditorCore } from '../../../editor/core.ts';
import { isMaskableElement } from '../../../model/elements/kinds.ts';
import { isSameElement } from '../../../model/elements/queries.ts';
import { asFreeform } from '../../../model/masks/pen.ts';
import { type KnownMask, readMask } from '../../../model/masks/registry.ts';
import type { MaskInstance, Size } from '../../../model/masks/types.ts';
import { type DrawnBox, getDrawnBox } from '../../../render/scene/element-bounds.ts';
import { findSelectedVisual } from '../handles/selected-visual.ts';
import { getShownTime } from '../interaction/inputs.ts';

/** The mask whose handles the preview shows. */
export interface MaskTarget extends KnownMask {
  readonly ref: MaskRef;
  /** All that the clip has. */
  readonly masks: readonly MaskInstance[];
  readonly box: DrawnBox;
  readonly canvasSize: Size;
  readonly selectedPointIds: readonly string[];
}

/** Null unless one clip is selected, is seen, and has a mask of a known type. */
export function findMaskTarget(editor: EditorCore): MaskTarget | null {
  const selected = findSelectedVisual(editor);
  if (!selected || !isMaskableElement(selected.element)) return null;
  const { trackId, elementId, element } = selected;
  const { masks = [] } = element;
  const points = editor.selection.getSelectedMaskPointSelection();
  // The point selection may belong to another clip; then it is passed over and the clip's first
  // mask is taken.
  const named =
    points && isSameElement(points, selected) ? masks.find(({ id }) => id === points.maskId) : undefined;
  const mask = named ?? masks[0];
  const known = mask && readMask(mask);
  if (!known) return null;
  const { canvasSize } = editor.project.getActive().settings;
  const mediaAssets = editor.media.getAssets();
  const box = getDrawnBox({ element, canvasSize, mediaAssets, currentTime: getShownTime(editor) });
  // Negated so that a width or height of NaN is refused along with 0, as for a clip whose scale is
  // 0.
  if (!(box.width > 0 && box.height > 0)) return null;
  // Ids that the path doesn't hold are dropped, such as that of a point whose insertion was
  // undone.
  const isAnchor = (pointId: string) => asFreeform(known)?.path.some(({ id }) => id === pointId);
  return {
    ...known,
    ref: { trackId, elementId, maskId: mask.id },
    masks,
    box,
    canvasSize,
    selectedPointIds: named && points ? points.pointIds.filter(isAnchor) : [],
  };
}

/** The values of a mask whose path the pen is still drawing. */
export function findOpenPath(target: MaskTarget | null) {
  const params = asFreeform(target);
  // A path without points counts as open even when it is marked as closed.
  return params && (!params.closed || params.path.length === 0) ? params : null;
}
