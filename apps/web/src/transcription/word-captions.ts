import type { CaptionChunk, TranscriptionWord } from './caption-chunks.ts';
import { joinWords } from './words.ts';

const DEFAULT_OPTIONS = {
  maxChars: 20,
  maxSeconds: 4.5,
  /** A silence this long begins a new caption. */
  pauseSeconds: 0.45,
  minSeconds: 0.8,
  /** A shorter gap to the next caption is closed: it would flicker. */
  bridgeGapSeconds: 0.3,
};
type Options = typeof DEFAULT_OPTIONS;

const SHORTEST_SECONDS = 0.05;
const SENTENCE_END = /[.!?。．！？]["')\]]?$/;
const CLAUSE_END = /[,;:、，]$/;

/** Without binary dust, by which 1.45 − 1 is less than 0.45. */
const between = (from: number, to: number) => Number((to - from).toFixed(9));

/** Captions that follow the rhythm of speech: they end with sentences and at pauses. */
export function groupWordsByTempo(input: {
  words: readonly TranscriptionWord[];
  options?: Partial<Options>;
}): CaptionChunk[] {
  const options = { ...DEFAULT_OPTIONS, ...input.options };
  const groups: TranscriptionWord[] = [];
  for (const word of input.words) {
    const text = word.text.replace(/\s+/g, ' ').trim();
    if (!text || !Number.isFinite(word.start) || !Number.isFinite(word.end)) continue;
    const group = groups.at(-1);
    const start = Math.max(word.start, group?.end ?? word.start);
    const next = { text, start, end: Math.max(start, word.end) };
    if (!group || endsBefore(group, next, options)) groups.push(next);
    else groups[groups.length - 1] = { ...next, text: joinWords(group.text, text), start: group.start };
  }
  return groups.map(({ text, start, end }, index) => {
    const readable = Math.max(end, start + options.minSeconds);
    const next = groups[index + 1];
    const shownUntil =
      next && between(readable, next.start) < options.bridgeGapSeconds ? next.start : readable;
    return { text, startTime: start, duration: Math.max(SHORTEST_SECONDS, between(start, shownUntil)) };
  });
}

const endsBefore = (group: TranscriptionWord, word: TranscriptionWord, options: Options): boolean =>
  joinWords(group.text, word.text).length > options.maxChars ||
  between(group.start, word.end) > options.maxSeconds ||
  between(group.end, word.start) >= options.pauseSeconds ||
  SENTENCE_END.test(group.text) ||
  (CLAUSE_END.test(group.text) && group.text.length >= options.maxChars / 2);
