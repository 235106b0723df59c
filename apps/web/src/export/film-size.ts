import { canEncodeVideo } from 'mediabunny';
import { longestFrameSide } from '../core/index.ts';
import type { CanvasSize } from '../model/project/types.ts';
import type { ExportFormat } from './types.ts';

export const VIDEO_CODECS = { mp4: 'avc', webm: 'vp9' } as const satisfies Record<ExportFormat, string>;

/** Browsers say yes to longer H.264 films too, but can't make them. */
const LONGEST_SIDES: Readonly<Record<ExportFormat, number>> = { mp4: 8688, webm: Number.POSITIVE_INFINITY };

/**
 * The size itself if this machine can draw and encode it, else the largest of the same shape that it can: a telephone's
 * photo has more pixels than H.264 allows. Null when there is none.
 */
export async function findEncodableSize(size: CanvasSize, format: ExportFormat): Promise<CanvasSize | null> {
  const longest = Math.min(longestFrameSide(), LONGEST_SIDES[format]);
  const isTaken = async (one: CanvasSize) =>
    Math.max(one.width, one.height) <= longest && canEncodeVideo(VIDEO_CODECS[format], one);
  if (await isTaken(size)) return size;
  const longSide = Math.max(size.width, size.height);
  /** Encoders take even sizes only, so the search counts pairs of pixels along the long side. */
  const sideAt = (side: number, pairs: number) => 2 * Math.max(1, Math.round((side * pairs) / longSide));
  let largest: CanvasSize | null = null;
  for (let [taken, refused] = [0, Math.ceil(longSide / 2)]; refused - taken > 1; ) {
    const pairs = (taken + refused) >> 1;
    const smaller = { width: sideAt(size.width, pairs), height: sideAt(size.height, pairs) };
    if (await isTaken(smaller)) [taken, largest] = [pairs, smaller];
    else refused = pairs;
  }
  return largest;
}
