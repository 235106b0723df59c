import type { NormalizedCubicBezier } from '../../../model/animation/curves.ts';

interface Point {
  readonly x: number;
  readonly y: number;
}

/** A drawing in which a curve runs from the lower left to the upper right, with a margin around it. */
class Plot {
  readonly width: number;
  readonly height: number;
  readonly #margin: Point;

  constructor(width: number, height: number, margin: Point) {
    this.width = width;
    this.height = height;
    this.#margin = margin;
  }

  get viewBox(): string {
    return `0 0 ${this.width} ${this.height}`;
  }

  place(x: number, y: number): Point {
    const margin = this.#margin;
    return {
      x: margin.x + x * (this.width - 2 * margin.x),
      y: margin.y + (1 - y) * (this.height - 2 * margin.y),
    };
  }

  valueAt({ x, y }: Point): Point {
    const [from, to] = [this.place(0, 0), this.place(1, 1)];
    return { x: (x - from.x) / (to.x - from.x), y: (y - from.y) / (to.y - from.y) };
  }

  path([x1, y1, x2, y2]: NormalizedCubicBezier): string {
    const [start, ...curve] = [
      this.place(0, 0),
      this.place(x1, y1),
      this.place(x2, y2),
      this.place(1, 1),
    ].map(({ x, y }) => `${x} ${y}`);
    return `M${start}C${curve.join(' ')}`;
  }
}

export const EDITOR_PLOT = new Plot(164, 118, { x: 12, y: 12 });
export const PRESET_PLOT = new Plot(40, 22, { x: 4, y: 3 });
