import type { FrameDescriptor, FrameItem, LayerItem, LayerTransform } from '../../core/frame.ts';
import { nearestRightAngle } from '../../lib/points.ts';
import type { ElementTransform } from '../../model/elements/transform.ts';
import { DEFAULT_GRAPHIC_SOURCE_SIZE } from '../../model/graphics/registry.ts';
import type { CanvasSize } from '../../model/project/types.ts';
import type { TransitionWipe } from '../../model/transitions/types.ts';
import type { ClipPicture } from '../picture.ts';
import { getDrawnSize, getRenderPlace, type RenderPlace } from '../render-size.ts';
import { incrementCounter } from '../render-timing.ts';
import {
  type BaseNode,
  BlurBackgroundNode,
  ColorNode,
  EffectLayerNode,
  GraphicNode,
  ImageNode,
  type ResolvedPicture,
  RootNode,
  StickerNode,
  TextNode,
  VideoNode,
  type VisualNode,
} from '../scene/nodes.ts';
import { drawCssBackground } from './css-background.ts';
import type { FrameTexture } from './frame-types.ts';
import { hides, isOpaquePicture } from './hiding.ts';
import { buildMaskTextures, findMask, maskOfWipe } from './mask-texture.ts';
import { findTextBox } from './text-box.ts';
import { describeText, drawTextInFrame } from './text-node.ts';

interface FrameContext extends RenderPlace {
  readonly items: FrameItem[];
  readonly textures: FrameTexture[];
  /** The clip over which the next one comes in, and what lies below it. */
  outgoing?: { readonly box: LayerTransform; readonly below: readonly FrameItem[] };
}

const CLEAR = { color: [0, 0, 0, 1] } as const;

const fullCanvas = ({ width, height }: CanvasSize): LayerTransform => ({
  centerX: width / 2,
  centerY: height / 2,
  width,
  height,
  rotationDegrees: 0,
  flipX: false,
  flipY: false,
});

function addLayer(
  { items, textures, frame }: FrameContext,
  texture: FrameTexture,
  look: Partial<LayerItem> = {},
): void {
  textures.push(texture);
  items.push({
    type: 'layer',
    textureId: texture.id,
    transform: fullCanvas(frame),
    opacity: 1,
    blendMode: 'normal',
    effectPassGroups: [],
    mask: null,
    ...look,
  });
}

/** Another frame comes in as a whole. */
function addFrame(
  items: readonly FrameItem[],
  path: string,
  context: FrameContext,
  look: Partial<LayerItem>,
): void {
  const { frame } = context;
  const source = { ...frame, clear: CLEAR, items };
  addLayer(context, { kind: 'external', id: `${path}:frame`, source, ...frame }, look);
}

function addColor({ params: { color } }: ColorNode, path: string, context: FrameContext): void {
  const { width, height } = context.frame;
  addLayer(context, {
    kind: 'rendered',
    id: `${path}:color`,
    contentHash: `color:${color}`,
    width,
    height,
    draw: (ctx) => drawCssBackground({ ctx, width, height, css: color }),
  });
}

function addEffectLayer({ resolved }: EffectLayerNode, _path: string, { items }: FrameContext): void {
  if (resolved) items.push({ type: 'sceneEffect', effectPassGroups: [resolved.passes] });
}

/** The picture covers the whole frame before it is blurred. */
function addBlurBackground({ resolved }: BlurBackgroundNode, path: string, context: FrameContext): void {
  if (!resolved) return;
  const { backdrop, opacity, passes } = resolved;
  const { frame } = context;
  const cover = Math.max(frame.width / backdrop.width, frame.height / backdrop.height);
  const transform = {
    ...fullCanvas(frame),
    width: backdrop.width * cover,
    height: backdrop.height * cover,
  };
  const texture: FrameTexture = { kind: 'external', id: `${path}:blur-background`, ...backdrop };
  const look = { transform, effectPassGroups: passes.length > 0 ? [passes] : [] };
  if (opacity === 1 || isOpaquePicture(backdrop)) {
    addLayer(context, texture, { ...look, opacity });
    return;
  }
  const items: FrameItem[] = [];
  addLayer({ ...context, items }, texture, look);
  addFrame(items, path, context, { opacity });
}

function addText({ params, resolved }: TextNode, path: string, context: FrameContext): void {
  const box = findTextBox({ params, resolved }, context);
  if (!resolved || !box) return;
  const { opacity, effectPasses } = resolved;
  addLayer(
    context,
    {
      kind: 'rendered',
      id: `${path}:text`,
      contentHash: `text:${describeText(params, resolved)}`,
      ...context.frame,
      box,
      draw: (ctx) => drawTextInFrame(ctx, { params, resolved }, context),
    },
    { opacity, blendMode: params.blendMode, effectPassGroups: effectPasses },
  );
}

function pictureOf(node: VisualNode): ClipPicture | null {
  if (!node.resolved) return null;
  if (!(node instanceof GraphicNode)) return (node.resolved as ResolvedPicture).picture;
  const { resolved } = node;
  const size = DEFAULT_GRAPHIC_SOURCE_SIZE;
  return resolved && { source: node.getSource(resolved), width: size, height: size };
}

function placeLayer(transform: ElementTransform, picture: ClipPicture, place: RenderPlace): LayerTransform {
  const { position, rotate, flipX, flipY, scaleX, scaleY } = transform;
  const { frame } = place;
  return {
    ...getDrawnSize(picture.original ?? picture, transform, place),
    centerX: frame.width / 2 + position.x,
    centerY: frame.height / 2 + position.y,
    rotationDegrees: rotate,
    // A negative scale mirrors as well, and twice is not at all.
    flipX: flipX !== scaleX < 0,
    flipY: flipY !== scaleY < 0,
  };
}

/** The same box seen from its corner at the frame's top left: over turned and mirrored clips, too, wipes run as named. */
function standUpright(box: LayerTransform, { rotate }: ElementTransform): LayerTransform {
  const turned = nearestRightAngle(rotate);
  const size = turned % 180 === 0 ? {} : { width: box.height, height: box.width };
  return { ...box, ...size, rotationDegrees: box.rotationDegrees - turned, flipX: false, flipY: false };
}

function addClip(
  { params, resolved }: VisualNode,
  picture: ClipPicture,
  path: string,
  context: FrameContext,
  { opacity, wipe }: { opacity: number; wipe?: TransitionWipe },
): void {
  if (!resolved) return;
  const transform = placeLayer(resolved.transform, picture, context);
  const own = findMask(params.masks);
  const found = own ?? (wipe && maskOfWipe(wipe));
  const box = own ? transform : standUpright(transform, params.transform);
  const mask = found && buildMaskTextures({ mask: found, path, box, place: context });
  addLayer(
    context,
    { kind: 'external', id: `${path}:source`, ...picture },
    {
      transform,
      opacity: resolved.opacity * opacity,
      blendMode: resolved.transition.blendMode ?? params.blendMode,
      effectPassGroups: resolved.effectPasses,
      mask: mask?.layerMask ?? null,
    },
  );
  if (mask) context.textures.push(mask.body);
  if (mask?.outline) addLayer(context, mask.outline);
}

/** A wipe at its end. */
const WHOLE_CLIP: TransitionWipe = { centerX: -0.5, centerY: 0, rotation: 0, inverted: false };

/**
 * A clip usually comes in over the outgoing one. Where that would show beside or through it to the end, the whole frame
 * without the outgoing clip comes in instead.
 */
function addVisual(node: VisualNode, path: string, context: FrameContext): void {
  const { params, resolved } = node;
  const picture = pictureOf(node);
  if (!resolved || !picture) return;
  const { frame, canvas, items, textures } = context;
  const { transition, transitionOpacity: opacity, settled = resolved } = resolved;
  const { cover, wipe } = transition;
  const box = placeLayer(settled.transform, picture, getRenderPlace(undefined, canvas));
  const outgoing = cover?.role === 'incoming' ? context.outgoing : undefined;
  context.outgoing = cover?.role === 'outgoing' ? { box, below: [...items] } : undefined;
  const isPlain = params.blendMode === 'normal' && !findMask(params.masks);
  const isCovering = outgoing && isPlain && hides(box, outgoing.box, fullCanvas(canvas));
  if (!outgoing || (isCovering && settled.opacity === 1 && isOpaquePicture(picture))) {
    addClip(node, picture, path, context, { opacity, wipe });
    return;
  }
  const incoming = [...outgoing.below];
  addClip(node, picture, path, { ...context, items: incoming }, { opacity: 1 });
  // Where nothing shows beside the clip, the frame comes in just as far as the clip would.
  const shown = isCovering && transition.scale !== 1 ? WHOLE_CLIP : wipe;
  const place = isCovering
    ? standUpright(placeLayer(resolved.transform, picture, context), params.transform)
    : fullCanvas(frame);
  const mask =
    shown &&
    buildMaskTextures({ mask: maskOfWipe(shown), path: `${path}:frame`, box: place, place: context });
  if (mask) textures.push(mask.body);
  addFrame(incoming, path, context, { opacity, mask: mask?.layerMask ?? null });
}

type Add = (node: never, path: string, context: FrameContext) => void;

/** Nodes of other kinds draw nothing themselves. */
const ADDERS = new Map<unknown, Add>([
  [ColorNode, addColor],
  [BlurBackgroundNode, addBlurBackground],
  [VideoNode, addVisual],
  [ImageNode, addVisual],
  [StickerNode, addVisual],
  [GraphicNode, addVisual],
  [TextNode, addText],
  [EffectLayerNode, addEffectLayer],
]);

function visit(node: BaseNode, path: string, context: FrameContext): void {
  ADDERS.get(node.constructor)?.(node as never, path, context);
  node.children.forEach((child, index) => {
    if (child.resolved || !child.times) visit(child, `${path}:${index}`, context);
  });
}

/** What the compositor needs for one frame of a resolved tree. */
export function buildFrameDescriptor(input: { node: BaseNode; renderer: CanvasSize }): {
  frame: FrameDescriptor;
  textures: FrameTexture[];
} {
  const { node, renderer } = input;
  const canvas = node instanceof RootNode ? node.params.canvasSize : undefined;
  const context: FrameContext = { ...getRenderPlace(canvas, renderer), items: [], textures: [] };
  visit(node, 'root', context);
  const { frame, items, textures } = context;
  incrementCounter({ name: 'frameItems', by: items.length });
  incrementCounter({ name: 'frameTextures', by: textures.length });
  return { frame: { ...frame, clear: CLEAR, items }, textures };
}
