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
