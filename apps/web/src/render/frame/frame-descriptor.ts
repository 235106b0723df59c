import type { FrameDescriptor, FrameItem, LayerItem, LayerTransform } from '../../core/frame.ts';
import { clamp } from '../../lib/numbers.ts';
import { turn } from '../../lib/points.ts';
import type { ElementTransform } from '../../model/elements/transform.ts';
import { DEFAULT_GRAPHIC_SOURCE_SIZE } from '../../model/graphics/registry.ts';
import type { CanvasSize } from '../../model/project/types.ts';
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
import { buildBoxTexture, buildMaskTextures, findMask } from './mask-texture.ts';
import { findTextBox } from './text-box.ts';
import { describeText, drawTextInFrame } from './text-node.ts';

interface FrameContext extends RenderPlace {
  readonly items: FrameItem[];
  readonly textures: FrameTexture[];
  /** The clip over which the next one comes in. */
  outgoing?: LayerItem;
}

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
  addLayer(context, texture, { transform, opacity, effectPassGroups: passes.length > 0 ? [passes] : [] });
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

function placeLayer(
  transform: ElementTransform,
  picture: ClipPicture,
  context: FrameContext,
): LayerTransform {
  const { position, rotate, flipX, flipY, scaleX, scaleY } = transform;
  const { frame } = context;
  return {
    ...getDrawnSize(picture.original ?? picture, transform, context),
    centerX: frame.width / 2 + position.x,
    centerY: frame.height / 2 + position.y,
    rotationDegrees: rotate,
    // A negative scale mirrors as well, and twice is not at all.
    flipX: flipX !== scaleX < 0,
    flipY: flipY !== scaleY < 0,
  };
}

/** Whether nothing of a layer can be seen in the frame but what lies behind a box. */
function covers(box: LayerTransform, layer: LayerTransform, frame: CanvasSize): boolean {
  const within = (value: number, end: number) => clamp({ value, min: 0, max: end });
  return [-0.5, 0.5].every((across) =>
    [-0.5, 0.5].every((down) => {
      const corner = turn(across * layer.width, down * layer.height, layer.rotationDegrees);
      const x = within(layer.centerX + corner.x, frame.width) - box.centerX;
      const y = within(layer.centerY + corner.y, frame.height) - box.centerY;
      const inBox = turn(x, y, -box.rotationDegrees);
      return Math.abs(inBox.x) <= box.width / 2 + 1 && Math.abs(inBox.y) <= box.height / 2 + 1;
    }),
  );
}

/**
 * What an incoming clip leaves bare of the outgoing one fades away meanwhile. Behind the incoming clip the outgoing one
 * stays whole: it is drawn once more there.
 */
function fadeBare(incoming: LayerTransform, progress: number, path: string, context: FrameContext): void {
  const { items, textures, frame, outgoing } = context;
  if (!outgoing || items.at(-1) !== outgoing || progress === 0) return;
  if (covers(incoming, outgoing.transform, frame)) return;
  const box = buildBoxTexture(path, incoming, frame);
  const bare = outgoing.opacity * (1 - progress);
  const opacity = (outgoing.opacity - bare) / (1 - bare);
  const mask = { textureId: box.id, feather: 0, inverted: false };
  textures.push(box);
  items.splice(-1, 1, { ...outgoing, opacity: bare }, { ...outgoing, opacity, mask });
}

function addVisual(node: VisualNode, path: string, context: FrameContext): void {
  const { params, resolved } = node;
  const picture = pictureOf(node);
  if (!resolved || !picture) return;
  const transform = placeLayer(resolved.transform, picture, context);
  const { transitionCover: cover, transitionScale: scale = 1 } = resolved;
  if (cover?.role === 'incoming') {
    const whole = { ...transform, width: transform.width / scale, height: transform.height / scale };
    fadeBare(whole, cover.progress, path, context);
  }
  const found = findMask(params.masks, resolved.transitionMask);
  const mask = found && buildMaskTextures({ mask: found, path, box: transform, place: context });
  addLayer(
    context,
    { kind: 'external', id: `${path}:source`, ...picture },
    {
      transform,
      opacity: resolved.opacity,
      blendMode: resolved.transitionBlendMode ?? params.blendMode,
      effectPassGroups: resolved.effectPasses,
      mask: mask?.layerMask ?? null,
    },
  );
  const item = context.items.at(-1);
  const isWhole = item?.type === 'layer' && !mask && item.blendMode === 'normal';
  context.outgoing = cover?.role === 'outgoing' && isWhole ? item : undefined;
  if (mask) context.textures.push(mask.body);
  if (mask?.outline) addLayer(context, mask.outline);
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
  return { frame: { ...frame, clear: { color: [0, 0, 0, 1] }, items }, textures };
}
