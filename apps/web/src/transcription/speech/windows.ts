/**
 * A model hears 30 s at once. Each window begins where the last whole sentence ended, and quiet is skipped: in it the
 * models hear words that nobody said.
 *
 *     sound     ......Hello. How are you?.......Fine, thank you. And what about your brother?
 *     windows       [-------------- 30 s --------------]
 *                                                        [-------------- 30 s --------------]
 */
import type { TranscriptionSegment, TranscriptionWord } from '../caption-chunks.ts';
import { findSound, hasPause, isStillAt, SHORTEST_SECONDS, skipRest } from './find-sound.ts';
import { DEFAULT_TRANSCRIPTION_SAMPLE_RATE as RATE } from './models.ts';

export const WINDOW = 30 * RATE;

/** What a model hears in a window; seconds count from the window's start. */
export interface Answer {
  /** One that breaks off has no end. */
  readonly sentences: readonly { readonly text: string; readonly start: number; readonly end?: number }[];
  /** The model came to an end by itself. */
  readonly isComplete: boolean;
  /** Those of all sentences in a row, if the model times words. */
  readonly words: readonly TranscriptionWord[];
}

export interface Speech {
  readonly sentences: readonly TranscriptionSegment[];
  readonly words: readonly TranscriptionWord[];
}

export async function hearInWindows(input: {
  audio: Float32Array;
  hear: (window: Float32Array) => Promise<Answer>;
  onProgress: (percent: number) => void;
}): Promise<Speech> {
  const { audio, hear, onProgress } = input;
  const sentences: TranscriptionSegment[] = [];
  const words: TranscriptionWord[] = [];
  let shortSteps = 0;
  let start = findSound(audio);
  while (start < audio.length) {
    const window = audio.subarray(start, start + WINDOW);
    const answer = await hear(window);
    const isLast = start + window.length === audio.length;
    const whole = findWholeSentences(answer, window.length / RATE, isLast);
    const place = placeAt(start / RATE, audio.length / RATE);
    sentences.push(
      ...whole.map(place).map((one) => (one.start === start / RATE ? skipMusic(audio, one) : one)),
    );
    words.push(...findWordsOf(whole, answer.words).map(place));
    const end = start + Math.round(RATE * (whole.length > 0 ? Math.max(...whole.map(({ end }) => end)) : 5));
    const isHeardOut = whole.length > 0 && whole.length === answer.sentences.length;
    // What is left behind the last sentence holds no other, but a whole sound may be a single word.
    const leastSeconds = sentences.length > 0 ? 1 : SHORTEST_SECONDS;
    const next = findSound(audio, isHeardOut ? skipRest(audio, end) : end, leastSeconds);
    shortSteps = next - start < 5 * RATE ? shortSteps + 1 : 0;
    // Over music the models hear one short sentence after the other.
    start = shortSteps > 1 ? findSound(audio, start + 20 * RATE, leastSeconds) : next;
    onProgress(Math.floor((100 * start) / audio.length));
  }
  return { sentences, words };
}

function findWholeSentences(answer: Answer, seconds: number, isLast: boolean): TranscriptionSegment[] {
  const latest = isLast && answer.isComplete ? seconds : 0;
  const sentences = answer.sentences
    .slice(0, findLoop(answer))
    .map((sentence) => ({ ...sentence, end: sentence.end ?? latest }));
  // A short window is filled up with silence, and at times the model hears on into that.
  const isWhole = ({ start, end }: TranscriptionSegment) => start < Math.min(end, seconds);
  const whole = sentences.slice(0, 1 + sentences.findLastIndex(isWhole));
  const others = whole.slice(0, -1);
  const isLastCut = !isLast && others.some(isWhole) && Number(whole.at(-1)?.end) > seconds - 1;
  return isLastCut ? others : whole;
}

/** Over music a model may say one sentence until its window is full. People stop before, and repeat single words, too. */
function findLoop({ sentences, isComplete }: Answer): number | undefined {
  const whole = isComplete ? sentences : sentences.slice(0, -1);
  const { text = '', start = 0, end = start } = whole.at(-1) ?? {};
  const first = 1 + whole.findLastIndex((sentence) => sentence.text !== text);
  const isFull = !isComplete || end + (end - start) >= WINDOW / RATE;
  return isFull && whole.length - first >= 4 && /\S\s+\S/.test(text) ? first : undefined;
}

/** In a window that begins with music the first sentence begins with it, too, even if it is said much later. */
function skipMusic(audio: Float32Array, sentence: TranscriptionSegment): TranscriptionSegment {
  const { text, start, end } = sentence;
  // Said slowly. A syllable takes three bytes in Korean.
  const seconds = 1 + new TextEncoder().encode(text).length / 10;
  const isSaidLate = end - start > seconds + 5 && !isStillAt(audio, Math.round(RATE * (end - 0.5)));
  // After a pause it may as well be speech of which the model has only understood the beginning.
  const isMusic = isSaidLate && !hasPause(audio.subarray(RATE * (start + 1), RATE * (end - seconds - 1)));
  return isMusic ? { text, start: end - seconds, end } : sentence;
}

function findWordsOf(sentences: readonly TranscriptionSegment[], words: readonly TranscriptionWord[]) {
  let left = sentences.map(({ text }) => text).join('').length;
  return words.filter(({ text }) => {
    left -= text.length;
    return left >= 0;
  });
}

const placeAt =
  (offset: number, latest: number) =>
  ({ text, start, end }: TranscriptionSegment): TranscriptionSegment => ({
    text,
    start: Math.min(latest, offset + start),
    end: Math.min(latest, offset + end),
  });
