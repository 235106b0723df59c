/** The HSL secondary: selects colours, smooths the selection, and corrects or shows what is selected. */
import type { Size } from '../../../core/index.ts';
import { type LineStep, loops, type PixelBlock } from '../../../core/pixel-block.ts';
import type { CorvelaValues } from '../../../model/color/grade.ts';
import { formulaStep } from '../color-formula.ts';
import { blurPlane, blurReach } from './box-blur.ts';

/**
 * Any denoise above 0 takes in at least one pixel around, however small the copy: 80 gives 2.6 at
 * a scale of 1, so 3, and still 1 at a scale of 0.1.
 */
const medianRadius = ({ hslDenoise }: CorvelaValues, pxScale: number) =>
  hslDenoise > 0 ? Math.max(1, Math.round((1 + hslDenoise / 50) * pxScale)) : 0;

const blurSigma = ({ hslBlur }: CorvelaValues, pxScale: number) => 0.2 * hslBlur * pxScale;

/**
 * How far away a pixel can still affect a result. The blur reads what the median made, so the two
 * add up: denoise 80 and blur 15 at a scale of 1 reach 3 + 7 = 10 pixels.
 */
export const secondaryReach = (values: CorvelaValues, pxScale: number): number =>
  medianRadius(values, pxScale) + blurReach(blurSigma(values, pxScale));

interface Selection {
  readonly block: PixelBlock;
  readonly values: CorvelaValues;
  /** Where the mask of a line lies. */
  readonly maskAt: (firstPixel: number) => number;
}

/**
 * The steps before limitToMask change whole lines, and it then decides where that change stays:
 * with false inside the selection, with true outside it, where the selected colours keep their
 * look.
 */
const OUTPUTS: Readonly<Record<CorvelaValues['hslShowMask'], (selection: Selection) => LineStep[]>> = {
  off({ block, values: { hslHueShift, hslSat, hslTemp, hslTint }, maskAt }) {
    const gains = [1 + 0.0025 * hslTemp, 1 - 0.002 * hslTint, 1 - 0.0025 * hslTemp] as const;
    return [
      loops.toHsl,
      () => loops.shiftHsl(hslHueShift / 360, hslSat / 100),
      loops.fromHsl,
      formulaStep(block, ({ value, channel }) => value * gains[channel]),
      (first) => loops.limitToMask(maskAt(first), false),
    ];
  },
  'color-gray': ({ maskAt }) => [
    loops.toHsl,
    () => loops.shiftHsl(0, 0),
    loops.fromHsl,
    (first) => loops.limitToMask(maskAt(first), true),
  ],
  'color-black': ({ block, maskAt }) => [
    formulaStep(block, () => 0),
    (first) => loops.limitToMask(maskAt(first), true),
  ],
  'white-black': ({ maskAt }) => [(first) => loops.showMask(maskAt(first))],
};

export function runSecondary(block: PixelBlock, size: Size, values: CorvelaValues, pxScale: number): void {
  const { width, height } = size;
  // One float of four bytes for each pixel of the block.
  const mask = block.room(4 * block.count);
  const maskAt = (firstPixel: number) => mask + 4 * firstPixel;
  // Hue is counted in turns. The range is halved as well, because it reaches to both sides: 120
  // degrees become a sixth of a turn each way.
  const select: LineStep = (first) =>
    loops.selectColors(
      maskAt(first),
      values.hslHue / 360,
      values.hslHueRange / 720,
      values.hslSatMin / 100,
      values.hslLumaMin / 100,
      values.hslLumaMax / 100,
      Math.max(0.003 * values.hslSoft, 0.01),
    );
  // Nothing is written back here; the pass only fills the mask. It must be through before
  // smoothing starts, which needs neighbours from other lines.
  block.eachLine([loops.readLine, loops.toHsl, select]);

  const radius = medianRadius(values, pxScale);
  if (radius > 0) {
    // Has a margin of `radius` on all four sides of the mask.
    const room = block.room((width + 2 * radius) * (height + 2 * radius));
    loops.towardMedian(mask, room, width, height, radius, values.hslDenoise / 100);
  }
  if (values.hslBlur > 0) blurPlane(mask, block.room(4 * block.count), size, blurSigma(values, pxScale));
  block.recolor(...OUTPUTS[values.hslShowMask]({ block, values, maskAt }));
}
