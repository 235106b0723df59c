import type { Size } from '../../../core/index.ts';
import { loops, PixelBlock } from '../../../core/pixel-block.ts';
import type { Band, FindLut } from '../stage.ts';
import { getStage, type Step } from '../steps.ts';

/** Some rows of a source, and the band that they are to become. */
export interface BandJob {
  /** Begins with the source's rows; afterwards, with the band's. */
  readonly buffer: ArrayBuffer;
  /** `offset` and `step` count its rows: where the band's first row begins, and how high each is. */
  readonly source: Size & { readonly offset: number; readonly step: number };
  readonly band: Omit<Band, 'data'>;
  readonly steps: readonly Step[];
}

export function runBandJob({ buffer, source, band, steps }: BandJob, findLut: FindLut): void {
  const data = new Uint8Array(buffer, 0, band.width * band.height * 4);
  if (source.width !== band.width || source.step !== 1) {
    const { width, height, offset, step } = source;
    const block = new PixelBlock(new Uint8Array(buffer, 0, width * height * 4));
    const sums = block.room(16 * (width + 4));
    loops.shrinkRows(block.pixels, width, height, band.width, band.height, offset, step, sums);
    block.copyTo(data);
  }
  for (const step of steps) getStage(step.stage).apply({ ...band, data }, step.data, findLut);
}
