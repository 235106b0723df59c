import type { Pixels } from '../../core/index.ts';
import { giveBack, isPixels } from '../../core/pixels.ts';
import type { ClipPicture } from '../picture.ts';

/** So many clips can show one picture at the same time, each in its own way, before any is worked on again. */
const KEPT_RESULTS = 4;

/** The last results for each source: a still picture is worked on once, also when the scene is rebuilt. */
const results = new WeakMap<ClipPicture['source'], Map<string, Promise<ClipPicture>>>();

/** The last bytes made of each film picture. Once that is closed nobody asks for them, and they serve the next. */
const filmBytes = new Map<VideoFrame, Pixels>();

function reuseFilmBytes(frame: VideoFrame, { source }: ClipPicture): void {
  for (const [old, bytes] of filmBytes) {
    if (old.visibleRect) continue;
    filmBytes.delete(old);
    giveBack(bytes);
  }
  if (isPixels(source)) filmBytes.set(frame, source);
}

export const isKept = ({ source }: ClipPicture, key: string): boolean =>
  results.get(source)?.has(key) ?? false;

export async function keepResult(
  { source }: ClipPicture,
  key: string,
  make: () => Promise<ClipPicture>,
): Promise<ClipPicture> {
  const known = results.get(source) ?? new Map<string, Promise<ClipPicture>>();
  results.set(source, known);
  const making = known.get(key) ?? make();
  // The one used last stands last.
  known.delete(key);
  known.set(key, making);
  const [oldest = ''] = known.keys();
  if (known.size > KEPT_RESULTS) known.delete(oldest);
  try {
    const result = await making;
    if (source instanceof VideoFrame) reuseFilmBytes(source, result);
    return result;
  } catch (error) {
    known.delete(key);
    throw error;
  }
}
