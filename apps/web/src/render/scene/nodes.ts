/** What a scene draws, without a time. Resolving the tree at a time fills in each node's `resolved`. */
import type { EffectPass, EffectPassGroup } from '../../core/frame.ts';
import { createCanvasSurface } from '../../lib/canvas-surface.ts';
import type { ElementAnimations } from '../../model/animation/types.ts';
import type { EffectInstance } from '../../model/effects/types.ts';
import type { BlendMode } from '../../model/elements/blend-modes.ts';
import type { ElementTransform } from '../../model/elements/transform.ts';
import type { Retime, TextElement } from '../../model/elements/types.ts';
import { DEFAULT_GRAPHIC_SOURCE_SIZE, getGraphicDefinition } from '../../model/graphics/registry.ts';
import type { MaskInstance } from '../../model/masks/types.ts';
import type { ElementParams } from '../../model/params/types.ts';
import type { CanvasSize, MediaType } from '../../model/project/types.ts';
import type { MeasuredTextElement } from '../../model/text/measure.ts';
import type { MediaTime } from '../../model/time/types.ts';
import type {
  TransitionGeometry,
  TransitionGeometryTrack,
  TransitionRamp,
} from '../../model/transitions/types.ts';
import type { ClipPicture } from '../picture.ts';
import type { PictureStages } from '../stages/picture-stages.ts';

/** When something is drawn. */
interface NodeTimes {
  readonly timeOffset: MediaTime;
  readonly duration: MediaTime;
}

export class BaseNode<Params extends object = object, Resolved extends object = object> {
  /** Known before the params are: most clips of a long timeline are far from the time that is drawn. */
  readonly times?: NodeTimes;
  /** Null while the node draws nothing. */
  resolved: Resolved | null = null;
  /** From bottom to top. */
  children: BaseNode[] = [];
  #params: Params | (() => Params);

  /** Params given as a function are worked out when they are first needed. */
  constructor(params?: Params | (() => Params), times?: NodeTimes) {
    this.#params = params ?? ({} as Params);
    this.times = times;
  }

  get params(): Params {
    if (typeof this.#params === 'function') this.#params = this.#params();
    return this.#params;
  }

  add(child: BaseNode): this {
    this.children.push(child);
    return this;
  }

  remove(child: BaseNode): this {
    this.children = this.children.filter((one) => one !== child);
    return this;
  }
}

interface RootParams {
  readonly duration?: MediaTime;
  /** Positions and texts count in pixels of this canvas, whatever size is rendered. */
  readonly canvasSize?: CanvasSize;
  /** A clip that can't be drawn is left out instead of failing the frame. */
  readonly skipsBrokenClips?: boolean;
}

export class RootNode extends BaseNode<RootParams> {
  /** Says of each clip that the frame leaves out why it can't be drawn. */
  problems: readonly string[] = [];

  get duration(): MediaTime {
    return this.params.duration ?? 0;
  }
}

/** The part of its source that a node draws; transitions widen it beyond the clip's own span. */
export interface NodeSpan extends NodeTimes {
  readonly trimStart: MediaTime;
  readonly trimEnd: MediaTime;
  readonly opacityRamp?: TransitionRamp;
  readonly transitionGeometry?: TransitionGeometryTrack;
}

export interface VisualParams extends NodeSpan {
  /** The clip's name, for messages. */
  readonly name: string;
  readonly transform: ElementTransform;
  readonly animations?: ElementAnimations;
  readonly opacity: number;
  readonly blendMode: BlendMode;
  readonly effects: readonly EffectInstance[];
  readonly masks?: readonly MaskInstance[];
}

/** A node's looks at a time. Positions are pixels of the rendered frame. */
export interface ResolvedVisualState {
  /** Since the clip's own start: below 0 where a transition shows it earlier. */
  readonly localTime: MediaTime;
  /** With what a transition does to it, as the passes have its blur. */
  readonly transform: ElementTransform;
  readonly opacity: number;
  readonly transitionOpacity: number;
  readonly transition: TransitionGeometry;
  /** Beside a clip that it comes in over, or that comes in over it. Positions are pixels of the canvas. */
  readonly settled?: Pick<VisualParams, 'transform' | 'opacity'>;
  readonly effectPasses: readonly EffectPassGroup[];
}

export interface ResolvedPicture extends ResolvedVisualState {
  readonly picture: ClipPicture;
}

/** Drawn from a source picture that is placed on the canvas. */
export class VisualNode<
  Params extends VisualParams = VisualParams,
  Resolved extends ResolvedVisualState = ResolvedVisualState,
> extends BaseNode<Params, Resolved> {}

interface MediaParams extends VisualParams {
  readonly url: string;
  readonly pictureStages: PictureStages;
}

/** With its trims, what says which frame a film clip shows when. */
export interface FilmTiming {
  readonly freezeSourceTime?: MediaTime;
  readonly reversed?: boolean;
  readonly sourceDuration?: MediaTime;
  readonly retime?: Retime;
}

export interface VideoParams extends MediaParams, FilmTiming {
  readonly mediaId: string;
  /** Who asks for decoded frames. */
  readonly instanceId: string;
  readonly file: File;
  readonly firstTimestamp?: number;
}
export class VideoNode extends VisualNode<VideoParams, ResolvedPicture> {}

interface ImageParams extends MediaParams {
  readonly maxSourceSize?: number;
}
export class ImageNode extends VisualNode<ImageParams, ResolvedPicture> {}

/** A film or picture whose file is gone: it fails the frames that would show it. */
export class MissingMediaNode extends BaseNode<NodeTimes & { readonly name: string }> {}

interface StickerParams extends VisualParams {
  readonly stickerId: string;
  readonly intrinsicWidth?: number;
  readonly intrinsicHeight?: number;
}
export class StickerNode extends VisualNode<StickerParams, ResolvedPicture> {}

interface GraphicParams extends VisualParams {
  readonly definitionId: string;
  readonly params: ElementParams;
}
interface ResolvedGraphic extends ResolvedVisualState {
  readonly resolvedParams: ElementParams;
}
export class GraphicNode extends VisualNode<GraphicParams, ResolvedGraphic> {
  #drawn: { key: string; canvas: OffscreenCanvas } | null = null;

  /** The same canvas as long as the values stay the same, so that it is uploaded once. */
  getSource({ resolvedParams }: { resolvedParams: ElementParams }): OffscreenCanvas {
    const { definitionId } = this.params;
    const definition = getGraphicDefinition({ definitionId });
    const key = JSON.stringify({ definitionId, params: resolvedParams });
    if (this.#drawn?.key === key) return this.#drawn.canvas;
    const size = { width: DEFAULT_GRAPHIC_SOURCE_SIZE, height: DEFAULT_GRAPHIC_SOURCE_SIZE };
    const { canvas, context } = createCanvasSurface({ ...size, willReadFrequently: true });
    definition.render({ ctx: context, params: resolvedParams, ...size });
    this.#drawn = { key, canvas };
    return canvas;
  }
}

interface TextParams extends TextElement {
  readonly transform: ElementTransform;
  readonly opacity: number;
  readonly blendMode: BlendMode;
  readonly effects: readonly EffectInstance[];
  readonly canvasCenter: { readonly x: number; readonly y: number };
  readonly canvasHeight: number;
  readonly textBaseline?: CanvasTextBaseline;
}
export interface ResolvedText {
  /** In canvas pixels: the text is drawn whole under the frame's scale. */
  readonly transform: ElementTransform;
  readonly opacity: number;
  readonly textColor: string;
  readonly backgroundColor: string;
  readonly effectPasses: readonly EffectPassGroup[];
  readonly measuredText: MeasuredTextElement;
  /** A font that arrives late has the text drawn again. */
  readonly isFontReady: boolean;
}
/** Not a `VisualNode`: it is drawn over the whole canvas. */
export class TextNode extends BaseNode<TextParams, ResolvedText> {}

/** The canvas background: a CSS colour or gradients. */
export class ColorNode extends BaseNode<{ readonly color: string }> {}

interface BlurBackgroundParams extends NodeSpan, FilmTiming {
  readonly name: string;
  readonly mediaId: string;
  readonly instanceId: string;
  readonly url: string;
  readonly file: File;
  readonly firstTimestamp?: number;
  readonly mediaType: MediaType;
  readonly maxSourceSize?: number;
  readonly pictureStages: PictureStages;
  readonly blurIntensity: number;
}
/** A blurred copy of a main-track clip behind everything. */
export class BlurBackgroundNode extends BaseNode<
  BlurBackgroundParams,
  { readonly backdrop: ClipPicture; readonly opacity: number; readonly passes: readonly EffectPass[] }
> {}

interface EffectLayerParams extends NodeTimes {
  readonly name: string;
  readonly effectType: string;
  readonly effectParams: ElementParams;
}
/** Changes everything drawn below it. */
export class EffectLayerNode extends BaseNode<
  EffectLayerParams,
  { readonly passes: readonly EffectPass[] }
> {}
