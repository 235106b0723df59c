import { effectsRegistry, resolveEffectPasses } from '../../model/effects/registry.ts';
import { DEFAULT_GRAPHIC_SOURCE_SIZE } from '../../model/graphics/registry.ts';
import { resolveGraphicElementParamsAtTime } from '../../model/graphics/resolve-params.ts';
import type { CanvasSize } from '../../model/project/types.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { getRenderPlace } from '../render-size.ts';
import {
  type BaseNode,
  BlurBackgroundNode,
  EffectLayerNode,
  GraphicNode,
  ImageNode,
  MissingMediaNode,
  RootNode,
  StickerNode,
  TextNode,
  VideoNode,
  VisualNode,
} from '../scene/nodes.ts';
import { loadMaskFont } from './mask-font.ts';
import { resolveBlurBackground, resolveImage, resolveSticker, resolveVideo } from './resolve-media.ts';
import { resolveText } from './resolve-text.ts';
import { getNodeTime, PREPARE_TICKS, type ResolveContext, resolveVisualState } from './resolve-visual.ts';

function resolveGraphic({ params }: GraphicNode, context: ResolveContext): GraphicNode['resolved'] {
  const localTime = getNodeTime(params, context);
  if (localTime === null) return null;
  const size = { width: DEFAULT_GRAPHIC_SOURCE_SIZE, height: DEFAULT_GRAPHIC_SOURCE_SIZE };
  const resolvedParams = resolveGraphicElementParamsAtTime({ element: params, localTime });
  return { ...resolveVisualState(params, size, localTime, context), resolvedParams };
}

function resolveEffectLayer(
  { params }: EffectLayerNode,
  context: ResolveContext,
): EffectLayerNode['resolved'] {
  if (getNodeTime(params, context) === null) return null;
  const { effectType, effectParams } = params;
  const definition = effectsRegistry.get(effectType);
  const passes = resolveEffectPasses({ definition, effectParams, ...context.frame });
  return passes.length > 0 ? { passes } : null;
}

function resolveMissingMedia({ params }: MissingMediaNode, context: ResolveContext): null {
  if (getNodeTime(params, context) === null) return null;
  throw new Error('미디어 파일이 없어요');
}

type Resolver = (node: never, context: ResolveContext) => object | null | Promise<object | null>;

/** Nodes of other kinds look the same at all times. */
const RESOLVERS = new Map<unknown, Resolver>([
  [VideoNode, resolveVideo],
  [ImageNode, resolveImage],
  [MissingMediaNode, resolveMissingMedia],
  [StickerNode, resolveSticker],
  [GraphicNode, resolveGraphic],
  [TextNode, resolveText],
  [BlurBackgroundNode, resolveBlurBackground],
  [EffectLayerNode, resolveEffectLayer],
]);

const nameOf = ({ params }: BaseNode) => ('name' in params ? String(params.name) : '');

/** Without a place for problems, the first one fails the frame. */
async function resolveNode(
  node: BaseNode,
  context: ResolveContext,
  problems: Set<string> | null,
): Promise<void> {
  const resolve = RESOLVERS.get(node.constructor);
  try {
    const font = node instanceof VisualNode && loadMaskFont(node.params, context);
    if (font) await font;
    if (resolve) node.resolved = await resolve(node as never, context);
  } catch (cause) {
    node.resolved = null;
    const reason = cause instanceof Error ? cause.message : String(cause);
    const problem = `"${nameOf(node)}" 클립을 그릴 수 없어요. (${reason})`;
    if (!problems) throw new Error(problem, { cause });
    problems.add(problem);
    return;
  }
  const near = node.children.filter((child) => isNear(child, context));
  await Promise.all(near.map((child) => resolveNode(child, context, problems)));
}

/** Whether there is anything to draw or to prepare. */
function isNear(node: BaseNode, { time }: ResolveContext): boolean {
  const { times } = node;
  if (!times) return true;
  const isDue = time >= times.timeOffset - PREPARE_TICKS && time < times.timeOffset + times.duration;
  if (!isDue) node.resolved = null;
  return isDue;
}

/** Fills in what every node of the tree looks like at a time. One tree can only be resolved for one frame at a time. */
export async function resolveRenderTree(input: {
  node: BaseNode;
  renderer: CanvasSize;
  time: MediaTime;
  isDraft?: boolean;
}): Promise<void> {
  const { node, renderer, time, isDraft } = input;
  const root: RootNode['params'] = node instanceof RootNode ? node.params : {};
  const context = { ...getRenderPlace(root.canvasSize, renderer), time, isDraft };
  const problems = root.skipsBrokenClips ? new Set<string>() : null;
  await resolveNode(node, context, problems);
  if (problems && node instanceof RootNode) node.problems = [...problems];
}
