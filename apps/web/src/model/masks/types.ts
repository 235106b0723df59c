import type { DrawingContext } from '../graphics/types.ts';
import type { ElementParams, ParamDefinition } from '../params/types.ts';

export interface MaskInstance {
  readonly id: string;
  readonly type: string;
  readonly params: ElementParams;
}

/** The box a mask is drawn into: the element's displayed size in pixels. */
interface MaskBox {
  readonly resolvedParams: ElementParams;
  readonly width: number;
  readonly height: number;
}
type MaskPath = (box: MaskBox) => Path2D;

/** What a mask leaves visible. */
export type MaskBodyRenderer =
  | { readonly kind: 'fillPath'; readonly buildPath: MaskPath }
  /** White where the element shows. */
  | { readonly kind: 'drawOpaque'; readonly drawOpaque: (box: MaskBox & { ctx: DrawingContext }) => void }
  /** Draws its own soft edge; without feather the plain path is the faster way. */
  | {
      readonly kind: 'drawWithFeather';
      readonly drawWithFeather: (box: MaskBox & { ctx: DrawingContext; feather: number }) => void;
      readonly opaqueFastPath?: { readonly buildPath: MaskPath };
    };

/** The outline above the masked element. */
export type MaskStrokeRenderer =
  | { readonly kind: 'strokeFromPath'; readonly buildStrokePath: MaskPath }
  | {
      readonly kind: 'renderStroke';
      readonly renderStroke: (box: MaskBox & { ctx: DrawingContext }) => void;
    };

export interface MaskRenderer {
  readonly body: MaskBodyRenderer;
  readonly stroke?: MaskStrokeRenderer;
}

export interface MaskDefinition {
  readonly type: string;
  readonly name: string;
  readonly params: readonly ParamDefinition[];
  readonly renderer: MaskRenderer;
  /** Only a false answer leaves the element unmasked: a text mask without text, an open path. */
  readonly isActive?: (params: ElementParams) => boolean;
  /** A new mask that suits an element of this size. */
  readonly buildDefault: (input: {
    elementSize?: { readonly width: number; readonly height: number };
  }) => Omit<MaskInstance, 'id'>;
}
