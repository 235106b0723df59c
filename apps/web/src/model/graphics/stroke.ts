import type { ElementParams, ParamDefinition } from '../params/types.ts';
import type { DrawingContext, GraphicDefinition } from './types.ts';

export const STROKE_ALIGN_PARAM: ParamDefinition = {
  key: 'strokeAlign',
  label: '테두리 위치',
  type: 'select',
  default: 'center',
  group: 'stroke',
  options: [
    { value: 'inside', label: '안쪽' },
    { value: 'center', label: '가운데' },
    { value: 'outside', label: '바깥쪽' },
  ],
};

/** What every shape offers first. */
export const FILL_AND_STROKE_PARAMS: readonly ParamDefinition[] = [
  { key: 'fill', label: '채우기', type: 'color', default: '#ffffff' },
  { key: 'stroke', label: '색상', type: 'color', default: '#000000', group: 'stroke' },
  {
    key: 'strokeWidth',
    label: '너비',
    type: 'number',
    default: 0,
    min: 0,
    max: 64,
    step: 1,
    group: 'stroke',
  },
  STROKE_ALIGN_PARAM,
];

export const CORNER_RADIUS_PARAM: ParamDefinition = {
  key: 'cornerRadius',
  label: '모서리 둥글기',
  type: 'number',
  default: 0,
  min: 0,
  max: 50,
  step: 1,
};

/** An empty canvas of the same size as the one drawn on. */
function scratchFor(context: DrawingContext): DrawingContext | null {
  const { width, height } = context.canvas;
  if (typeof OffscreenCanvas !== 'undefined') return new OffscreenCanvas(width, height).getContext('2d');
  return Object.assign(document.createElement('canvas'), { width, height }).getContext('2d');
}

/** Strokes a closed path so that the whole band lies inside, on or outside its edge. */
export function applyAlignedStroke(input: {
  ctx: DrawingContext;
  path: Path2D;
  strokeWidth: number;
  strokeAlign: string;
  strokeColor: string;
}): void {
  const { ctx, path, strokeWidth, strokeAlign, strokeColor } = input;
  if (!(strokeWidth > 0)) return;
  const stroke = (context: DrawingContext, width: number) => {
    context.strokeStyle = strokeColor;
    context.lineWidth = width;
    context.stroke(path);
  };
  if (strokeAlign === 'inside') {
    ctx.save();
    ctx.clip(path);
    stroke(ctx, strokeWidth * 2);
    ctx.restore();
  } else if (strokeAlign === 'outside') {
    const scratch = scratchFor(ctx);
    if (!scratch) return;
    stroke(scratch, strokeWidth * 2);
    scratch.globalCompositeOperation = 'destination-out';
    scratch.fill(path);
    ctx.drawImage(scratch.canvas, 0, 0);
  } else {
    stroke(ctx, strokeWidth);
  }
}

/** Fills and strokes a shape; `inset` is the room that a centred stroke needs inside the surface. */
export const renderShape =
  (
    buildPath: (input: { params: ElementParams; width: number; height: number; inset: number }) => Path2D,
  ): GraphicDefinition['render'] =>
  ({ ctx, params, width, height }) => {
    const strokeWidth = Math.max(0, Number(params.strokeWidth ?? 0));
    const strokeAlign = String(params.strokeAlign ?? 'center');
    const inset = strokeAlign === 'center' ? strokeWidth / 2 : 0;
    const path = buildPath({ params, width, height, inset });
    ctx.clearRect(0, 0, width, height);
    ctx.fillStyle = String(params.fill ?? '#ffffff');
    ctx.fill(path);
    const strokeColor = String(params.stroke ?? '#000000');
    applyAlignedStroke({ ctx, path, strokeWidth, strokeAlign, strokeColor });
  };

/** A number parameter within its bounds; the default when it is absent. */
export function readBounded(params: ElementParams, { key, default: fallback, min, max }: ParamDefinition) {
  const value = Number(params[key] ?? fallback);
  return Math.min(max ?? value, Math.max(min ?? value, value));
}
