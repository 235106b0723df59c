import { findSound } from './find-sound.ts';
import { WINDOW } from './windows.ts';

export interface LanguageGuess {
  readonly language: string;
  /** How likely it is, from 0 to 1. */
  readonly share: number;
}

/** Measured: two seconds of speech in a window give its language 0.95, music alone gives none more than 0.8. */
const SURE = 0.9;
const MOST_GUESSES = 5;

/** The language of what is heard first. Over music a model only guesses: then it is asked about what follows. */
export async function findLanguage(
  audio: Float32Array,
  guess: (window: Float32Array) => Promise<LanguageGuess>,
): Promise<string | undefined> {
  const guesses: LanguageGuess[] = [];
  let start = findSound(audio);
  while (start < audio.length && guesses.length < MOST_GUESSES) {
    const latest = await guess(audio.subarray(start, start + WINDOW));
    if (latest.share > SURE) return latest.language;
    guesses.push(latest);
    start = findSound(audio, start + WINDOW);
  }
  return guesses.sort((a, b) => b.share - a.share)[0]?.language;
}
