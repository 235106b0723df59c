/** Stroke and shadow of a text: as kept in its values, and as drawn on a canvas. */
import { clamp } from '../../lib/numbers.ts';
import type { ElementParams } from '../params/types.ts';
import { TEXT_DECOR_DEFAULTS } from './defaults.ts';

export interface TextDecor {
  readonly stroke: { readonly enabled: boolean; readonly color: string; readonly width: number };
  readonly shadow: {
    readonly enabled: boolean;
    readonly color: string;
    /** Percent. */
    readonly opacity: number;
    /** Degrees; 0 casts the shadow to the left, 90 downwards. */
    readonly angle: number;
    readonly distance: number;
    readonly blur: number;
  };
}

/** Lengths in canvas pixels. */
export interface TextDecorPx {
  readonly stroke: { readonly color: string; readonly widthPx: number } | null;
  readonly shadow: {
    readonly color: string;
    readonly offsetX: number;
    readonly offsetY: number;
    readonly blurPx: number;
  } | null;
}

export function readTextDecorFromParams({ params }: { params: ElementParams }): TextDecor {
  const { stroke, shadow } = TEXT_DECOR_DEFAULTS;
  const toggle = (key: string, fallback: boolean) => {
    const value = params[key];
    return typeof value === 'boolean' ? value : fallback;
  };
  const color = (key: string, fallback: string) => {
    const value = params[key];
    return typeof value === 'string' && value ? value : fallback;
  };
  const number = (key: string, fallback: number) => {
    const value = params[key];
    return typeof value === 'number' && Number.isFinite(value) ? value : fallback;
  };
  return {
    stroke: {
      enabled: toggle('stroke.enabled', stroke.enabled),
      color: color('stroke.color', stroke.color),
      width: Math.max(0, number('stroke.width', stroke.width)),
    },
    shadow: {
      enabled: toggle('shadow.enabled', shadow.enabled),
      color: color('shadow.color', shadow.color),
      opacity: clamp({ value: number('shadow.opacity', shadow.opacity), min: 0, max: 100 }),
      angle: number('shadow.angle', shadow.angle),
      distance: Math.max(0, number('shadow.distance', shadow.distance)),
      blur: Math.max(0, number('shadow.blur', shadow.blur)),
    },
  };
}

/** A hex colour with the opacity worked in; any other CSS colour as it is. */
function withOpacity(color: string, percent: number): string {
  const digits = /^#([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.exec(color.trim())?.[1];
  if (!digits) return color;
  const long = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  const [r = 0, g = 0, b = 0, a = 255] = (long.match(/../g) ?? []).map((pair) => Number.parseInt(pair, 16));
  const alpha = clamp({ value: percent / 100, min: 0, max: 1 }) * (a / 255);
  return `rgba(${r}, ${g}, ${b}, ${Number(alpha.toFixed(3))})`;
}

export function resolveTextDecorPx(input: { decor: TextDecor; canvasHeight: number }): TextDecorPx {
  const { stroke, shadow } = input.decor;
  const scale = input.canvasHeight > 0 ? input.canvasHeight / 1080 : 1;
  const angle = (shadow.angle * Math.PI) / 180;
  return {
    stroke:
      stroke.enabled && stroke.width > 0 ? { color: stroke.color, widthPx: stroke.width * scale } : null,
    shadow:
      shadow.enabled && shadow.opacity > 0
        ? {
            color: withOpacity(shadow.color, shadow.opacity),
            offsetX: -Math.cos(angle) * shadow.distance * scale,
            offsetY: Math.sin(angle) * shadow.distance * scale,
            blurPx: (shadow.blur * scale * 2) / 3,
          }
        : null,
  };
}
