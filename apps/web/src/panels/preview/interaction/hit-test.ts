import { turn } from '../../../lib/points.ts';
import { isSameElement } from '../../../model/elements/queries.ts';
import type { ElementRef } from '../../../model/elements/types.ts';
import type { ElementWithBounds } from '../../../render/scene/element-bounds.ts';

interface Point {
  readonly canvasX: number;
  readonly canvasY: number;
}

function isInside({ bounds }: ElementWithBounds, { canvasX, canvasY }: Point): boolean {
  const { cx, cy, width, height, rotation } = bounds;

  // The point as the box sees it, before it was turned. A mirrored box has a negative size.
  const { x, y } = turn(canvasX - cx, canvasY - cy, -rotation);
  return Math.abs(x) <= Math.abs(width) / 2 && Math.abs(y) <= Math.abs(height) / 2;
}

/** The clips under a point of the canvas, topmost first. */
export const getHitElements = ({
  elementsWithBounds,
  ...point
}: Point & { elementsWithBounds: readonly ElementWithBounds[] }): ElementWithBounds[] =>
  elementsWithBounds.filter((one) => isInside(one, point)).reverse();

export const hitTest = (input: Parameters<typeof getHitElements>[0]): ElementWithBounds | null =>
  getHitElements(input)[0] ?? null;

export const resolvePreferredHit = (input: {
  hits: readonly ElementWithBounds[];
  preferredElements: readonly ElementRef[];
}): ElementWithBounds | null =>
  input.hits.find((hit) => input.preferredElements.some((one) => isSameElement(one, hit))) ?? null;
