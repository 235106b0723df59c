/*
 * Holds the size choices for the preview canvas and the checks on sizes from outside. Typed text
 * goes through parseCanvasSize, which gives a size only when both sides pass. findOriginalSize
 * takes a size from the project's media instead, and findCanvasPreset matches a size back to a
 * preset by exact width and height.
 */
import { MAX_CANVAS_SIDE } from '../../../model/project/canvas-size.ts';
import type { CanvasSize, MediaAsset } from '../../../model/project/types.ts';

export const PREVIEW_CANVAS_PRESETS: readonly (CanvasSize & { readonly label: string })[] = [
  { label: '16:9', width: 1920, height: 1080 },
  { label: '9:16', width: 1080, height: 1920 },
  { label: '3:4', width: 1080, height: 1440 },
  { label: '21:9', width: 2560, height: 1080 },
];

export const CANVAS_SIDE = { min: 16, max: MAX_CANVAS_SIDE } as const;

export const formatCanvasSize = ({ width, height }: CanvasSize): string => `${width}×${height}`;

export const findCanvasPreset = ({ width, height }: CanvasSize) =>
  PREVIEW_CANVAS_PRESETS.find((preset) => preset.width === width && preset.height === height);

/** Films need even sides. */
function parseSide(text: string): number | null {
  // Number turns blank text into 0, which is below the minimum, and other text into NaN, which
  // fails both comparisons, so both give null. A side is rounded first and then lowered to even:
  // "1080.6" becomes 1081, then 1080. The minimum 16 is even, so this last step can't fall below
  // it.
  const side = Math.round(Number(text));
  return side >= CANVAS_SIDE.min && side <= CANVAS_SIDE.max ? side - (side % 2) : null;
}

export function parseCanvasSize(typed: { width: string; height: string }): CanvasSize | null {
  const width = parseSide(typed.width);
  const height = parseSide(typed.height);
  return width !== null && height !== null ? { width, height } : null;
}

/** The size of the first film or picture of the project. */
export function findOriginalSize(assets: readonly MediaAsset[]): CanvasSize | null {
  // Assets with a missing or zero side are passed over, so a later one can still give the size.
  const seen = assets.find(({ type, width, height }) => type !== 'audio' && width && height);
  return seen?.width && seen.height ? { width: seen.width, height: seen.height } : null;
}
