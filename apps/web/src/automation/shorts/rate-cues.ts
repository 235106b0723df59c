/** What makes a line of speech a good place to begin or end a short. All ratings run from 0 to 1. */
import type { TranscriptionSegment as Cue } from '../../transcription/caption-chunks.ts';
import { EPSILON } from '../clip-time.ts';

const HOOKS = [
  /진짜|사실|비밀|방법|이유|결국|핵심|꿀팁|주의|절대|처음|마지막|최고|최악|놀라|충격|반전|솔직|중요|정리|결론|무조건|꼭|실수|후회|비법|몰랐|알아야|하지 마|이렇게|단 한|한 번에/,
  /[?!]|\.{3}/,
  /\d/,
  /\b(why|how|secret|never|always|best|worst|truth|actually|mistake|tip|number one|nobody|everyone|stop|don't|must|biggest|real)\b/i,
];
/** The lines on each side of a boundary that are compared. */
const TOPIC_LINES = 3;
const LONG_PAUSE_SECONDS = 1.5;
const NEAR_CUT_SECONDS = 0.6;

export interface RatedCue extends Cue {
  readonly hook: number;
  /** How fast it is spoken, beside the others. */
  readonly density: number;
  /** How clearly a topic begins with it. */
  readonly opening: number;
}

export function rateCues(cues: readonly Cue[], sceneCuts: readonly number[]): RatedCue[] {
  const paces = cues.map(paceOf);
  const typicalPace = Math.max(1e-6, paces.toSorted((a, b) => a - b)[paces.length >> 1] ?? 0);
  const pairs = cues.map(({ text }) => pairsOf(text));
  const openingOf = ({ start }: Cue, index: number) => {
    const previous = cues[index - 1];
    if (!previous) return 1;
    const before = pairs.slice(Math.max(0, index - TOPIC_LINES), index);
    const change = 1 - similarity(countPairs(before), countPairs(pairs.slice(index, index + TOPIC_LINES)));
    const pause = Math.min(1, Math.max(0, start - previous.end) / LONG_PAUSE_SECONDS);
    const isAtCut = sceneCuts.some((cut) => Math.abs(cut - start) <= NEAR_CUT_SECONDS + EPSILON);
    return Math.min(1, 0.6 * change + 0.4 * pause + (isAtCut ? 0.3 : 0));
  };
  return cues.map((cue, index) => ({
    ...cue,
    hook: Math.min(1, 0.4 * HOOKS.filter((hook) => hook.test(cue.text)).length),
    density: Math.min(1, paceOf(cue) / (1.5 * typicalPace)),
    opening: openingOf(cue, index),
  }));
}

const paceOf = ({ text, start, end }: Cue) => text.replace(/\s/g, '').length / Math.max(0.3, end - start);

/** Pairs of characters stand in for words: they need no knowledge of a language's endings. */
function pairsOf(text: string): string[] {
  const letters = [...text.replace(/[\s\p{P}]/gu, '')];
  return letters.slice(1).map((letter, index) => letters[index] + letter);
}

type Counts = ReadonlyMap<string, number>;

function countPairs(lines: readonly string[][]): Counts {
  const counts = new Map<string, number>();
  for (const pairs of lines) for (const pair of pairs) counts.set(pair, (counts.get(pair) ?? 0) + 1);
  return counts;
}

function product(a: Counts, b: Counts): number {
  let sum = 0;
  for (const [pair, count] of a) sum += count * (b.get(pair) ?? 0);
  return sum;
}

/** The cosine. */
const similarity = (a: Counts, b: Counts): number =>
  a.size && b.size ? product(a, b) / Math.sqrt(product(a, a) * product(b, b)) : 0;
