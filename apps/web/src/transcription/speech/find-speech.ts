/** Where in a sound people speak. */
import { FRAMES_PER_SECOND } from './voice-detector.ts';

/** In seconds. */
export interface Span {
  readonly start: number;
  readonly end: number;
}

/** Words begin and end softly. */
const MARGIN = 0.3;
/** A whisper beside a loud noise is seldom sure. In music, too, a moment may sound like a voice, but not for long. */
const LEAST_ODDS = { always: 0.35, once: 0.6 };
/** "네" lasts 0.3 s. */
const SHORTEST = 0.25;

/** Where someone speaks with no pause to speak of, by the odds of each frame, and for `longest` seconds at most. */
export function findSpeech(odds: Float32Array, longest: number): Span[] {
  const voices: { first: number; last: number }[] = [];
  odds.forEach((share, frame) => {
    if (share < LEAST_ODDS.always) return;
    const voice = voices.at(-1);
    if (voice && frame - voice.last < 2 * MARGIN * FRAMES_PER_SECOND) voice.last = frame;
    else voices.push({ first: frame, last: frame });
  });
  return voices
    .filter(({ first, last }) => last + 1 - first >= SHORTEST * FRAMES_PER_SECOND)
    .filter(({ first, last }) => odds.subarray(first, last + 1).some((share) => share > LEAST_ODDS.once))
    .flatMap(({ first, last }) => {
      const start = Math.max(0, first / FRAMES_PER_SECOND - MARGIN);
      const end = Math.min(odds.length / FRAMES_PER_SECOND, (last + 1) / FRAMES_PER_SECOND + MARGIN);
      return cutLong({ start, end }, longest, odds);
    });
}

function cutLong(span: Span, longest: number, odds: Float32Array): Span[] {
  const { start, end } = span;
  if (end - start <= longest) return [span];
  const calm = findCalm(odds, { start: start + 0.6 * longest, end: start + longest });
  return [{ start, end: calm }, ...cutLong({ start: calm, end }, longest, odds)];
}

/** The moment in which speech is least likely, with a tenth of a second around it. */
function findCalm(odds: Float32Array, { start, end }: Span): number {
  let [calmest, least] = [end, Infinity];
  for (let frame = Math.ceil(start * FRAMES_PER_SECOND); frame < end * FRAMES_PER_SECOND - 1; frame++) {
    const around = odds.subarray(frame - 3, frame + 4).reduce((sum, share) => sum + share, 0);
    if (around <= least) [calmest, least] = [(frame + 0.5) / FRAMES_PER_SECOND, around];
  }
  return calmest;
}

export const lengthOf = (spans: readonly Span[]): number =>
  spans.reduce((sum, { start, end }) => sum + end - start, 0);

export const overlap = (spans: readonly Span[], { start, end }: Span): Span[] =>
  spans
    .map((span) => ({ start: Math.max(start, span.start), end: Math.min(end, span.end) }))
    .filter((span) => span.start < span.end);

/** What of the spans lies between the others. */
export function subtract(spans: readonly Span[], others: readonly Span[]): Span[] {
  const ends = [0, ...others.map(({ end }) => end)];
  const starts = [...others.map(({ start }) => start), Infinity];
  return ends.flatMap((end, index) => overlap(spans, { start: end, end: starts[index] ?? end }));
}
