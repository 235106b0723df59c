export interface CanvasSurface {
  readonly canvas: OffscreenCanvas;
  readonly context: OffscreenCanvasRenderingContext2D;
}

export function createCanvasSurface({ width, height }: { width: number; height: number }): CanvasSurface {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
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
