import { type Point, turn } from '../../lib/points.ts';
import { getElementLocalTime, resolveTransformAtTime } from '../../model/animation/values.ts';
import type { ElementBounds, ElementTransform } from '../../model/elements/transform.ts';
import type {
  MaskableElement,
  TextElement,
  TrackElement,
  VisualElement,
} from '../../model/elements/types.ts';
import { DEFAULT_GRAPHIC_SOURCE_SIZE } from '../../model/graphics/registry.ts';
import type { CanvasSize, MediaAsset, SceneTracks } from '../../model/project/types.ts';
import { STICKER_INTRINSIC_SIZE_FALLBACK } from '../../model/stickers/registry.ts';
import { getTextMeasurementContext, measureTextElement } from '../../model/text/measure.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { fitScale } from '../render-size.ts';
import { getCroppedSize, readCropFromParams } from '../stages/crop.ts';
import { listDrawnElements, listDrawnTracks } from './drawing-order.ts';
import { buildTransformFromParams } from './element-readers.ts';

/** Screen pixels between a box's top edge and the handle that turns it. */
export const ROTATION_HANDLE_OFFSET = 24;

interface BoundsContext {
  readonly canvasSize: CanvasSize;
  readonly mediaAssets: readonly MediaAsset[];
  readonly currentTime: MediaTime;
}

function sourceSize(
  element: Exclude<VisualElement, TextElement>,
  { canvasSize, mediaAssets }: BoundsContext,
): CanvasSize {
  if (element.type === 'graphic') {
    return { width: DEFAULT_GRAPHIC_SOURCE_SIZE, height: DEFAULT_GRAPHIC_SOURCE_SIZE };
  }
  if (element.type === 'sticker') {
    const { intrinsicWidth, intrinsicHeight } = element;
    return {
      width: intrinsicWidth ?? STICKER_INTRINSIC_SIZE_FALLBACK,
      height: intrinsicHeight ?? STICKER_INTRINSIC_SIZE_FALLBACK,
    };
  }
  const asset = mediaAssets.find(({ id }) => id === element.mediaId);
  return { width: asset?.width ?? canvasSize.width, height: asset?.height ?? canvasSize.height };
}

function textBounds(
  element: TextElement,
  transform: ElementTransform,
  { canvasSize, currentTime }: BoundsContext,
): ElementBounds {
  const { visualRect } = measureTextElement({
    element,
    canvasHeight: canvasSize.height,
    localTime: currentTime - element.startTime,
    ctx: getTextMeasurementContext(),
  });
  const { position, rotate, scaleX, scaleY } = transform;
  const middle = turn(
    (visualRect.left + visualRect.width / 2) * scaleX,
    (visualRect.top + visualRect.height / 2) * scaleY,
    rotate,
  );
  return {
    cx: canvasSize.width / 2 + position.x + middle.x,
    cy: canvasSize.height / 2 + position.y + middle.y,
    width: visualRect.width * scaleX,
    height: visualRect.height * scaleY,
    rotation: rotate,
  };
}

const transformAt = (element: VisualElement, { currentTime }: BoundsContext): ElementTransform =>
  resolveTransformAtTime({
    baseTransform: buildTransformFromParams(element),
    animations: element.animations,
    localTime: getElementLocalTime({
      timelineTime: currentTime,
      elementStartTime: element.startTime,
      elementDuration: element.duration,
    }),
  });

function pictureBounds(
  source: CanvasSize,
  transform: ElementTransform,
  { canvasSize }: BoundsContext,
): ElementBounds {
  const fit = fitScale(canvasSize, source);
  return {
    cx: canvasSize.width / 2 + transform.position.x,
    cy: canvasSize.height / 2 + transform.position.y,
    width: source.width * fit * transform.scaleX,
    height: source.height * fit * transform.scaleY,
    rotation: transform.rotate,
  };
}

/** The clip's box on the canvas at a time; null for sounds and effects. */
export function getElementBounds(input: BoundsContext & { element: TrackElement }): ElementBounds | null {
  const { element } = input;
  if (element.type === 'audio' || element.type === 'effect') return null;
  const transform = transformAt(element, input);
  if (element.type === 'text') return textBounds(element, transform, input);
  return pictureBounds(sourceSize(element, input), transform, input);
}

/** Its sizes are never negative: a mirrored box has its flip set. */
export type DrawnBox = ElementBounds & Pick<ElementTransform, 'flipX' | 'flipY'>;

/** The box in which the clip's picture is drawn once it is cropped, and its mask with it. */
export function getDrawnBox(input: BoundsContext & { element: MaskableElement }): DrawnBox {
  const { element } = input;
  const transform = transformAt(element, input);
  const crop = element.type === 'graphic' ? undefined : readCropFromParams(element);
  const bounds = pictureBounds(getCroppedSize(sourceSize(element, input), crop), transform, input);
  return {
    ...bounds,
    width: Math.abs(bounds.width),
    height: Math.abs(bounds.height),
    flipX: transform.flipX !== bounds.width < 0,
    flipY: transform.flipY !== bounds.height < 0,
  };
}

export interface ElementWithBounds {
  readonly trackId: string;
  readonly elementId: string;
  readonly element: TrackElement;
  readonly bounds: ElementBounds;
}

/** The clips seen at a time, from bottom to top. */
export function getVisibleElementsWithBounds(
  input: BoundsContext & { tracks: SceneTracks },
): ElementWithBounds[] {
  const { tracks, currentTime } = input;
  return listDrawnTracks(tracks).flatMap((track) =>
    listDrawnElements(track).flatMap((element) => {
      const { startTime, duration } = element;
      if (currentTime < startTime || currentTime >= startTime + duration) return [];
      const bounds = getElementBounds({ ...input, element });
      return bounds ? [{ trackId: track.id, elementId: element.id, element, bounds }] : [];
    }),
  );
}

function boxPoint({ cx, cy, rotation }: ElementBounds, x: number, y: number): Point {
  const offset = turn(x, y, rotation);
  return { x: cx + offset.x, y: cy + offset.y };
}

export function getCornerPosition(input: {
  bounds: ElementBounds;
  corner: 'top-left' | 'top-right' | 'bottom-left' | 'bottom-right';
}): Point {
  const { bounds, corner } = input;
  const x = (bounds.width / 2) * (corner.endsWith('left') ? -1 : 1);
  const y = (bounds.height / 2) * (corner.startsWith('top') ? -1 : 1);
  return boxPoint(bounds, x, y);
}

export function getEdgeHandlePosition(input: {
  bounds: ElementBounds;
  edge: 'left' | 'right' | 'bottom';
}): Point {
  const { bounds, edge } = input;
  if (edge === 'bottom') return boxPoint(bounds, 0, bounds.height / 2);
  return boxPoint(bounds, (bounds.width / 2) * (edge === 'left' ? -1 : 1), 0);
}
