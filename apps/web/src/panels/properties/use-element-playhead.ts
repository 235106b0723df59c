import { useEditor } from '../../editor/use-editor.ts';
import { getElementLocalTime } from '../../model/animation/values.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import type { MediaTime } from '../../model/time/types.ts';

type Span = Pick<TrackElement, 'startTime' | 'duration'>;

/** The playhead as a clip sees it. */
export interface ElementPlayhead {
  /** From the clip's start, held within the clip. */
  readonly localTime: MediaTime;
  /** The clip's end counts. */
  readonly isPlayheadWithinElementRange: boolean;
}

export const getElementPlayhead = (
  { startTime, duration }: Span,
  timelineTime: MediaTime,
): ElementPlayhead => ({
  localTime: getElementLocalTime({
    timelineTime,
    elementStartTime: startTime,
    elementDuration: duration,
  }),
  isPlayheadWithinElementRange: startTime <= timelineTime && timelineTime <= startTime + duration,
});

/**
 * What `read` gives where the playhead rests; while the film plays, it is what it was when playing began. The
 * component is drawn anew only when that changes, so read no more than what is shown.
 */
export const useElementPlayhead = <Value>(element: Span, read: (playhead: ElementPlayhead) => Value): Value =>
  useEditor(({ playback }) => read(getElementPlayhead(element, playback.getCurrentTime())));
