import { parseAss } from './ass.ts';
import type { SubtitleParseResult } from './cues.ts';
import { parseSrt } from './srt.ts';

/** By extension. A parser gets the file's lines, trimmed. */
const PARSERS = new Map([
  ['srt', parseSrt],
  ['ass', parseAss],
]);

export function parseSubtitleFile(file: { fileName: string; input: string }): SubtitleParseResult {
  const parse = PARSERS.get(file.fileName.split('.').at(-1)?.toLowerCase() ?? '');
  if (!parse) throw new Error('Unsupported subtitle format');
  const lines = file.input.trim().split(/\r\n?|\n/);
  return parse(lines.map((line) => line.trim()));
}

const MARKS = { 'utf-8': [0xef, 0xbb, 0xbf], 'utf-16le': [0xff, 0xfe], 'utf-16be': [0xfe, 0xff] };

/** Korean subtitles often come in the older encoding of Windows, without saying so. */
export function decodeSubtitleFile(bytes: Uint8Array): string {
  const marked = Object.entries(MARKS).find(([, mark]) => mark.every((byte, index) => bytes[index] === byte));
  if (marked) return new TextDecoder(marked[0]).decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('euc-kr').decode(bytes);
  }
}
