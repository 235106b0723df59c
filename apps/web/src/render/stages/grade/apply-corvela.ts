import type { Size } from '../../../core/index.ts';
import { type Bytes, editPixels, loops, type PixelBlock } from '../../../core/pixel-block.ts';
import { type CorvelaValues, isNeutralCorvela } from '../../../model/color/grade.ts';
import { blurPlane, blurReach } from './box-blur.ts';
import { type Grading, runMainPass } from './main-pass.ts';
import { runSecondary, secondaryReach } from './secondary.ts';

interface CorvelaInput extends Size, Partial<Pick<Grading, 'luts' | 'picture' | 'top'>> {
  readonly data: Bytes;
  readonly values: CorvelaValues;
  /** The picture's size against a frame 1920 pixels wide. */
  readonly pxScale?: number;
}

const sharpenSigma = ({ creativeOn, sharpen }: CorvelaValues, pxScale: number) =>
  creativeOn && Math.abs(sharpen) > 0.1 ? 1.2 * pxScale : 0;

function sharpen(block: PixelBlock, size: Size, sigma: number, amount: number): void {
  if (blurReach(sigma) === 0) return;
  const { pixels, count } = block;
  const [plane, spare] = [block.room(4 * count), block.room(4 * count)];
  for (const channel of [0, 1, 2]) {
    loops.channelToPlane(pixels, count, channel, plane);
    blurPlane(plane, spare, size, sigma);
    loops.unsharpChannel(pixels, count, channel, plane, amount);
  }
}

/** How many rows above and below a row decide what becomes of it. */
export const gradeReach = (values: CorvelaValues, pxScale: number): number =>
  (values.hslOn ? secondaryReach(values, pxScale) : 0) + blurReach(sharpenSigma(values, pxScale));

/** Grades the pixels in place; alpha stays. They may be some rows of a larger `picture`, from its row `top` on. */
export function applyCorvela(input: CorvelaInput): void {
  const { data, values, luts = {}, pxScale = 1, picture = input, top = 0 } = input;
  if (isNeutralCorvela(values)) return;
  editPixels(data, (block) => {
    runMainPass({ block, values, luts, picture, top });
    if (values.hslOn) runSecondary(block, input, values, pxScale);
    sharpen(block, input, sharpenSigma(values, pxScale), values.sharpen / 100);
  });
}
