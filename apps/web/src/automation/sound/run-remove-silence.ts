/*
 * Cuts the silent stretches out of a clip and tells how much shorter it became. The summary is
 * searched twice: padded ranges decide where to cut, unpadded ones which leftovers are themselves
 * silent. withinClip maps both to clip seconds, and what stays goes to one command as ranges to
 * keep.
 */
import { toast } from 'sonner';
import type { RetimableElement } from '../../model/elements/types.ts';
import { type ClipToolInput, runClipJob } from '../clip-job.ts';
import { type SecondsRange, secondsOf, TOUCH_SECONDS, toClipSeconds } from '../clip-time.ts';
import { RemoveSilenceCommand } from '../cut-clip.ts';
import { requireClipSummary } from './clip-summary.ts';
import { findSilentRanges, invertRanges } from './find-silence.ts';

/** A film's sound often ends a moment before its picture. */
const SLACK_SECONDS = 0.05;

export const runRemoveSilence = ({ editor, element, mediaFile }: ClipToolInput): Promise<void> =>
  runClipJob({
    job: 'silence',
    editor,
    element,
    mediaFile,
    measure: (source) => requireClipSummary(element, source),
    apply(summary, { trackId, element: clip }) {
      const ranges = withinClip(clip, findSilentRanges({ summary }));
      if (ranges.length === 0) {
        return toast('무음 구간이 없어요', { description: '0.4초 넘게 -40dB 아래로 조용한 곳을 찾아요' });
      }
      // At the two ends of a clip, what the padding leaves is no sound.
      const soundEnd = summary.amplitudes.length * (summary.bucketSize / summary.sampleRate);
      // If sound ends at 9.98 in a 10-second clip, its last pause is stretched to 10.03, so that a
      // leftover reaching 10 still lies inside it.
      const pauses = findSilentRanges({ summary, paddingSeconds: 0 }).map(({ start, end }) => ({
        start,
        end: end < soundEnd ? end : end + SLACK_SECONDS,
      }));
      const silent = withinClip(clip, pauses);
      // A pause from 0 to 1 is cut from 0.08 to 0.92: the piece from 0 to 0.08 lies within the
      // pause and is dropped, while the one from 0.92 runs on into sound and stays.
      const keptRanges = invertRanges({ ranges, totalSeconds: secondsOf(clip) }).filter(
        (kept) => !silent.some(({ start, end }) => start <= kept.start && kept.end <= end),
      );
      if (keptRanges.length === 0) return toast('클립 전체가 무음이라 지우지 않았어요');
      editor.command.execute({
        command: new RemoveSilenceCommand({ trackId, elementId: clip.id, keptRanges }),
      });
      const removed = keptRanges.reduce((left, { start, end }) => left - (end - start), secondsOf(clip));
      toast(`무음 ${ranges.length}곳을 지웠어요 — ${removed.toFixed(1)}초 짧아짐`);
    },
  });

/** What a clip plays of ranges of its file: in its own seconds, and in order. */
function withinClip(clip: RetimableElement, ranges: readonly SecondsRange[]): SecondsRange[] {
  return ranges
    .map((range) => {
      // Mapping may swap the ends, so the smaller becomes the start.
      const ends = [toClipSeconds(clip, range.start), toClipSeconds(clip, range.end)];
      // A range wholly outside the clip gets a negative length here, and the filter drops it.
      return { start: Math.max(0, Math.min(...ends)), end: Math.min(secondsOf(clip), Math.max(...ends)) };
    })
    .filter(({ start, end }) => end - start >= TOUCH_SECONDS)
    .sort((a, b) => a.start - b.start);
}
