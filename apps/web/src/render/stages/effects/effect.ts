/** What the product's clip effects are made of. */
import type { PixelBlock } from '../../../core/pixel-block.ts';
import { clamp01 } from '../../../lib/numbers.ts';
import { hexToRgb, type Rgb } from '../../../model/color/rgb.ts';
import type { ElementParams } from '../../../model/params/types.ts';
import type { Picture } from '../../picture.ts';
import { createWorkSurface } from '../crop.ts';

/** An effect's values at one time; what is missing or of the wrong kind has its default. */
export class EffectValues {
  readonly #params: ElementParams;
  readonly #defaults: ElementParams;

  constructor(params: ElementParams, defaults: ElementParams) {
    this.#params = params;
    this.#defaults = defaults;
  }

  number(key: string): number {
    return Number(Number.isFinite(this.#params[key]) ? this.#params[key] : this.#defaults[key]);
  }

  /** A percentage, from 0 to 1. */
  share(key: string): number {
    return clamp01(this.number(key) / 100);
  }

  isOn(key: string): boolean {
    return this.#params[key] === true;
  }

  text(key: string): string {
    const value = this.#params[key];
    return typeof value === 'string' && value ? value : String(this.#defaults[key]);
  }

  /** "#" and three, six or eight hex digits; opacity is passed over. */
  rgb(key: string, fallback: Rgb): Rgb {
    const [, short, long] =
      /^#(?:(\w{3})|(\w{6})(?:[\da-f]{2})?)$/i.exec(String(this.#params[key]).trim()) ?? [];
    return hexToRgb(long ?? short?.replace(/./g, '$&$&')) ?? fallback;
  }
}

/** An effect either changes each pixel by itself, or is drawn on a new canvas. */
export interface ClipEffect {
  /** Whether it leaves the picture as it is. */
  isIdle?(values: EffectValues, timeSeconds: number): boolean;
  readonly makesTransparent?: boolean;
  /** What is not opaque is drawn on black then, and gets its transparency back. */
  readonly addsLight?: boolean;
  recolor?(block: PixelBlock, values: EffectValues): void;
  draw?(context: OffscreenCanvasRenderingContext2D, picture: Picture, values: EffectValues): void;
}

/** Sizes are given for a frame 1080 pixels high. */
export const scaledPixels = (pixels: number, { height }: Picture): number => (pixels * height) / 1080;

export function drawPicture(
  context: OffscreenCanvasRenderingContext2D,
  { source, width, height }: Picture,
): void {
  context.drawImage(source, 0, 0, width, height);
}

export function copyOf(picture: Picture) {
  const surface = createWorkSurface(picture);
  drawPicture(surface.context, picture);
  return surface;
}
