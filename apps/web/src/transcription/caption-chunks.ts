import type { CaptionStyle } from './caption-style.ts';
import { joinWords } from './words.ts';

/** A piece of recognised speech; seconds. */
export interface TranscriptionSegment {
  readonly text: string;
  readonly start: number;
  readonly end: number;
}

export type TranscriptionWord = TranscriptionSegment;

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

/** Languages without blanks, or with words so long that three don't fit a line. */
export const shouldChunkByChars = ({ language = '' }: { language?: string }): boolean =>
  ['ko', 'zh', 'ja', 'th'].includes(language.slice(0, 2).toLowerCase());

/** So many characters at a time, timed as `buildCaptionChunks` times its words. */
export function buildCaptionChunksByChars(input: {
  segments: readonly TranscriptionSegment[];
  maxChars?: number;
  minSeconds?: number;
  language?: string;
}): CaptionChunk[] {
  const { segments, maxChars = 20, minSeconds = 0.8, language } = input;
  const prefersBlanks = language !== 'zh' && language !== 'ja';
  const captions: CaptionChunk[] = [];
  let startTime = 0;
  for (const segment of segments) {
    const pieces = cutText(segment.text, Math.max(1, Math.floor(maxChars)), prefersBlanks);
    const secondsPerChar = Math.max(0, segment.end - segment.start) / pieces.join('').length;
    for (const text of pieces) {
      const duration = Math.max(minSeconds, text.length * secondsPerChar);
      startTime = Math.max(startTime, segment.start);
      captions.push({ text, startTime, duration });
      startTime += duration;
    }
  }
  return captions;
}

/** Captions that were put off until after the sound's end join the last one before it. */
export function joinLateCaptions(input: { captions: readonly CaptionChunk[]; end: number }): CaptionChunk[] {
  const inTime = input.captions.filter(({ startTime }) => startTime < input.end);
  const late = input.captions.slice(inTime.length);
  const last = inTime.pop();
  return last
    ? [...inTime, { ...last, text: [last, ...late].map(({ text }) => text).reduce(joinWords) }]
    : late;
}

function cutText(text: string, limit: number, prefersBlanks: boolean): string[] {
  const pieces: string[] = [];
  // Whole characters: a cut must not fall between the two halves of a rare one.
  let rest = [...text.replace(/\s+/g, ' ').trim()];
  while (rest.length > 0) {
    const blank = prefersBlanks && rest.length > limit ? rest.lastIndexOf(' ', limit) : -1;
    const cut = blank > 0 ? blank : limit;
    pieces.push(rest.slice(0, cut).join('').trim());
    rest = rest.slice(rest[cut] === ' ' ? cut + 1 : cut);
  }
  return pieces;
}
