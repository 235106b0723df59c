import type { LayerMask, LayerTransform } from '../../core/frame.ts';
import type { Box } from '../../core/index.ts';
import { clamp } from '../../lib/numbers.ts';
import { getExtent, type Point } from '../../lib/points.ts';
import type { DrawingContext } from '../../model/graphics/types.ts';
import { getCenteredMaskParams } from '../../model/masks/params.ts';
import { readMask } from '../../model/masks/registry.ts';
import { splitMaskDefinition } from '../../model/masks/shapes/split.ts';
import type {
  MaskBox,
  MaskDefinition,
  MaskInstance,
  MaskParams,
  MaskRenderer,
} from '../../model/masks/types.ts';
import type { CanvasSize } from '../../model/project/types.ts';
import { isTextFontReady } from '../../model/text/fonts.ts';
import type { TransitionWipe } from '../../model/transitions/types.ts';
import type { RenderPlace, RenderScale } from '../render-size.ts';
import type { RenderedTexture } from './frame-types.ts';

interface DrawnMask {
  readonly definition: MaskDefinition;
  readonly params: MaskParams;
}

/** A clip's mask, and the outline that is drawn above the clip. */
interface MaskTextures {
  readonly layerMask: LayerMask;
  readonly body: RenderedTexture;
  readonly outline: RenderedTexture | null;
}

/** A soft edge as wide as this many pixels of its texture hides that they are coarse. */
const FEATHER_PIXELS = 16;
const MAX_COARSENESS = 8;

/** How many pixels of the frame one pixel of a soft mask stands for: a moving clip has its mask drawn for each frame. */
const coarsenessOf = (feather: number) =>
  Math.min(MAX_COARSENESS, 2 ** Math.floor(Math.log2(Math.max(1, feather / FEATHER_PIXELS))));

/** From canvas pixels that count from the top left corner of a layer's box to the pixels of the frame. */
const getBoxMatrix = (box: LayerTransform, scale: RenderScale): DOMMatrix =>
  new DOMMatrix()
    .translate(box.centerX, box.centerY)
    .rotate(box.rotationDegrees)
    .scale(box.flipX ? -1 : 1, box.flipY ? -1 : 1)
    .translate(-box.width / 2, -box.height / 2)
    .scale(scale.x, scale.y);

/** The pixels of the frame within which a mask and its soft edge lie. */
function getMaskReach(hull: readonly Point[], feather: number, frame: CanvasSize): Box {
  const { min, max } = getExtent(hull);
  const margin = feather + 1;
  const within = (value: number, end: number) => clamp({ value, min: 0, max: end });
  const [x, y] = [
    within(Math.floor(min.x - margin), frame.width),
    within(Math.floor(min.y - margin), frame.height),
  ];
  const width = within(Math.ceil(max.x + margin) - x, frame.width - x);
  return { x, y, width, height: within(Math.ceil(max.y + margin) - y, frame.height - y) };
}

function drawBody(ctx: DrawingContext, { body }: MaskRenderer, box: MaskBox): void {
  const { feather } = box.resolvedParams;
  ctx.fillStyle = 'white';
  if (body.kind === 'fillPath') {
    ctx.fill(body.buildPath(box));
  } else if (body.kind === 'drawOpaque') {
    body.drawOpaque({ ...box, ctx });
  } else if (feather === 0 && body.opaqueFastPath) {
    ctx.fill(body.opaqueFastPath.buildPath(box));
  } else {
    body.drawWithFeather({ ...box, ctx, feather });
  }
}

function drawOutline(ctx: DrawingContext, stroke: NonNullable<MaskRenderer['stroke']>, box: MaskBox): void {
  ctx.beginPath();
  ctx.rect(0, 0, box.width, box.height);
  ctx.clip();
  if (stroke.kind === 'renderStroke') {
    stroke.renderStroke({ ...box, ctx });
  } else {
    ctx.strokeStyle = box.resolvedParams.strokeColor;
    ctx.lineWidth = box.resolvedParams.strokeWidth;
    ctx.stroke(stroke.buildStrokePath(box));
  }
}

/** Masks of a kind that isn't known leave the clip whole. */
export function findMask([own]: readonly MaskInstance[] = []): DrawnMask | null {
  const mask = own ? readMask(own) : null;
  return mask?.definition.isActive?.(mask.params) === false ? null : mask;
}

export const maskOfWipe = (wipe: TransitionWipe): DrawnMask => ({
  definition: splitMaskDefinition,
  params: { ...getCenteredMaskParams(), ...wipe },
});

export function buildMaskTextures(input: {
  path: string;
  mask: DrawnMask;
  box: LayerTransform;
  place: RenderPlace;
}): MaskTextures {
  const { path, box } = input;
  const { definition, params } = input.mask;
  const { frame, scale } = input.place;
  const { renderer } = definition;
  const inBox = { resolvedParams: params, width: box.width / scale.x, height: box.height / scale.y };
  const { a, b, c, d, e, f } = getBoxMatrix(box, scale);
  const toFrame = ({ x, y }: Point) => ({ x: a * x + c * y + e, y: b * x + d * y + f });
  const text = definition.getText?.(params);
  const described = JSON.stringify([
    definition.type,
    params,
    box,
    frame,
    scale,
    text && isTextFontReady({ text }),
  ]);
  const texture = (
    kind: string,
    coarseness: number,
    draw: (ctx: DrawingContext) => void,
  ): RenderedTexture => {
    const [width, height] = [Math.ceil(frame.width / coarseness), Math.ceil(frame.height / coarseness)];
    return {
      kind: 'rendered',
      id: `${path}:${kind}`,
      contentHash: `${kind}:${described}`,
      width,
      height,
      draw: (ctx) => {
        ctx.save();
        ctx.scale(width / frame.width, height / frame.height);
        ctx.transform(a, b, c, d, e, f);
        draw(ctx);
        ctx.restore();
      },
    };
  };
  const feather = renderer.body.kind === 'drawWithFeather' ? 0 : params.feather * Math.min(scale.x, scale.y);
  const body = texture('mask', coarsenessOf(feather), (ctx) => drawBody(ctx, renderer, inBox));
  const hull =
    renderer.body.kind === 'fillPath' && !params.inverted ? renderer.body.listHull(inBox) : undefined;
  const reach = hull && getMaskReach(hull.map(toFrame), feather, frame);
  const { stroke } = renderer;
  const hasOutline = stroke && params.strokeWidth > 0;
  return {
    layerMask: { textureId: body.id, feather, inverted: params.inverted, box: reach },
    body,
    outline: hasOutline ? texture('mask-stroke', 1, (ctx) => drawOutline(ctx, stroke, inBox)) : null,
  };
}
