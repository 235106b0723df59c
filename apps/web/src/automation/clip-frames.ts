import type { VideoElement } from '../model/elements/types.ts';
import { TICKS_PER_SECOND } from '../model/time/media-time.ts';
import { videoCache } from '../storage/video-cache.ts';
import type { ClipSource } from './clip-job.ts';
import { toClipSeconds, toSourceSeconds } from './clip-time.ts';

export interface ClipFrame {
  readonly picture: CanvasImageSource;
  readonly width: number;
  readonly height: number;
}

interface ShownFrame extends ClipFrame {
  /** When the clip begins and ceases to show it. */
  readonly start: number;
  readonly end: number;
}

export type ReadFrame = (input: { time: number }) => Promise<ShownFrame | null>;

/**
 * Lends a decoder of its own to a tool, so that the preview reads on undisturbed. Times count as if the clip played
 * forwards, since a decoder is slow the other way: the tool turns what it finds round with `mirrored`.
 */
export async function withClipFrames<Result>(
  { tool, element, source }: { tool: string; element: VideoElement; source: ClipSource },
  use: (readFrame: ReadFrame) => Promise<Result>,
): Promise<Result> {
  const reader = { mediaId: element.mediaId, requesterId: `${tool}:${element.id}` };
  const { freezeSourceTime } = element;
  const forwards = { ...element, reversed: false };
  try {
    return await use(async ({ time }) => {
      const sourceSeconds =
        freezeSourceTime === undefined
          ? toSourceSeconds(forwards, time)
          : freezeSourceTime / TICKS_PER_SECOND;
      const frame = await videoCache.getFrameAt({ ...reader, ...source, time: sourceSeconds });
      if (!frame) return null;
      const { width, height, timestamp, duration } = frame;
      const start = timestamp - (source.firstTimestamp ?? 0);
      return {
        picture: frame.videoFrame ?? frame.canvas,
        width,
        height,
        start: toClipSeconds(forwards, start),
        end: toClipSeconds(forwards, start + duration),
      };
    });
  } finally {
    videoCache.closeReader(reader);
  }
}
