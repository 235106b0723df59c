import type { LucideIcon } from 'lucide-react';
import type { Point } from '../../lib/points.ts';
import type { SnapLine } from '../elements/canvas-snapping.ts';
import type { ElementBounds } from '../elements/transform.ts';
import type { DrawingContext } from '../graphics/types.ts';
import type { ParamDefinition, ParamValue } from '../params/types.ts';
import type { TextLayoutParams } from '../text/layout.ts';

/**
 * A mask lives in the box of its clip, as if the clip were neither turned nor mirrored:
 *
 *     .--------------------------------.
 *     |                 .------.       |    centerX, centerY   from + to o, in fractions of the box
 *     |               + |  o   |       |    width, height      fractions of the box
 *     |                 '------'       |    rotation           degrees, clockwise about o
 *     '--------------------------------'
 */
export interface MaskInstance {
  readonly id: string;
  /** A `MaskType`, unless the project comes from elsewhere. */
  readonly type: string;
  /** As stored, so anything may be missing: `readMask` gives them complete. */
  readonly params: StoredMaskParams;
}

export type MaskType =
  'rectangle' | 'ellipse' | 'split' | 'cinematic-bars' | 'heart' | 'diamond' | 'star' | 'text' | 'freeform';

/** An anchor of a drawn path; the two control points are offsets from it. All in fractions of the clip's box. */
export interface FreeformPathPoint extends Point {
  readonly id: string;
  readonly inX: number;
  readonly inY: number;
  readonly outX: number;
  readonly outY: number;
}

export type StoredMaskParams = Readonly<Record<string, ParamValue | readonly FreeformPathPoint[]>>;

export type MaskPlace = { readonly centerX: number; readonly centerY: number; readonly rotation: number };

export type BaseMaskParams = {
  readonly feather: number;
  readonly inverted: boolean;
  readonly strokeColor: string;
  /** Canvas pixels. */
  readonly strokeWidth: number;
  readonly strokeAlign: 'inside' | 'center' | 'outside';
};

/** What masks of all types have. */
export type MaskParams = BaseMaskParams & MaskPlace;

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** The clip's box on the canvas. Both sizes are above 0. */
export type MaskBounds = Omit<ElementBounds, 'rotation'>;

// Drawing

/** The box a mask is drawn into: the clip's size in canvas pixels. */
export interface MaskBox<Params = MaskParams> extends Size {
  readonly resolvedParams: Params;
}

type MaskSurface<Params> = MaskBox<Params> & { readonly ctx: DrawingContext };

/** What a mask leaves visible. */
type MaskBodyRenderer<Params> =
  | {
      readonly kind: 'fillPath';
      buildPath(box: MaskBox<Params>): Path2D;
      /** Points between which the whole path lies. */
      listHull(box: MaskBox<Params>): Point[];
    }
  /** White where the element shows. */
  | { readonly kind: 'drawOpaque'; drawOpaque(surface: MaskSurface<Params>): void }
  /** Draws its own soft edge; without feather the plain path is the faster way. */
  | {
      readonly kind: 'drawWithFeather';
      drawWithFeather(surface: MaskSurface<Params> & { feather: number }): void;
      readonly opaqueFastPath?: { buildPath(box: MaskBox<Params>): Path2D };
    };

/** The outline above the masked element. */
type MaskStrokeRenderer<Params> =
  | { readonly kind: 'strokeFromPath'; buildStrokePath(box: MaskBox<Params>): Path2D }
  | { readonly kind: 'renderStroke'; renderStroke(surface: MaskSurface<Params>): void };

export interface MaskRenderer<Params = MaskParams> {
  readonly body: MaskBodyRenderer<Params>;
  readonly stroke?: MaskStrokeRenderer<Params>;
}

// Editing on the preview; all places are canvas pixels

export type MaskSide = 'left' | 'right' | 'top' | 'bottom';

/** What a drag acts on. */
export type MaskHandleId =
  | { readonly kind: 'position' | 'rotation' | 'feather' | 'scale' }
  | { readonly kind: 'edge'; readonly side: MaskSide }
  | {
      readonly kind: 'corner';
      readonly corner: { readonly x: 'left' | 'right'; readonly y: 'top' | 'bottom' };
    }
  | { readonly kind: 'anchor'; readonly pointId: string }
  | { readonly kind: 'segment'; readonly index: number };

export type MaskHandle = Point & { readonly id: MaskHandleId; readonly cursor: string } & (
    | { readonly kind: 'icon'; readonly icon: 'rotate' | 'feather' }
    | { readonly kind: 'edge'; readonly edgeAxis: 'horizontal' | 'vertical'; readonly rotation: number }
    | { readonly kind: 'corner' }
    | { readonly kind: 'point'; readonly isSelected?: boolean }
  );

interface OverlayBox extends Size {
  readonly center: Point;
  readonly rotation: number;
}

/** An outline; with a `handleId` it can be dragged. */
export type MaskOverlay = {
  readonly id: string;
  readonly handleId?: MaskHandleId;
  readonly cursor?: string;
} & (
  | { readonly type: 'line'; readonly start: Point; readonly end: Point }
  | (OverlayBox & { readonly type: 'rect'; readonly dashed: boolean })
  /** Its path counts in screen pixels from the box's top left corner. */
  | (OverlayBox & { readonly type: 'shape'; readonly pathData: string })
  | {
      readonly type: 'canvas-path';
      readonly pathData: string;
      readonly strokeOpacity?: number;
      /** Screen pixels. */
      readonly strokeWidth?: number;
    }
);

export interface MaskView<Params = MaskParams> {
  readonly params: Params;
  readonly bounds: MaskBounds;
  /** Screen pixels for each canvas pixel. */
  readonly displayScale: number;
}

interface MaskControls {
  readonly handles: readonly MaskHandle[];
  readonly overlays: readonly MaskOverlay[];
}

interface GrabbedMask<Params> {
  readonly handleId: MaskHandleId;
  readonly startParams: Params;
  readonly bounds: MaskBounds;
  readonly canvasSize: Size;
  /** How the canvas is turned about its middle, seen from the upright clip. */
  readonly canvasRotation?: number;
}

/** The whole way of the pointer since the press. */
export interface MaskDrag<Params = MaskParams> extends GrabbedMask<Params> {
  readonly startCanvasX: number;
  readonly startCanvasY: number;
  readonly deltaX: number;
  readonly deltaY: number;
}

export interface MaskSnap<Params = MaskParams> extends GrabbedMask<Params> {
  readonly proposedParams: Params;
  readonly snapThreshold: Point;
}

export interface SnappedMask<Params = MaskParams> {
  readonly params: Params;
  /** From the middle of the canvas. */
  readonly activeLines: readonly SnapLine[];
}

interface MaskInteraction<Params = MaskParams> {
  getInteraction(view: MaskView<Params>): MaskControls;
  snap(input: MaskSnap<Params>): SnappedMask<Params>;
}

export type MaskSizeMode = 'width-height' | 'height-only' | 'width-only' | 'uniform' | 'none';

export interface MaskDefinition<Params extends MaskParams = MaskParams> {
  readonly type: MaskType;
  readonly name: string;
  readonly features: {
    readonly hasPosition: boolean;
    readonly hasRotation: boolean;
    readonly sizeMode: MaskSizeMode;
  };
  readonly params: readonly ParamDefinition[];
  readonly renderer: MaskRenderer<Params>;
  readonly interaction: MaskInteraction<Params>;
  /** Only a false answer leaves the element unmasked: a text mask without text, an open path. */
  isActive?(params: Params): boolean;
  /** The text whose font must be there before the mask is drawn. */
  getText?(params: Params): TextLayoutParams;
  /** A new mask that suits an element of this size. */
  buildDefault(input: { elementSize?: Size }): { readonly type: MaskType; readonly params: Params };
  /** Only the values that the drag changes. */
  computeParamUpdate(drag: MaskDrag<Params>): Partial<Params>;
}

export interface RegisteredMask extends MaskDefinition {
  readonly icon: { readonly icon: LucideIcon; readonly strokeWidth?: number };
}
