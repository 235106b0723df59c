/** Where a visual element stands on the canvas: scale 1 fits it into the canvas, positions count from its centre. */
export interface ElementTransform {
  readonly scaleX: number;
  readonly scaleY: number;
  /** Canvas pixels, y downwards. */
  readonly position: { readonly x: number; readonly y: number };
  /** Degrees, clockwise. */
  readonly rotate: number;
  readonly flipX: boolean;
  readonly flipY: boolean;
}

/** An element's box on the canvas, in canvas pixels; a negative size means a negative scale. */
export interface ElementBounds {
  readonly cx: number;
  readonly cy: number;
  readonly width: number;
  readonly height: number;
  /** Degrees, clockwise. */
  readonly rotation: number;
}
