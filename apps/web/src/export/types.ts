import type { FrameRate } from '../model/time/types.ts';

export type ExportFormat = 'mp4' | 'webm';
export type ExportQuality = 'low' | 'medium' | 'high' | 'very_high';

export interface ExportOptions {
  readonly format: ExportFormat;
  /** Gives the bitrates that are not named. */
  readonly quality: ExportQuality;
  /** The project's rate when missing. */
  readonly fps?: FrameRate;
  readonly includeAudio?: boolean;
  /** Pixels; missing or 0 means the project's canvas. */
  readonly width?: number;
  readonly height?: number;
  /** Bits per second. */
  readonly videoBitrate?: number;
  readonly audioBitrate?: number;
}

export type ExportResult =
  | {
      readonly success: true;
      /** It lies on the disk until it is removed, or its page is gone. */
      readonly file: File;
      readonly removeFile: () => Promise<void>;
      /** Names of the clips whose sound could not be read and is missing in the film; absent when all is there. */
      readonly missingSounds?: readonly string[];
    }
  | { readonly success: false; readonly cancelled: true }
  | { readonly success: false; readonly cancelled?: false; readonly error: string };

export interface Failure {
  readonly success: false;
  readonly error: string;
}
export type SnapshotResult =
  { readonly success: true; readonly blob: Blob; readonly filename: string } | Failure;
export type FrameDataUrlResult = { readonly success: true; readonly dataUrl: string } | Failure;
