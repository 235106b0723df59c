/** Choosing the size of the film: one of the presets, or one's own. */
import { greatestCommonDivisor } from '../../lib/numbers.ts';
import type { CanvasSize, ProjectSettings } from './types.ts';

/** "16:9" */
export function dimensionToAspectRatio({ width, height }: CanvasSize): string {
  const divisor = greatestCommonDivisor(width, height);
  return `${width / divisor}:${height / divisor}`;
}

export const isSameSize = (a: CanvasSize | null, b: CanvasSize | null): boolean =>
  a?.width === b?.width && a?.height === b?.height;

export const hasChosenCanvasSize = ({ canvasSizeMode, isCanvasSizeChosen }: ProjectSettings): boolean =>
  canvasSizeMode === 'custom' || isCanvasSizeChosen === true;

/** What a choice changes in the settings; null when it is in force already. */
export type SettingsChange = Partial<ProjectSettings> | null;

export function choosePreset(settings: ProjectSettings, canvasSize: CanvasSize): SettingsChange {
  const { canvasSizeMode } = settings;
  const isSame = isSameSize(canvasSize, settings.canvasSize);
  if (isSame && canvasSizeMode === 'preset') return null;
  return { ...(!isSame && { canvasSize }), canvasSizeMode: 'preset' };
}

export function chooseCustom(settings: ProjectSettings, canvasSize: CanvasSize): SettingsChange {
  const { canvasSizeMode, lastCustomCanvasSize } = settings;
  const isSame = isSameSize(canvasSize, settings.canvasSize);
  if (isSame && canvasSizeMode === 'custom' && isSameSize(canvasSize, lastCustomCanvasSize)) return null;
  return { ...(!isSame && { canvasSize }), canvasSizeMode: 'custom', lastCustomCanvasSize: canvasSize };
}

export const MAX_CANVAS_SIDE = 8192;

/** Whole pixels above 0 that a canvas can have. */
export function parsePixels(text: string): number | null {
  const pixels = text.trim() ? Math.round(Number(text)) : Number.NaN;
  return pixels > 0 && pixels <= MAX_CANVAS_SIDE ? pixels : null;
}
