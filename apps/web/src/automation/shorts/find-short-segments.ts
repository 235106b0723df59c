/** Chooses the stretches of a long clip that make the best shorts. Times are seconds of the clip. */
import type { TranscriptionSegment as Cue } from '../../transcription/caption-chunks.ts';
import type { SecondsRange } from '../clip-time.ts';
import { invertRanges } from '../sound/find-silence.ts';
import { type RatedCue, rateCues } from './rate-cues.ts';

export interface LoudnessSample {
  readonly time: number;
  /** From 0 to 1. */
  readonly level: number;
}

export interface ShortCandidate extends SecondsRange {
  /** From 0 to 100. */
  readonly score: number;
  readonly title: string;
  readonly reasons: readonly string[];
}

interface Lengths {
  readonly min: number;
  readonly max: number;
  readonly ideal: number;
}

const TITLE_LENGTH = 24;
const UNKNOWN_LEVEL = 0.5;
const SLACK_SECONDS = 1e-6;

/** The best first. Speech decides; where there is none, or too little, loudness does. */
export function findShortSegments(input: {
  cues: readonly Cue[];
  totalSeconds: number;
  energy?: readonly LoudnessSample[];
  sceneCuts?: readonly number[];
  minSeconds?: number;
  maxSeconds?: number;
  idealSeconds?: number;
  count?: number;
}): ShortCandidate[] {
  const { totalSeconds, energy = [], sceneCuts = [], count = 3 } = input;
  const { minSeconds = 25, maxSeconds = 60, idealSeconds: ideal = 40 } = input;
  // Written as a negation so that NaN is turned away too.
  if (!(totalSeconds > 0)) return [];
  const max = Math.min(maxSeconds, totalSeconds);
  // Both limits shrink with a short clip: one of 12 s gets min = max = 12, so it can still give
  // one short of its whole length.
  const lengths = { min: Math.min(minSeconds, max), max, ideal };
  const loudness = new Loudness(energy);
  // Rating compares neighbours, so the lines must be in order of time. Those that are blank or lie
  // outside the clip go first.
  const cues = input.cues
    .map(({ text, start, end }) => ({
      text: text.trim(),
      start: Math.max(0, start),
      end: Math.min(totalSeconds, end),
    }))
    .filter(({ text, start, end }) => text && start < end)
    .sort(byStart);
  const spoken = rateCues(cues, sceneCuts).flatMap(
    (_, index, rated) => findStretchFrom(rated, index, lengths, loudness) ?? [],
  );
  // The score is a share of the given best: with 60 and a mean level of 0.2 it is 12.
  const byLevel = (best: number, reason: string) => (range: SecondsRange) => ({
    ...range,
    score: Math.round(best * loudness.meanLevel(range)),
    title: `${Math.round(range.start)}초부터`,
    reasons: [reason],
  });
  if (spoken.length === 0) {
    // Windows overlap by half, so a loud passage isn't missed because it straddles two of them.
    // The step of at least a second keeps the loop moving.
    const windows = layWindows({ start: 0, end: totalSeconds }, lengths, (length) => Math.max(1, length / 2));
    return takeBest(windows.map(byLevel(60, energy.length > 0 ? '소리 세기로 고름' : '고르게 나눔')), count);
  }
  const taken = takeBest(spoken, count);
  const fill = invertRanges({ ranges: taken.toSorted(byStart), totalSeconds })
    .flatMap((gap) => layWindows(gap, lengths, (length) => length))
    .map(byLevel(50, '빈 구간을 소리 세기로 채움'));
  // Fillers follow the spoken stretches even where they score higher, and the cut drops them once
  // speech has given enough.
  return [...taken, ...fill.sort(byScore)].slice(0, count);
}

export const byStart = (a: { start: number }, b: { start: number }): number => a.start - b.start;
const byScore = (a: ShortCandidate, b: ShortCandidate) => b.score - a.score || byStart(a, b);

/**
 * Greedy: a candidate is passed over if it overlaps one already taken. Stretches that merely touch
 * are both allowed, and the slack forgives rounding at the shared edge.
 */
function takeBest(candidates: readonly ShortCandidate[], count: number): ShortCandidate[] {
  const taken: ShortCandidate[] = [];
  for (const next of candidates.toSorted(byScore)) {
    if (taken.length >= count) break;
    if (
      !taken.some(({ start, end }) => start < next.end - SLACK_SECONDS && next.start < end - SLACK_SECONDS)
    ) {
      taken.push(next);
    }
  }
  return taken;
}

/**
 * Room shorter than min gives no window, since the length never goes below min. A gap of 30–100
 * with an ideal of 30 and full steps gives 30–60 and 60–90; the last 10 s stay unused.
 */
function layWindows(room: SecondsRange, { min, max, ideal }: Lengths, stepFor: (length: number) => number) {
  const length = Math.max(min, Math.min(max, ideal, room.end - room.start));
  const windows: SecondsRange[] = [];
  for (let start = room.start; start + length <= room.end + SLACK_SECONDS; start += stepFor(length)) {
    windows.push({ start, end: Math.min(room.end, start + length) });
  }
  return windows;
}

/** Of the stretches that begin with a line, the one that ends best. */
function findStretchFrom(
  cues: readonly RatedCue[],
  index: number,
  { min, max, ideal }: Lengths,
  levels: Loudness,
): ShortCandidate | null {
  const { start, text, hook, opening } = cues[index] as RatedCue;
  let best = null;
  for (let last = index; last < cues.length; last++) {
    const { end } = cues[last] as RatedCue;
    if (end - start > max) break;
    if (end - start < min) continue;
    // A good place to end is one where the next line opens a topic. After the last line nothing
    // follows, so it counts as a full close.
    const closing = cues[last + 1]?.opening ?? 1;
    const nearIdeal = 1 - Math.min(1, Math.abs(end - start - ideal) / ideal);
    const fit = 0.7 * closing + 0.3 * nearIdeal;
    // On equal fit the earlier, shorter end stays.
    if (!best || fit > best.fit) best = { last, end, closing, nearIdeal, fit };
  }
  if (!best) return null;
  const { last, end, closing, nearIdeal } = best;
  const lines = cues.slice(index, last + 1);
  const mean = (rating: 'hook' | 'density') =>
    lines.reduce((sum, line) => sum + line[rating], 0) / lines.length;
  const density = mean('density');
  const loudness = levels.shareOfPeak({ start, end });
  const boundaries = 0.22 * opening + 0.13 * closing;
  // The weights add up to 1. A stretch with opening 0.6, closing 1, hook 0.8, mean hook 0.4,
  // density 0.83, loudness 0.5 and ideal length gets 0.262 + 0.2 + 0.048 + 0.083 + 0.05 + 0.08 =
  // 0.72, shown as 72.
  const score =
    boundaries + 0.25 * hook + 0.12 * mean('hook') + 0.1 * density + 0.1 * loudness + 0.08 * nearIdeal;
  return {
    start,
    end,
    score: Math.round(100 * Math.min(1, score)),
    title: [...text].slice(0, TITLE_LENGTH).join(''),
    reasons: [
      opening >= 0.6 && '주제가 시작되는 곳',
      hook >= 0.4 && '첫 문장에 훅',
      density >= 0.7 && '말이 빽빽함',
      loudness >= 0.7 && '소리가 큼',
      closing >= 0.6 && '말이 맺히는 곳에서 끝',
    ].filter((reason) => reason !== false),
  };
}

/** Thousands of ranges ask among thousands of samples: each looks only at its own. */
class Loudness {
  readonly #samples: readonly LoudnessSample[];
  readonly #peak: number;

  constructor(samples: readonly LoudnessSample[]) {
    // The binary search below relies on this order; the caller's list stays as it was.
    this.#samples = samples.toSorted((a, b) => a.time - b.time);
    this.#peak = samples.reduce((peak, { level }) => Math.max(peak, level), 0);
  }

  meanLevel({ start, end }: SecondsRange): number {
    // The start counts and the end doesn't, so ranges that touch share no sample.
    const samples = this.#samples.slice(this.#countBefore(start), this.#countBefore(end));
    if (samples.length === 0) return UNKNOWN_LEVEL;
    return samples.reduce((sum, { level }) => sum + level, 0) / samples.length;
  }

  /**
   * Measured against the loudest sample, so a quiet recording isn't rated down as a whole. Without
   * samples, or in full silence, it is the neutral 0.5.
   */
  shareOfPeak(range: SecondsRange): number {
    return this.#peak > 0 ? this.meanLevel(range) / this.#peak : UNKNOWN_LEVEL;
  }

  /**
   * The index of the first sample at or after the time, by halving; past the last sample it is the
   * length.
   */
  #countBefore(time: number): number {
    let [low, high] = [0, this.#samples.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((this.#samples[middle] as LoudnessSample).time < time) low = middle + 1;
      else high = middle;
    }
    return low;
  }
}
