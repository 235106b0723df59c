import { greatestCommonDivisor } from '../../lib/numbers.ts';
import type { MediaAsset } from '../project/types.ts';
import { TICKS_PER_SECOND } from './media-time.ts';
import type { FrameRate, MediaTime } from './types.ts';

export const DEFAULT_FPS: FrameRate = { numerator: 30, denominator: 1 };

export const STANDARD_FRAME_RATES: readonly FrameRate[] = [
  { numerator: 24000, denominator: 1001 },
  { numerator: 24, denominator: 1 },
  { numerator: 25, denominator: 1 },
  { numerator: 30000, denominator: 1001 },
  { numerator: 30, denominator: 1 },
  { numerator: 48, denominator: 1 },
  { numerator: 50, denominator: 1 },
  { numerator: 60000, denominator: 1001 },
  { numerator: 60, denominator: 1 },
  { numerator: 120, denominator: 1 },
];

export const frameRateToFloat = ({ numerator, denominator }: FrameRate): number => numerator / denominator;

export const frameRatesEqual = ({ a, b }: { a: FrameRate; b: FrameRate }): boolean =>
  a.numerator === b.numerator && a.denominator === b.denominator;

/** How long one frame lasts. The start of a later frame is never a multiple of it: use `roundFrameTime`. */
export const getFrameDuration = ({ fps }: { fps: FrameRate }): MediaTime =>
  Math.round((TICKS_PER_SECOND * fps.denominator) / fps.numerator);

export function floatToFrameRate(value: number): FrameRate {
  const standard = STANDARD_FRAME_RATES.find((rate) => Math.abs(value - frameRateToFloat(rate)) <= 0.01);
  if (standard) return standard;
  if (Number.isInteger(value)) return { numerator: value, denominator: 1 };
  const millionths = Math.round(value * 1_000_000);
  const divisor = greatestCommonDivisor(Math.abs(millionths), 1_000_000);
  return { numerator: millionths / divisor, denominator: 1_000_000 / divisor };
}

export function getHighestImportedVideoFps(input: {
  mediaAssets: readonly Pick<MediaAsset, 'type' | 'fps'>[];
}): number | null {
  const rates = input.mediaAssets.flatMap(({ type, fps = 0 }) =>
    type === 'video' && Number.isFinite(fps) && fps > 0 ? fps : [],
  );
  return rates.length > 0 ? Math.max(...rates) : null;
}

/** The rate a project takes on when a faster film is imported; null keeps the present one. */
export function getRaisedProjectFpsForImportedMedia(input: {
  currentFps: FrameRate;
  importedAssets: readonly Pick<MediaAsset, 'type' | 'fps'>[];
}): FrameRate | null {
  const highest = getHighestImportedVideoFps({ mediaAssets: input.importedAssets });
  return highest === null || highest <= frameRateToFloat(input.currentFps) ? null : floatToFrameRate(highest);
}
