import type { DrawingContext } from '../graphics/types.ts';
import type { ElementParams } from '../params/types.ts';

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
