/** What the two text formats of look-up tables share. */
import type { LutTable } from './types.ts';

export interface Line {
  /** Counted from 1. */
  readonly number: number;
  readonly text: string;
  /**
   * Has at least one entry, since readLines passes over lines that are empty once trimmed.
   */
  readonly words: readonly [string, ...string[]];
}

/** The lines that say something, without their comments. */
export function* readLines(file: string): Generator<Line> {
  // The number also rises for lines that are passed over, so error messages match the file as an
  // editor shows it.
  for (let start = 0, number = 1; start < file.length; number++) {
    const found = file.indexOf('\n', start);
    const end = found < 0 ? file.length : found;
    // Trimming also removes the "\r" of Windows line ends and a byte order mark at the start.
    const text = file.slice(start, end).replace(/#.*/s, '').trim();
    if (text) yield { number, text, words: text.split(/\s+/) as [string] };
    start = end + 1;
  }
}

export const lineError = ({ number }: Line, message: string): Error =>
  new Error(`line ${number}: ${message}`);

export const readNumbers = (words: readonly string[]): number[] =>
  words.map((word) => {
    // Reads the leading number and ignores what follows, so "1f" is 1; "1e999" becomes Infinity
    // and is refused.
    const value = Number.parseFloat(word);
    if (!Number.isFinite(value)) throw new Error(`not a finite number: ${JSON.stringify(word)}`);
    return value;
  });

export const domainOf = (min: number, max: number): Pick<LutTable, 'domainMin' | 'domainMax'> => ({
  domainMin: [min, min, min],
  domainMax: [max, max, max],
});

/** Grows with the rows that are really there, whatever size a file claims. */
export class Rows {
  count = 0;
  #values = new Float32Array(3 * 1024);

  add(line: Line): void {
    const row = readNumbers(line.words);
    if (row.length !== 3) throw lineError(line, 'data rows need 3 values');
    // Full: doubling keeps the copying rare, from 1024 rows to 2048 and so on.
    if (3 * this.count === this.#values.length) {
      const larger = new Float32Array(2 * this.#values.length);
      larger.set(this.#values);
      this.#values = larger;
    }
    this.#values.set(row, 3 * this.count++);
  }

  /**
   * Both bounds count rows, not floats. The result is a copy without the unused room at the end.
   */
  slice(from = 0, to = this.count): Float32Array {
    return this.#values.slice(3 * from, 3 * to);
  }
}
