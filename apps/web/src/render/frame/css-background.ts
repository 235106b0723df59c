import { clamp01 } from '../../lib/numbers.ts';
import type { DrawingContext } from '../../model/graphics/types.ts';
import {
  type Coordinate,
  type Extent,
  type Length,
  type ParsedGradient,
  type ParsedStop,
  parseCssGradient,
  splitOutside,
} from './css-gradient.ts';

interface Stop {
  readonly color: string;
  /** 0 to 1. */
  readonly offset: number;
}

/** One layer as the canvas draws it; a radial gradient is a circle of radius `rx` stretched to `ry`. */
type BackgroundLayer =
  | { readonly kind: 'color'; readonly color: string }
  | {
      readonly kind: 'linear';
      /** x and y where the gradient begins, x and y where it ends. */
      readonly line: readonly [number, number, number, number];
      readonly stops: readonly Stop[];
    }
  | {
      readonly kind: 'radial';
      readonly center: readonly [number, number];
      readonly rx: number;
      readonly ry: number;
      readonly stops: readonly Stop[];
    };

const EM = 16;
const toPixels = ({ value, unit }: Length, full: number) =>
  unit === '%' ? (value / 100) * full : value * (unit === 'em' ? EM : 1);

/** Red, green and blue of a colour that is written in numbers. */
function readRgb(color: string): string | undefined {
  const hex = /^#([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.exec(color)?.[1];
  if (hex) {
    const pairs = hex.length === 3 ? [...hex].map((digit) => digit + digit) : (hex.match(/../g) ?? []);
    return pairs
      .slice(0, 3)
      .map((pair) => Number.parseInt(pair, 16))
      .join(',');
  }
  return /^rgba?\(\s*([\d.]+)[\s,]+([\d.]+)[\s,]+([\d.]+)\s*(?:[,/][^,/]*)?\)$/i
    .exec(color)
    ?.slice(1)
    .join(',');
}

const isTransparent = (color: string) =>
  /^(?:transparent|rgba\(.*[,/]\s*(?:0+\.?0*|\.0+)%?\s*\))$/i.test(color.trim());

/** A canvas fades to "transparent" through black; the neighbour's own colour at no opacity fades cleanly. */
function tintTransparentStops(stops: readonly ParsedStop[]): ParsedStop[] {
  const rgbOf = (stop: ParsedStop) => (isTransparent(stop.color) ? undefined : readRgb(stop.color));
  return stops.map((stop, index) => {
    if (!isTransparent(stop.color)) return stop;
    const neighbours = [...stops.slice(0, index).reverse(), ...stops.slice(index + 1)];
    const rgb = neighbours.map(rgbOf).find((found) => found !== undefined);
    return rgb ? { ...stop, color: `rgba(${rgb},0)` } : stop;
  });
}

/** Stops without a position are spread evenly between their neighbours that have one. */
export function resolveColorStops(parsed: readonly ParsedStop[], length: number): Stop[] {
  const positions = parsed.map(({ position }) => {
    if (!position) return undefined;
    return position.unit === '%' ? position.value / 100 : toPixels(position, length) / length;
  });
  const last = positions.length - 1;
  positions[0] ??= 0;
  positions[last] ??= 1;
  let previous = 0;
  positions.forEach((position, index) => {
    if (position === undefined) return;
    const from = positions[previous] ?? 0;
    for (let between = previous + 1; between < index; between++) {
      positions[between] = from + ((position - from) * (between - previous)) / (index - previous);
    }
    previous = index;
  });
  return tintTransparentStops(parsed).map(({ color }, index) => ({
    color,
    offset: clamp01(positions[index] || 0),
  }));
}

function layoutLinear(
  gradient: ParsedGradient & { kind: 'linear' },
  width: number,
  height: number,
): BackgroundLayer {
  const angle = (gradient.degrees * Math.PI) / 180;
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)];
  const half = (Math.abs(width * sin) + Math.abs(height * cos)) / 2;
  const [x, y] = [width / 2, height / 2];
  return {
    kind: 'linear',
    line: [x - sin * half, y + cos * half, x + sin * half, y - cos * half],
    stops: resolveColorStops(gradient.stops, 2 * half),
  };
}

function locate(coordinate: Coordinate | undefined, full: number): number {
  if (!coordinate) return full / 2;
  return 'share' in coordinate ? coordinate.share * full : toPixels(coordinate, full);
}

/** Radii that reach from the centre to the named side or corner. */
function reach(
  extent: Extent,
  isCircle: boolean,
  center: readonly [number, number],
  size: readonly number[],
) {
  const [x, y] = center;
  const [width = 0, height = 0] = size;
  const pick = extent.startsWith('closest') ? Math.min : Math.max;
  const across = pick(x, width - x);
  const down = pick(y, height - y);
  if (!isCircle) return { rx: across, ry: down };
  const radius = extent.endsWith('side') ? pick(across, down) : Math.hypot(across, down);
  return { rx: radius, ry: radius };
}

function layoutRadial(
  { isCircle, size, center: at, stops }: ParsedGradient & { kind: 'radial' },
  width: number,
  height: number,
): BackgroundLayer {
  const center = [locate(at.x, width), locate(at.y, height)] as const;
  const [first, second] = typeof size === 'string' ? [] : size;
  const radii = () => {
    if (typeof size === 'string') return reach(size, isCircle, center, [width, height]);
    if (first && second) return { rx: toPixels(first, width), ry: toPixels(second, height) };
    const radius = first ? toPixels(first, Math.max(width, height)) : 0;
    return { rx: radius, ry: radius };
  };
  const { rx, ry } = radii();
  return { kind: 'radial', center, rx, ry, stops: resolveColorStops(stops, Math.max(rx, ry)) };
}

/** The layers of a CSS background in the order in which they are painted: the text names the topmost first. */
export function layoutCssBackground(input: {
  css: string;
  width: number;
  height: number;
}): BackgroundLayer[] {
  const { css, width, height } = input;
  return splitOutside(css, /,/)
    .map((text): BackgroundLayer => {
      const gradient = parseCssGradient(text);
      if (!gradient) return { kind: 'color', color: text };
      return gradient.kind === 'linear'
        ? layoutLinear(gradient, width, height)
        : layoutRadial(gradient, width, height);
    })
    .reverse();
}

/** Adds the stops whose colours the canvas can read. */
function addStops(gradient: CanvasGradient, stops: readonly Stop[]): CanvasGradient {
  for (const { color, offset } of stops) {
    try {
      gradient.addColorStop(offset, color);
    } catch {
      // The other colours still make a background.
    }
  }
  return gradient;
}

export function drawCssBackground(input: {
  ctx: DrawingContext;
  width: number;
  height: number;
  css: string;
}): void {
  const { ctx, width, height } = input;
  for (const layer of layoutCssBackground(input)) {
    ctx.save();
    if (layer.kind === 'color') {
      // A text that is no colour leaves the style as it was: nothing is painted.
      ctx.fillStyle = 'transparent';
      ctx.fillStyle = layer.color;
      ctx.fillRect(0, 0, width, height);
    } else if (layer.kind === 'linear') {
      ctx.fillStyle = addStops(ctx.createLinearGradient(...layer.line), layer.stops);
      ctx.fillRect(0, 0, width, height);
    } else {
      const { center, rx, ry, stops } = layer;
      const stretch = rx > 0 && ry > 0 ? ry / rx : 1;
      ctx.fillStyle = addStops(ctx.createRadialGradient(0, 0, 0, 0, 0, rx), stops);
      ctx.translate(...center);
      ctx.scale(1, stretch);
      ctx.fillRect(-center[0], -center[1] / stretch, width, height / stretch);
    }
    ctx.restore();
  }
}
