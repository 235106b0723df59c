/** What both subtitle formats share. */
import type { CaptionChunk } from '../caption-chunks.ts';

export interface SubtitleParseResult {
  readonly captions: readonly CaptionChunk[];
  readonly skippedCueCount: number;
  readonly warnings: readonly string[];
}

/** Beyond some thirty years a time no longer counts exactly in ticks. */
const LATEST_SECONDS = 1e9;

/** `pattern` captures hours, minutes, seconds and the digits of the fraction. Null unless the end follows the start. */
export function readSpan(pattern: RegExp, from = '', to = ''): Omit<CaptionChunk, 'text'> | null {
  const [start = Number.NaN, end = Number.NaN] = [from, to].map((text) => {
    const [, hours, minutes, seconds, fraction = ''] = pattern.exec(text.trim()) ?? [];
    return (
      (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) * 1000 + Number(fraction.padEnd(3, '0'))
    );
  });
  const isSpan = start < end && end / 1000 < LATEST_SECONDS;
  return isSpan ? { startTime: start / 1000, duration: (end - start) / 1000 } : null;
}
