/** Where in a sound there may be speech: neither where it is quiet nor where a room only hums. */
import { DEFAULT_TRANSCRIPTION_SAMPLE_RATE as RATE } from './models.ts';

const TENTH = RATE / 10;
/** Fixed: a level taken from the loudest moment would skip a soft voice after a bang. */
const QUIET_LEVEL = 0.002;
/** So long, speech never keeps its level within this factor, not even over a noise that is nearly as loud. */
const STEADY = { seconds: 1.5, factor: 1.8 };
/** A whole sound may be a single word. */
export const SHORTEST_SECONDS = 0.2;

/** Where the next speech may be, less a moment: words begin softly. The end, if less than so much is left. */
export function findSound(audio: Float32Array, from = 0, leastSeconds = SHORTEST_SECONDS): number {
  let at = from;
  while (at < audio.length) {
    const still = measureStillness(audio, at);
    if (still === 0) {
      const start = Math.max(from, at - 2 * TENTH);
      return audio.length - start < leastSeconds * RATE ? audio.length : start;
    }
    at += still;
  }
  return audio.length;
}

/** A word rings on behind the end that its sentence is given. Heard alone before quiet, that rest becomes a word. */
export function skipRest(audio: Float32Array, from: number): number {
  for (let at = from; at < from + 5 * TENTH; at += TENTH) {
    if (isStillAt(audio, at)) return at;
  }
  return from;
}

/** Whoever speaks pauses between sentences. Music seldom does for so long, not even a piano alone. */
export function hasPause(audio: Float32Array): boolean {
  const levels: number[] = [];
  for (let at = 0; at + 4 * TENTH <= audio.length; at += TENTH)
    levels.push(measureLevel(audio.subarray(at, at + 4 * TENTH)));
  return Math.max(...levels) > 15 * Math.min(...levels);
}

export const isStillAt = (audio: Float32Array, at: number) => measureStillness(audio, at) > 0;

/** For how many samples it is quiet from here on, or only hums or hisses. */
function measureStillness(audio: Float32Array, from: number): number {
  let [softest, loudest] = [Infinity, 0];
  let at = from;
  for (; at < audio.length; at += TENTH) {
    const level = measureLevel(audio.subarray(at, at + TENTH));
    if (at === from && level < QUIET_LEVEL) return TENTH;
    softest = Math.min(softest, level);
    loudest = Math.max(loudest, level);
    if (loudest > STEADY.factor * softest) break;
  }
  return at < audio.length && at - from < STEADY.seconds * RATE ? 0 : at - from;
}

function measureLevel(samples: Float32Array): number {
  let energy = 0;
  for (const sample of samples) energy += sample * sample;
  return Math.sqrt(energy / samples.length);
}
