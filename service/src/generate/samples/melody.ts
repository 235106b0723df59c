import { tones } from '../../media/sound.ts';

/** Two octaves of five notes each, in which no sequence sounds wrong. */
const SCALE = [0, 2, 4, 7, 9, 12, 14, 16, 19, 21];
const BEAT = 0.25;

/** The letter's note in hertz. */
export const pitchOf = (letter: string): number =>
  261.63 * 2 ** ((SCALE[(letter.codePointAt(0) ?? 0) % SCALE.length] ?? 0) / 12);

/** A note for each letter, over and over until the time is full. */
export function melodyOf(text: string, seconds: number): Buffer {
  const letters = [...text.replace(/\s/g, '')];
  return tones(
    Array.from({ length: seconds / BEAT }, (_, beat) => pitchOf(letters[beat % letters.length] ?? '')),
    BEAT,
  );
}
