import type { Rgb } from '../rgb.ts';

export type LutFormat = 'cube' | '3dl';

export interface LutTable {
  /** Entries along one axis. */
  readonly size: number;
  readonly domainMin: Rgb;
  readonly domainMax: Rgb;
  /** Red, green and blue of one entry after the other. In a cube, red runs fastest, then green, then blue. */
  readonly data: Float32Array;
}

/** A colour goes through the shaper channel by channel, then through the cube. */
export interface ParsedLut {
  readonly title: string;
  readonly shaper?: LutTable;
  readonly cube?: LutTable;
}
