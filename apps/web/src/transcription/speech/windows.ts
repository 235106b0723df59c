/** What a model hears at once: pieces of the sound, one after the other. */
import type { TranscriptionSegment } from '../caption-chunks.ts';
import { lengthOf, overlap, type Span } from './find-speech.ts';
import { DEFAULT_TRANSCRIPTION_SAMPLE_RATE as RATE } from './models.ts';

/** Seconds. */
export const WINDOW = 30;
/** A window is cut in its longest pause, but not before so much of it is full. */
const LEAST_FILLED = 0.6;
/** Quiet between two pieces: there the model ends its sentence. */
const SEAM = 0.5;
/** So far a sentence may seem to reach into the piece beside, unless the pause between them is shorter. */
const MOST_INEXACT = 1.5;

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

const measure = (pieces: readonly Span[]) => lengthOf(pieces) + SEAM * (pieces.length - 1);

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
  let at = 0;
  for (const { start, end } of pieces) {
    const from = Math.floor(start * RATE);
    window.set(audio.subarray(from, from + Math.floor((end - start) * RATE)), Math.floor(at * RATE));
    at += end - start + SEAM;
  }
  return window;
}

/** Short lines may come as one sentence though long pauses lie between them: each then gets its share of the time. */
export function cutAtPauses(pieces: readonly Span[], one: TranscriptionSegment): TranscriptionSegment[] {
  let at = 0;
  const said = pieces.filter((piece) => {
    const [start, length] = [at, lengthOf([piece])];
    at += length + SEAM;
    return lengthOf(overlap([{ start, end: start + length }], one)) > length / 2;
  });
  if (!said.some(({ start }, index) => start - Number(said[index - 1]?.end) > MOST_INEXACT)) return [one];
  let { start } = one;
  const secondsPerChar = (Math.min(one.end, at - SEAM) - start) / one.text.length;
  return one.text.split(/(?<=[.,?!])(?=\s)/).map((text) => {
    const line = { text, start, end: start + text.length * secondsPerChar };
    start = line.end;
    return line;
  });
}

/** When it is said in the whole sound: a sentence or word of the window. */
export function placeIn<Timed extends Span>(pieces: readonly Span[], one: Timed): Timed[] {
  let at = 0;
  const said = pieces.flatMap(({ start, end }) => {
    const part = { start: start + Math.max(0, one.start - at), end: Math.min(end, start + one.end - at) };
    at += end - start + SEAM;
    return part.start < part.end ? [part] : [];
  });
  const [longest] = said.toSorted((a, b) => lengthOf([b]) - lengthOf([a]));
  const isInIt = (part: Span, pause: number) =>
    part === longest || lengthOf([part]) > Math.min(MOST_INEXACT, pause);
  const first = said.find((part, index) => isInIt(part, Number(said[index + 1]?.start) - part.end));
  const last = said.findLast((part, index) => isInIt(part, part.start - Number(said[index - 1]?.end)));
  return first && last ? [{ ...one, start: first.start, end: last.end }] : [];
}
