import { turn } from '../../../lib/points.ts';
import { setChannel } from '../../../model/animation/keyframes.ts';
import { goAlong, hasOnlyNamedKeys } from '../../../model/animation/own-values.ts';
import type { ElementAnimations } from '../../../model/animation/types.ts';
import { getElementLocalTime, resolveTransformAtTime } from '../../../model/animation/values.ts';
import { MIN_TRANSFORM_SCALE } from '../../../model/elements/defaults.ts';
import type { ElementTransform } from '../../../model/elements/transform.ts';
import type { ElementUpdates, VisualElement } from '../../../model/elements/types.ts';
import { getElementBounds } from '../../../render/scene/element-bounds.ts';
import { buildTransformFromParams } from '../../../render/scene/element-readers.ts';
import type { PositionPoint, Size } from '../viewport/geometry.ts';

/** A clip that is about to be scaled or turned, as it stands at the playhead. */
export interface Placement {
  readonly element: VisualElement;
  readonly transform: ElementTransform;
  /** The clip's box at scale 1. */
  readonly size: Size;
  /** From the clip's position to the middle of that box: a text can stand beside its position. */
  readonly offset: { readonly x: number; readonly y: number };
}

/** A clip with a scale near 0 could never be grabbed again. */
export const holdScale = (scale: number): number => {
  const size = Math.max(Math.abs(scale), MIN_TRANSFORM_SCALE);
  return scale < 0 ? -size : size;
};

const toParams = ({ position, scaleX, scaleY, rotate }: ElementTransform) => ({
  'transform.positionX': position.x,
  'transform.positionY': position.y,
  'transform.scaleX': scaleX,
  'transform.scaleY': scaleY,
  'transform.rotate': rotate,
});

const UNPLACED: ElementTransform = {
  position: { x: 0, y: 0 },
  scaleX: 1,
  scaleY: 1,
  rotate: 0,
  flipX: false,
  flipY: false,
};

type TransformPath = keyof ReturnType<typeof toParams>;
export const SCALE_PATHS = ['transform.scaleX', 'transform.scaleY'] as const;

const withoutKeys = (animations: ElementAnimations | undefined, paths: readonly TransformPath[]) =>
  paths.reduce(
    (left, propertyPath) => setChannel({ animations: left, propertyPath, channel: undefined }),
    animations,
  );

type BoundsInput = Omit<Parameters<typeof getElementBounds>[0], 'element'>;

export function readPlacement({ element, ...context }: BoundsInput & { element: VisualElement }): Placement {
  const { params, animations } = element;
  const transform = resolveTransformAtTime({
    baseTransform: buildTransformFromParams({ params }),
    animations,
    localTime: getElementLocalTime({
      timelineTime: context.currentTime,
      elementStartTime: element.startTime,
      elementDuration: element.duration,
    }),
  });
  const placed = toParams(UNPLACED);
  const bare: VisualElement = {
    ...element,
    params: { ...params, ...placed },
    animations: withoutKeys(animations, Object.keys(placed) as TransformPath[]),
  };
  const { width = 0, height = 0, cx = 0, cy = 0 } = getElementBounds({ ...context, element: bare }) ?? {};
  const { canvasSize } = context;
  return {
    element,
    transform: { ...transform, scaleX: holdScale(transform.scaleX), scaleY: holdScale(transform.scaleY) },
    size: { width, height },
    offset: { x: cx - canvasSize.width / 2, y: cy - canvasSize.height / 2 },
  };
}

/** The middle of the clip's box. */
export function getBoxCenter({ transform, offset }: Pick<Placement, 'transform' | 'offset'>): PositionPoint {
  const { position, scaleX, scaleY, rotate } = transform;
  const { x, y } = turn(offset.x * scaleX, offset.y * scaleY, rotate);
  return { x: position.x + x, y: position.y + y };
}

/**
 * Changes the clip's scale or angle around the middle of its box. Of the keys named here only those of presets are
 * left, which go along.
 */
export function changePlacement(
  { element, transform, offset }: Placement,
  change: Partial<Pick<ElementTransform, 'scaleX' | 'scaleY' | 'rotate'>>,
  replacedKeys: readonly TransformPath[] = [],
): ElementUpdates {
  const changed = { ...transform, ...change };
  const before = getBoxCenter({ transform, offset });
  const after = getBoxCenter({ transform: changed, offset });
  const position = {
    x: transform.position.x + before.x - after.x,
    y: transform.position.y + before.y - after.y,
  };
  const { params, animations } = element;
  const shown = toParams(transform);
  const wanted = toParams({ ...changed, position });
  const own = toParams(buildTransformFromParams({ params }));
  const isFollowing = (path: TransformPath) => hasOnlyNamedKeys(animations?.[path]);
  // Within an entrance the clip's own values are not the ones that it shows.
  for (const path of (Object.keys(wanted) as TransformPath[]).filter(isFollowing)) {
    wanted[path] = goAlong(path, own[path], shown[path], wanted[path]);
  }
  const keyed = replacedKeys.filter((path) => animations?.[path] && !isFollowing(path));
  return {
    params: { ...params, ...wanted },
    ...(keyed.length > 0 && { animations: withoutKeys(animations, keyed) }),
  };
}
