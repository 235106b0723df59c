/** What a model hears at once: pieces of the sound, one after the other. */
import type { TranscriptionSegment } from '../caption-chunks.ts';
import { splitUnspaced } from '../words.ts';
import { lengthOf, overlap, type Span } from './find-speech.ts';
import { DEFAULT_TRANSCRIPTION_SAMPLE_RATE as RATE } from './models.ts';

/** Seconds. */
export const WINDOW = 30;
/** A window is cut in its longest pause, but not before so much of it is full. */
const LEAST_FILLED = 0.6;
/** Seconds of quiet between two pieces: as many as in the sound, within these bounds. There the model ends its sentence. */
const QUIET = { least: 0.5, most: 2 };

export function fillWindows(speech: readonly Span[], longest: number): Span[][] {
  const windows: Span[][] = [];
  let window: Span[] = [];
  for (const piece of speech) {
    while (window.length > 0 && measure([...window, piece]) > longest) {
      const cut = findCut([...window, piece], LEAST_FILLED * longest);
      windows.push(window.slice(0, cut));
      window = window.slice(cut);
    }
    window.push(piece);
  }
  return window.length > 0 ? [...windows, window] : windows;
}

/** With the second of the window at which each piece begins. */
function layOut(pieces: readonly Span[]) {
  let next = 0;
  return pieces.map((piece, index) => {
    const at = next;
    const pause = Number(pieces[index + 1]?.start) - piece.end;
    next += lengthOf([piece]) + Math.min(Math.max(pause, QUIET.least), QUIET.most);
    return { ...piece, at };
  });
}

const measure = (pieces: readonly Span[]) =>
  Math.max(...layOut(pieces).map(({ start, end, at }) => at + end - start));

/** Before which piece. */
function findCut(pieces: readonly Span[], least: number): number {
  const pauseBefore = (at: number) => Number(pieces[at]?.start) - Number(pieces[at - 1]?.end);
  let cut = pieces.length - 1;
  for (let at = cut - 1; at > 0 && measure(pieces.slice(0, at)) > least; at--)
    if (pauseBefore(at) > pauseBefore(cut)) cut = at;
  return cut;
}

export function joinPieces(audio: Float32Array, pieces: readonly Span[]): Float32Array {
  const window = new Float32Array(Math.ceil(measure(pieces) * RATE));
  for (const { start, end, at } of layOut(pieces)) {
    const from = Math.floor(start * RATE);
    window.set(audio.subarray(from, from + Math.floor((end - start) * RATE)), Math.floor(at * RATE));
  }
  return window;
}

/**
 * When it is said in the whole sound: a sentence or word of the window. Each piece gets its share of the words. A model
 * may write one sentence though a long pause lies in it, which then parts it.
 */
export function placeIn(pieces: readonly Span[], one: TranscriptionSegment): TranscriptionSegment[] {
  const said = layOut(pieces).flatMap(({ at, ...piece }) => {
    const shift = piece.start - at;
    return overlap([piece], { start: one.start + shift, end: one.end + shift });
  });
  const words = one.text.split(/(?=\s\S)/).flatMap(splitUnspaced);
  const placed: TranscriptionSegment[] = [];
  let chars = 0;
  for (const { start, end } of said) {
    chars += (one.text.length * (end - start)) / lengthOf(said);
    let text = '';
    while (words[0] && words[0].length / 2 < chars) {
      chars -= words[0].length;
      text += words.shift();
    }
    if (!text) continue;
    const last = placed.at(-1);
    if (last && start - last.end < QUIET.most)
      placed.splice(-1, 1, { text: last.text + text, start: last.start, end });
    else placed.push({ text, start, end });
  }
  return placed;
}
