import type { FrameDescriptor } from '../../core/frame.ts';
import type { Box, Pixels } from '../../core/index.ts';
import type { DrawingContext } from '../../model/graphics/types.ts';

/** A decoded film frame stays open until the frame that shows it is composited. */
export type PictureSource = HTMLImageElement | HTMLCanvasElement | OffscreenCanvas | ImageBitmap | VideoFrame;

/** A picture that exists already (a film frame, an image, a sticker, a drawn graphic), or another frame. */
export interface ExternalTexture {
  readonly kind: 'external';
  readonly id: string;
  readonly source: PictureSource | Pixels | FrameDescriptor;
  readonly width: number;
  readonly height: number;
  /** Tells apart the pictures of a canvas that is drawn on again and again. */
  readonly contentKey?: string;
}

/** A picture drawn only when its hash or size changes. */
export interface RenderedTexture {
  readonly kind: 'rendered';
  readonly id: string;
  readonly contentHash: string;
  readonly width: number;
  readonly height: number;
  /** Whole pixels outside which nothing is painted: only this part is drawn, sent and composited. */
  readonly box?: Box;
  /** Paints into a cleared context of that size. */
  readonly draw: (context: DrawingContext) => void;
}

export type FrameTexture = ExternalTexture | RenderedTexture;
