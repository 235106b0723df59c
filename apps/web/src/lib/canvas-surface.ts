export interface CanvasSurface {
  readonly canvas: OffscreenCanvas;
  readonly context: OffscreenCanvasRenderingContext2D;
}

export function createCanvasSurface(input: {
  width: number;
  height: number;
  /** Keeps the pixels in memory, for those who read them, or keep the canvas: a lost GPU empties all others. */
  willReadFrequently?: boolean;
}): CanvasSurface {
  const { width, height, willReadFrequently } = input;
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d', { willReadFrequently });
  if (!context) throw new Error('Failed to create 2D rendering context');
  return { canvas, context };
}

/** Setting its size clears a canvas, even when the size stays the same. */
export function fitCanvas(canvas: HTMLCanvasElement, size: { width: number; height: number }): void {
  if (canvas.width !== size.width || canvas.height !== size.height) {
    canvas.width = size.width;
    canvas.height = size.height;
  }
}
