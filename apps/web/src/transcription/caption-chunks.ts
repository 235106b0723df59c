import type { CaptionStyle } from './caption-style.ts';

/** A piece of recognised speech; seconds. */
export interface TranscriptionSegment {
  readonly text: string;
  readonly start: number;
  readonly end: number;
}

/** One caption to place; seconds on the timeline. */
export interface CaptionChunk {
  readonly text: string;
  readonly startTime: number;
  readonly duration: number;
  /** Only captions read from a subtitle file bring their own look. */
  readonly style?: CaptionStyle;
}

/**
 * A few words at a time, each group as long as its share of the segment, but never too short to read. Captions don't
 * overlap: short ones push the later ones back until a pause lets them catch up.
 */
export function buildCaptionChunks(input: {
  segments: readonly TranscriptionSegment[];
  wordsPerChunk?: number;
  minDuration?: number;
}): CaptionChunk[] {
  const { segments, wordsPerChunk = 3, minDuration = 0.8 } = input;
  const captions: CaptionChunk[] = [];
  let lastEnd = 0;
  for (const { text, start, end } of segments) {
    const words = text.split(/\s+/).filter(Boolean);
    const secondsPerWord = Math.max(0, end - start) / words.length;
    let cursor = start;
    for (let index = 0; index < words.length; index += wordsPerChunk) {
      const group = words.slice(index, index + wordsPerChunk);
      const duration = Math.max(minDuration, group.length * secondsPerWord);
      const startTime = Math.max(cursor, lastEnd);
      captions.push({ text: group.join(' '), startTime, duration });
      lastEnd = startTime + duration;
      cursor += duration;
    }
  }
  return captions;
}
