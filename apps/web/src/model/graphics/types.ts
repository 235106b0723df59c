import type { ElementParams, ParamDefinition } from '../params/types.ts';

export type DrawingContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

export interface GraphicDefinition {
  readonly id: string;
  readonly name: string;
  readonly keywords: readonly string[];
  readonly params: readonly ParamDefinition[];
  /** Clears the rectangle from (0, 0) to (width, height) and draws the whole shape into it. */
  readonly render: (input: {
    ctx: DrawingContext;
    params: ElementParams;
    width: number;
    height: number;
  }) => void;
}
