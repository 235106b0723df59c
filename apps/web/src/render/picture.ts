import type { Pixels, Size } from '../core/index.ts';
import type { PictureSource } from './frame/frame-types.ts';

/** A clip's own picture on its way to the compositor. */
export interface Picture<Source = PictureSource> {
  readonly source: Source;
  readonly width: number;
  readonly height: number;
  /** Tells apart the pictures of one canvas that is drawn on again and again. */
  readonly contentKey?: string;
  /** The size of what this is a smaller or larger copy of. */
  readonly original?: Size;
  /** An SVG, which can be drawn anew at any size. */
  readonly vector?: HTMLImageElement;
}

/** After its stages, a picture may be plain bytes. */
export type ClipPicture = Picture<PictureSource | Pixels>;
