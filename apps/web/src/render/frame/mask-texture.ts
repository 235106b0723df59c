import type { LayerMask, LayerTransform } from '../../core/frame.ts';
import type { DrawingContext } from '../../model/graphics/types.ts';
import { masksRegistry } from '../../model/masks/registry.ts';
import { splitMaskRenderer } from '../../model/masks/split.ts';
import type { MaskInstance, MaskRenderer } from '../../model/masks/types.ts';
import type { RenderPlace, RenderScale } from '../render-size.ts';
import type { RenderedTexture } from './frame-types.ts';

/** A clip's mask, and the outline that is drawn above the clip. */
interface MaskTextures {
  readonly layerMask: LayerMask;
  readonly body: RenderedTexture;
  readonly outline: RenderedTexture | null;
}

/** Lets a context of the frame's size draw into a layer's box, in canvas pixels from its top left corner. */
function enterBox(ctx: DrawingContext, box: LayerTransform, scale: RenderScale): void {
  ctx.translate(box.centerX, box.centerY);
  ctx.rotate((box.rotationDegrees * Math.PI) / 180);
  ctx.scale(box.flipX ? -1 : 1, box.flipY ? -1 : 1);
  ctx.translate(-box.width / 2, -box.height / 2);
  ctx.scale(scale.x, scale.y);
}

function drawBody(
  ctx: DrawingContext,
  { body }: MaskRenderer,
  box: { resolvedParams: MaskInstance['params']; width: number; height: number },
  feather: number,
): void {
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

function drawOutline(
  ctx: DrawingContext,
  stroke: NonNullable<MaskRenderer['stroke']>,
  box: { resolvedParams: MaskInstance['params']; width: number; height: number },
): void {
  ctx.beginPath();
  ctx.rect(0, 0, box.width, box.height);
  ctx.clip();
  if (stroke.kind === 'renderStroke') {
    stroke.renderStroke({ ...box, ctx });
  } else {
    ctx.strokeStyle = String(box.resolvedParams.strokeColor ?? '#ffffff');
    ctx.lineWidth = Number(box.resolvedParams.strokeWidth ?? 0);
    ctx.stroke(stroke.buildStrokePath(box));
  }
}

/** A clip's own mask replaces the one of a wipe. Masks of a kind that isn't known leave the clip whole. */
export function findMask(
  masks: readonly MaskInstance[] | undefined,
  transitionMask: MaskInstance | undefined,
): { mask: MaskInstance; renderer: MaskRenderer } | null {
  const [own] = masks ?? [];
  if (!own) return transitionMask ? { mask: transitionMask, renderer: splitMaskRenderer } : null;
  if (!masksRegistry.has(own.type)) return null;
  const { isActive, renderer } = masksRegistry.get(own.type);
  return isActive?.(own.params) === false ? null : { mask: own, renderer };
}

export function buildMaskTextures(input: {
  path: string;
  mask: MaskInstance;
  renderer: MaskRenderer;
  box: LayerTransform;
  place: RenderPlace;
}): MaskTextures {
  const { path, mask, renderer, box } = input;
  const { frame, scale } = input.place;
  const { params } = mask;
  const feather = Number(params.feather ?? 0);
  const inBox = { resolvedParams: params, width: box.width / scale.x, height: box.height / scale.y };
  const described = JSON.stringify([mask.type, params, box, frame]);
  const texture = (kind: 'mask' | 'mask-stroke', draw: (ctx: DrawingContext) => void): RenderedTexture => ({
    kind: 'rendered',
    id: `${path}:${kind}`,
    contentHash: `${kind}:${described}`,
    width: frame.width,
    height: frame.height,
    draw: (ctx) => {
      ctx.save();
      enterBox(ctx, box, scale);
      draw(ctx);
      ctx.restore();
    },
  });
  const body = texture('mask', (ctx) => drawBody(ctx, renderer, inBox, feather));
  const { stroke } = renderer;
  const hasOutline = stroke && Number(params.strokeWidth ?? 0) > 0;
  return {
    layerMask: {
      textureId: body.id,
      feather: renderer.body.kind === 'drawWithFeather' ? 0 : feather * Math.min(scale.x, scale.y),
      inverted: params.inverted === true,
    },
    body,
    outline: hasOutline ? texture('mask-stroke', (ctx) => drawOutline(ctx, stroke, inBox)) : null,
  };
}
