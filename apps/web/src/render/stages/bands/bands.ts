/**
 * Large pictures are worked on by several threads, a band of rows each. Where a step looks at a pixel's neighbours, a band
 * gets a margin of rows that is thrown away afterwards.
 *
 *     source rows  --copy-->  | margin | own rows | margin |  --shrink, steps-->  own rows  --copy-->  result
 */
import type { Box, Pixels } from '../../../core/index.ts';
import { takeBuffer } from '../../../core/pixels.ts';
import { clamp } from '../../../lib/numbers.ts';
import { resolveLut } from '../../../storage/lut-library.ts';
import type { WorkSizes } from '../stage.ts';
import { getStage, type Step } from '../steps.ts';
import { type BandJob, runBandJob } from './band-job.ts';
import { BandThread } from './band-thread.ts';

/** Fewer are done before another thread has heard of them. */
const FEW_PIXELS = 100_000;

/** Some processors are left to the page, the decoder and the encoder. */
const threads = Array.from(
  {
    length: clamp({
      value: Math.floor((globalThis.navigator?.hardwareConcurrency ?? 4) / 2),
      min: 1,
      max: 4,
    }),
  },
  () => new BandThread(),
);

/** One for each thread, as long as they fit a film's frames. */
const spareBuffers: ArrayBuffer[] = [];
const LARGEST_SPARE = 16 * 2 ** 20;

function copyRows({ data, width: sourceWidth }: Pixels, { x, y, width, height }: Box): ArrayBuffer {
  const length = width * height * 4;
  const spare = spareBuffers.pop();
  const copy = new Uint8Array(spare && spare.byteLength >= length ? spare : new ArrayBuffer(length));
  const rowAt = (row: number) => ((y + row) * sourceWidth + x) * 4;
  if (width === sourceWidth) copy.set(data.subarray(rowAt(0), rowAt(height)));
  else
    for (let row = 0; row < height; row++)
      copy.set(data.subarray(rowAt(row), rowAt(row) + width * 4), row * width * 4);
  return copy.buffer;
}

async function runHere(job: BandJob): Promise<ArrayBuffer> {
  runBandJob(job, resolveLut);
  return job.buffer;
}

/** New pixels from a box of the source, which is read at once. Only an opaque one can be made smaller on the way. */
export async function runInBands(
  source: Pixels,
  box: Box,
  sizes: WorkSizes,
  steps: readonly Step[],
): Promise<Pixels> {
  const { width, height } = sizes.picture;
  const reach = steps.reduce((sum, { stage, data }) => sum + (getStage(stage).reach?.(data, sizes) ?? 0), 0);
  const isLittleWork = box.width * box.height < FEW_PIXELS || (steps.length === 0 && box.height === height);
  const bandHeight = Math.ceil(height / (isLittleWork ? 1 : threads.length));
  const step = box.height / height;
  const result = takeBuffer(width * height * 4);

  const runBand = async (thread: BandThread, index: number) => {
    const [from, to] = [index * bandHeight, Math.min(height, (index + 1) * bandHeight)];
    if (from >= to) return;
    const [top, bottom] = [Math.max(0, from - reach), Math.min(height, to + reach)];
    const firstRow = Math.floor(top * step);
    const rows = Math.min(box.height, Math.ceil(bottom * step)) - firstRow;
    const job: BandJob = {
      buffer: copyRows(source, { ...box, y: box.y + firstRow, height: rows }),
      source: { width: box.width, height: rows, offset: top * step - firstRow, step },
      band: { ...sizes, width, height: bottom - top, top },
      steps,
    };
    const buffer = await (isLittleWork ? runHere(job) : thread.run(job));
    result.set(new Uint8Array(buffer, (from - top) * width * 4, (to - from) * width * 4), from * width * 4);
    if (spareBuffers.length < threads.length && buffer.byteLength <= LARGEST_SPARE) spareBuffers.push(buffer);
  };
  await Promise.all(threads.map(runBand));

  return { data: result, width, height, hasAlpha: source.hasAlpha };
}
