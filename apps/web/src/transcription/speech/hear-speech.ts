/**
 * A model hears 30 s at once. It is given speech only, piece after piece: in music, noise and quiet it hears what nobody
 * said, and lines far apart would each cost a run. What then has no caption is heard once more.
 *
 *     sound     ~~~~~~~Hello. How are you?~~~~~~~~~~~~~Fine, thank you.~~~~~~~~~~~~~~~And your brother?~~~~
 *     window          [Hello. How are you?  Fine, thank you.  And your brother?]
 */
import type { TranscriptionSegment } from '../caption-chunks.ts';
import { findSpeech, lengthOf, overlap, type Span, subtract } from './find-speech.ts';
import { fillWindows, joinPieces, placeIn, WINDOW } from './windows.ts';

/** What a model repeated without end, or left out, it may understand in a smaller part. */
const SMALL_WINDOW = 10;
/** So many seconds of speech may be a sentence. Of less, heard by itself, a model makes words that nobody said. */
const LEAST_MISSED = 1.8;

export async function hearSpeech(input: {
  audio: Float32Array;
  /** For each frame, how likely it is that someone speaks. */
  odds: Float32Array;
  /** Sentences or words; seconds count from the window's start. */
  hear: (window: Float32Array) => Promise<readonly TranscriptionSegment[]>;
  onProgress: (percent: number) => void;
}): Promise<TranscriptionSegment[]> {
  const { audio, odds, hear, onProgress } = input;
  async function hearWindows(windows: readonly Span[][], onWindow?: (count: number) => void) {
    const heard: TranscriptionSegment[] = [];
    for (const [index, pieces] of windows.entries()) {
      const answer = await hear(joinPieces(audio, pieces));
      heard.push(...answer.flatMap((one) => placeIn(pieces, one)));
      onWindow?.(index + 1);
    }
    return heard;
  }

  const speech = findSpeech(odds, WINDOW);
  const windows = fillWindows(speech, WINDOW);
  const heard = await hearWindows(windows, (count) => onProgress(Math.floor((100 * count) / windows.length)));

  const parts = findSpeech(odds, SMALL_WINDOW);
  const hearAgain = (spans: readonly Span[]) =>
    hearWindows(
      fillWindows(
        spans.flatMap((span) => overlap(parts, span)),
        SMALL_WINDOW,
      ),
    );
  const gaps = subtract(speech, heard).filter((gap) => lengthOf([gap]) > LEAST_MISSED);
  const result = await hearAgain(gaps);
  const pace = findPace(heard, speech);
  for (const one of heard) {
    // At times a model leaves out what follows a sentence, and gives the sentence its time.
    const isStretched = lengthOf(overlap(speech, one)) - sizeOf([one]) / pace > LEAST_MISSED;
    const again = isStretched ? await hearAgain([one]) : [];
    result.push(...(sizeOf(again) > sizeOf([one]) ? again : [one]));
  }
  return result.sort((a, b) => a.start - b.start);
}

const sizeOf = (said: readonly TranscriptionSegment[]) =>
  new TextEncoder().encode(said.map(({ text }) => text).join('')).length;

/** How much is said in a second: that hangs on the language, and on who speaks. */
function findPace(heard: readonly TranscriptionSegment[], speech: readonly Span[]): number {
  const paces = heard.map((one) => sizeOf([one]) / lengthOf(overlap(speech, one))).sort((a, b) => a - b);
  return paces[Math.floor(paces.length / 2)] ?? 1;
}
