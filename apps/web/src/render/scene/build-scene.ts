import { getGoverningKeys } from '../../model/animation/own-values.ts';
import { resolveNumberAtTime } from '../../model/animation/values.ts';
import type { ElementTransform } from '../../model/elements/transform.ts';
import type {
  ImageElement,
  TextElement,
  TrackElement,
  VideoElement,
  VisualElement,
} from '../../model/elements/types.ts';
import type { CanvasSize, MediaAsset, ProjectBackground, SceneTracks } from '../../model/project/types.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { dissolveTransition } from '../../model/transitions/definitions.ts';
import type { TransitionWindow } from '../../model/transitions/types.ts';
import { extendedNodeWindow, resolveTrackTransitions } from '../../model/transitions/windows.ts';
import { readBackdropStages, readPictureStages } from '../stages/picture-stages.ts';
import { DEFAULT_BACKGROUND_BLUR_INTENSITY } from './blur-background.ts';
import { listDrawnElements, listDrawnTracks } from './drawing-order.ts';
import {
  buildTransformFromParams,
  readBlendModeFromParams,
  readOpacityFromParams,
} from './element-readers.ts';
import {
  type BaseNode,
  BlurBackgroundNode,
  ColorNode,
  EffectLayerNode,
  type FilmTiming,
  GraphicNode,
  ImageNode,
  MissingMediaNode,
  type NodeSpan,
  RootNode,
  StickerNode,
  TextNode,
  VideoNode,
  type VideoParams,
} from './nodes.ts';

/** Larger pictures are scaled down once for the preview. */
const PREVIEW_IMAGE_SIZE = 2048;

export interface SceneInput {
  readonly canvasSize: CanvasSize;
  readonly tracks: SceneTracks;
  readonly mediaAssets: readonly MediaAsset[];
  readonly duration: MediaTime;
  readonly background: ProjectBackground;
  readonly isPreview?: boolean;
  /** Leaves out clips that can't be drawn, as the preview does; otherwise the first such frame fails. */
  readonly skipsBrokenClips?: boolean;
  /** A render beside the preview names itself here, so that both read films with decoders of their own. */
  readonly requester?: string;
}

interface SceneContext extends SceneInput {
  readonly assetsById: ReadonlyMap<string, MediaAsset>;
}

const filmTiming = ({ freezeSourceTime, reversed, sourceDuration, retime }: VideoElement): FilmTiming => ({
  freezeSourceTime,
  reversed,
  sourceDuration,
  retime,
});

const isMedia = (element: TrackElement): element is VideoElement | ImageElement =>
  element.type === 'video' || element.type === 'image';

/** A clip's asset when it can be drawn; clips can name one that is gone. */
function drawableAsset(element: VideoElement | ImageElement, { assetsById }: SceneContext) {
  const asset = assetsById.get(element.mediaId);
  return asset?.file && asset.url ? asset : undefined;
}

const requesterFor = (id: string, { requester }: SceneContext) => (requester ? `${requester}:${id}` : id);

const maxSizeOf = ({ isPreview }: SceneContext) => (isPreview ? PREVIEW_IMAGE_SIZE : undefined);

/** Transitions go by how a clip is turned on the whole: keys that were set by hand take the place of its own angle. */
function readTransform(element: VisualElement): ElementTransform {
  const transform = buildTransformFromParams(element);
  const rotate = resolveNumberAtTime({
    animations: getGoverningKeys(element),
    propertyPath: 'transform.rotate',
    localTime: 0,
    baseValue: transform.rotate,
  });
  return { ...transform, rotate };
}

const readLook = (element: VisualElement) => ({
  name: element.name,
  effects: element.effects ?? [],
  transform: readTransform(element),
  opacity: readOpacityFromParams(element),
  blendMode: readBlendModeFromParams(element),
  animations: element.animations,
});

const ownSpan = ({ startTime, duration, trimStart, trimEnd }: TrackElement): NodeSpan => ({
  timeOffset: startTime,
  duration,
  trimStart,
  trimEnd,
});

function mediaNode(
  element: VideoElement | ImageElement,
  window: TransitionWindow | undefined,
  context: SceneContext,
): BaseNode | undefined {
  const asset = drawableAsset(element, context);
  const { ramp, geometry, ...span } = extendedNodeWindow({ element, window });
  if (!asset) return new MissingMediaNode({ ...span, name: element.name }, span);
  if (asset.type !== element.type) return undefined;
  const readShared = () => ({
    ...readLook(element),
    ...span,
    opacityRamp: ramp,
    transitionGeometry: geometry,
    url: asset.url,
    pictureStages: readPictureStages(element),
    masks: element.masks ?? [],
  });
  if (element.type === 'image') {
    const maxSourceSize = maxSizeOf(context);
    return new ImageNode(() => ({ ...readShared(), maxSourceSize }), span);
  }
  const readVideo = (): VideoParams => ({
    ...readShared(),
    mediaId: asset.id,
    instanceId: requesterFor(element.id, context),
    file: asset.file,
    firstTimestamp: asset.firstTimestamp,
    ...filmTiming(element),
  });
  return new VideoNode(readVideo, span);
}

function textNode(element: TextElement, { canvasSize: { width, height } }: SceneContext): TextNode {
  const canvas = { canvasCenter: { x: width / 2, y: height / 2 }, canvasHeight: height };
  const read = () => ({ ...element, ...readLook(element), ...canvas, textBaseline: 'middle' as const });
  return new TextNode(read, ownSpan(element));
}

function elementNode(
  element: TrackElement,
  windows: ReadonlyMap<string, TransitionWindow>,
  context: SceneContext,
): BaseNode | undefined {
  if (isMedia(element)) return mediaNode(element, windows.get(element.id), context);
  if (element.type === 'audio') return undefined;
  if (element.type === 'text') return textNode(element, context);
  const { name, params } = element;
  const span = ownSpan(element);
  if (element.type === 'effect') {
    return new EffectLayerNode({ ...span, name, effectType: element.effectType, effectParams: params }, span);
  }
  if (element.type === 'sticker') {
    const { stickerId, intrinsicWidth, intrinsicHeight } = element;
    const read = () => ({ ...readLook(element), ...span, stickerId, intrinsicWidth, intrinsicHeight });
    return new StickerNode(read, span);
  }
  const { definitionId, masks = [] } = element;
  return new GraphicNode(() => ({ ...readLook(element), ...span, definitionId, params, masks }), span);
}

/** Whatever way the clips go, their backdrops lie still: one dissolves into the next, or both go through black. */
function withBackdropTransition(element: VideoElement | ImageElement) {
  const { transitionOut } = element;
  if (!transitionOut || transitionOut.type === 'fade-to-black') return element;
  return { ...element, transitionOut: { ...transitionOut, type: dissolveTransition.type } };
}

function backgroundNodes(context: SceneContext): BaseNode[] {
  const { background, tracks } = context;
  if (background.type === 'color') {
    return background.color === 'transparent' ? [] : [new ColorNode({ color: background.color })];
  }
  if (tracks.main.hidden) return [];
  const elements = listDrawnElements(tracks.main).filter(isMedia);
  const windows = resolveTrackTransitions({ elements: elements.map(withBackdropTransition) });
  return elements.flatMap((element) => {
    const asset = drawableAsset(element, context);
    if (!asset || asset.type === 'audio') return [];
    const window = extendedNodeWindow({ element, window: windows.get(element.id) });
    const { timeOffset, duration, trimStart, trimEnd, ramp: opacityRamp } = window;
    const span = { timeOffset, duration, trimStart, trimEnd, opacityRamp };
    const read = () => ({
      ...span,
      name: element.name,
      mediaId: asset.id,
      // Never the clip's own name: of two requests under one name, only the later is decoded.
      instanceId: `${requesterFor(element.id, context)}:backdrop`,
      url: asset.url,
      file: asset.file,
      firstTimestamp: asset.firstTimestamp,
      mediaType: asset.type,
      maxSourceSize: maxSizeOf(context),
      ...(element.type === 'video' && filmTiming(element)),
      pictureStages: readBackdropStages(element),
      blurIntensity: background.blurIntensity ?? DEFAULT_BACKGROUND_BLUR_INTENSITY,
    });
    return new BlurBackgroundNode(read, span);
  });
}

/** The tree of all that a scene draws, bottom first. */
export function buildScene(input: SceneInput): RootNode {
  const { duration, canvasSize, tracks, mediaAssets, isPreview, skipsBrokenClips = isPreview } = input;
  const context = { ...input, assetsById: new Map(mediaAssets.map((asset) => [asset.id, asset])) };
  const root = new RootNode({ duration, canvasSize, skipsBrokenClips });
  for (const node of backgroundNodes(context)) root.add(node);
  for (const track of listDrawnTracks(tracks)) {
    const elements = listDrawnElements(track);
    const windows = resolveTrackTransitions({ elements: elements.filter(isMedia) });
    for (const element of elements) {
      const node = elementNode(element, windows, context);
      if (node) root.add(node);
    }
  }
  return root;
}
