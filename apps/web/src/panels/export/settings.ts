/** What an export can be told, and what follows from it. */
import type { ExportFormat, ExportQuality } from '../../export/types.ts';
import { clamp } from '../../lib/numbers.ts';
import type { CanvasSize } from '../../model/project/types.ts';

export const EXPORT_FORMAT_VALUES = ['mp4', 'webm'] as const satisfies readonly ExportFormat[];
export const FORMAT_LABELS = {
  mp4: { codec: 'H.264', format: 'mp4' },
  webm: { codec: 'VP9', format: 'webm' },
} as const;

export const EXPORT_QUALITY_VALUES = ['low', 'medium', 'high', 'very_high'] as const;
export const QUALITY_LABELS: Readonly<Record<ExportQuality, string>> = {
  low: '낮음',
  medium: '중간',
  high: '추천',
  very_high: '높음',
};

/** A number is the output's short side in pixels. */
export const RESOLUTION_OPTIONS = ['original', '480', '720', '1080', '1440', '2160'] as const;
export type Resolution = (typeof RESOLUTION_OPTIONS)[number];
export const RESOLUTION_LABELS: Readonly<Record<Resolution, string>> = {
  original: '원본',
  480: '480p',
  720: '720p (HD)',
  1080: '1080p (FHD)',
  1440: '1440p (2K)',
  2160: '2160p (4K)',
};

export const FRAME_RATE_CHOICES = ['project', '24', '25', '30', '50', '60'] as const;
export const AUDIO_BITRATE_OPTIONS = [96_000, 128_000, 192_000, 256_000, 320_000] as const;
export const DEFAULT_AUDIO_BITRATE = 192_000;
export const CUSTOM_VIDEO_MBPS = { min: 0.5, max: 100 };

/** Bits per second of a full HD film. */
const BASE_BITRATES: Readonly<Record<ExportQuality, number>> = {
  low: 2_000_000,
  medium: 5_000_000,
  high: 10_000_000,
  very_high: 20_000_000,
};
const FULL_HD_PIXELS = 1920 * 1080;

export interface ExportSettings {
  readonly name: string;
  readonly format: ExportFormat;
  readonly quality: ExportQuality | 'custom';
  /** As the user typed it. */
  readonly customMbps: string;
  readonly resolution: Resolution;
  readonly frameRate: (typeof FRAME_RATE_CHOICES)[number];
  readonly includeAudio: boolean;
  readonly audioBitrate: number;
  readonly toFile: boolean;
  readonly toMedia: boolean;
  readonly toLibrary: boolean;
}

const DEFAULT_EXPORT_OPTIONS = { format: 'mp4', quality: 'high', includeAudio: true } as const;

export const makeExportSettings = (name: string): ExportSettings => ({
  ...DEFAULT_EXPORT_OPTIONS,
  name,
  customMbps: '10',
  resolution: 'original',
  frameRate: 'project',
  audioBitrate: DEFAULT_AUDIO_BITRATE,
  toFile: true,
  toMedia: true,
  toLibrary: false,
});

/** Encoders take even sizes only. */
function even(size: number): number {
  const whole = Math.round(size);
  return whole % 2 === 0 ? whole : whole + 1;
}

export function resolveOutputSize(input: { canvas: CanvasSize; resolution: Resolution }): CanvasSize {
  const { canvas, resolution } = input;
  const shortSide = Math.min(canvas.width, canvas.height);
  const scale = resolution === 'original' || shortSide <= 0 ? 1 : Number(resolution) / shortSide;
  return { width: even(canvas.width * scale), height: even(canvas.height * scale) };
}

export function bitrateForQuality(input: CanvasSize & { quality: ExportQuality }): number {
  const share = (input.width * input.height) / FULL_HD_PIXELS;
  return Math.round(BASE_BITRATES[input.quality] * Math.max(0.1, share));
}

const clampCustomMbps = ({ mbps }: { mbps: number }): number =>
  Number.isFinite(mbps) ? clamp({ value: mbps, ...CUSTOM_VIDEO_MBPS }) : CUSTOM_VIDEO_MBPS.min;

export function estimateBytes(input: {
  durationSeconds: number;
  videoBps: number;
  audioBps: number;
}): number {
  const { durationSeconds, videoBps, audioBps } = input;
  if (durationSeconds <= 0 || videoBps <= 0) return 0;
  return ((videoBps + Math.max(0, audioBps)) * durationSeconds) / 8;
}

export interface ExportOutput extends CanvasSize {
  readonly videoBitrate: number;
}

export function resolveOutput({ quality, customMbps }: ExportSettings, size: CanvasSize): ExportOutput {
  const videoBitrate =
    quality === 'custom'
      ? Math.round(1_000_000 * clampCustomMbps({ mbps: Number.parseFloat(customMbps) }))
      : bitrateForQuality({ quality, ...size });
  return { ...size, videoBitrate };
}

/** A name that every system takes for a file. */
export const sanitizeExportName = ({ name }: { name: string }): string =>
  name
    .replace(/[\\/:*?"<>|]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim() || '내보내기';
