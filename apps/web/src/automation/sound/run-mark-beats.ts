/*
 * Puts bookmarks in the active scene where the sound of a clip suddenly rises. The measure step
 * supplies the sound summary; the apply step finds beats in it, maps them from file to clip
 * seconds and then to frame times on the timeline. Times that already have a bookmark are left
 * out, and the rest go into one command.
 */
import { toast } from 'sonner';
import { AddBookmarksCommand } from '../../editor/commands/bookmarks.ts';
import { mediaTimeFromSeconds } from '../../model/time/media-time.ts';
import { getFrameTime } from '../../model/timeline/bookmarks.ts';
import { type ClipToolInput, runClipJob } from '../clip-job.ts';
import { secondsOf, toClipSeconds } from '../clip-time.ts';
import { requireClipSummary } from './clip-summary.ts';
import { findBeats } from './find-beats.ts';

export const runMarkBeats = ({ editor, element, mediaFile }: ClipToolInput): Promise<void> =>
  runClipJob({
    job: 'beats',
    editor,
    element,
    mediaFile,
    measure: (source) => requireClipSummary(element, source),
    apply(summary, { element: clip }) {
      const { fps } = editor.project.getActive().settings;
      const { bookmarks } = editor.scenes.getActiveScene();
      // Bookmarks and beats both pass through getFrameTime, so that two on the same frame compare
      // as equal.
      const marked = new Set(bookmarks.map(({ time }) => getFrameTime({ time, fps })));
      // The bounds are checked before clip.startTime is added: in a 5-second clip, a beat at 5.1
      // goes and one at 5 stays.
      const beats = findBeats({ summary })
        .map((beat) => toClipSeconds(clip, beat))
        .filter((seconds) => seconds >= 0 && seconds <= secondsOf(clip))
        .map((seconds) => getFrameTime({ time: clip.startTime + mediaTimeFromSeconds({ seconds }), fps }));
      if (beats.length === 0) {
        const description = '소리가 갑자기 커지는 곳을 찾아요 — 잔잔한 소리엔 안 잡혀요';
        return toast('비트를 못 찾았어요', { description });
      }
      const fresh = [...new Set(beats)].filter((time) => !marked.has(time));
      const known = beats.length - fresh.length;
      if (fresh.length === 0) return toast(`비트 ${known}개는 이미 마커가 있어요`);
      editor.command.execute({ command: new AddBookmarksCommand(fresh) });
      toast(`비트 ${fresh.length}개에 마커를 찍었어요${known > 0 ? ` (${known}개는 이미 있음)` : ''}`);
    },
  });
