/*
 * Splits SubRip lines into blocks at empty lines and keeps those with a valid time span and some
 * text; the rest are only counted.
 */
import type { CaptionChunk } from '../caption-chunks.ts';
import { readSpan, type SubtitleParseResult } from './cues.ts';

const TIME = /^(\d\d):(\d\d):(\d\d)[,.](\d{1,3})$/;

/** SubRip: blocks of a number, which may be missing, the times and the text. */
export function parseSrt(lines: readonly string[]): SubtitleParseResult {
  const blocks = lines
    .join('\n')
    .split(/\n{2,}/)
    .filter(Boolean);
  const captions = blocks.flatMap((block) => readCue(block.split('\n')) ?? []);
  return { captions, skippedCueCount: blocks.length - captions.length, warnings: [] };
}

function readCue(lines: readonly string[]): CaptionChunk | null {
  const [timing = '', ...text] = lines[0]?.includes('-->') ? lines : lines.slice(1);
  const [from, ...to] = timing.split('-->');
  // With a second arrow the rest is joined again, so the end time fails the pattern and the cue is
  // skipped.
  const span = readSpan(TIME, from, to.join('-->'));
  return span && text.length > 0 ? { text: text.join('\n'), ...span } : null;
}
