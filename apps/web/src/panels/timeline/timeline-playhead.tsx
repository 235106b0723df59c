/*
 * Shows the current time as a line, moved by writing straight to its DOM element. Playback's
 * updates and seeks run `follow`, which may scroll the view and then places the line; changes of
 * the stage run `place` alone. The arrow keys only seek, and the line follows through those same
 * callbacks.
 */
import { type KeyboardEvent, useLayoutEffect, useRef } from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import { cn } from '../../lib/cn.ts';
import { useGestureView } from '../../lib/gesture-controller.ts';
import { clamp } from '../../lib/numbers.ts';
import { DEFAULT_FPS, getFrameDuration } from '../../model/time/frame-rate.ts';
import {
  getCenteredLineLeft,
  timelineTimeToPixels,
  timelineTimeToSnappedPixels,
} from '../../model/timeline/geometry.ts';
import type { SnappingGesture } from './indicators.tsx';
import type { TimelineStage } from './stage.ts';
import { useTimeline } from './timeline-context.ts';

/** Turns the page when the playhead leaves the view. */
function followPlayhead(stage: TimelineStage, pixel: number): void {
  const { scrollLeft, width } = stage;
  // The playhead lands in the middle of the new page: with scrollLeft 0 and width 1000, pixel 1001
  // scrolls to 501. A pixel right on either edge still counts as in view.
  if (pixel < scrollLeft || pixel > scrollLeft + width) stage.scrollTo({ left: pixel - width / 2 });
}

/** The line at the current time. It moves on its own element: nothing is drawn anew while the film plays. */
export function TimelinePlayhead({ zoomLevel, hasScrollbar }: { zoomLevel: number; hasScrollbar: boolean }) {
  const { stage, scrub, move, trim, mark } = useTimeline();
  const { playback, timeline, project } = useEditor();
  const duration = useEditor((editor) => editor.timeline.getTotalDuration());
  const line = useRef<HTMLDivElement>(null);
  // All three hooks run before `includes` looks at the results. Joined with `||`, the later ones
  // would be skipped after a true, and React needs the same hooks at each render.
  const isSnappedTo = [useSnapsToPlayhead(move), useSnapsToPlayhead(trim), useSnapsToPlayhead(mark)].includes(
    true,
  );

  useLayoutEffect(() => {
    // The line lies outside the scrolling tracks, so the scroll is subtracted: a left of 700 at
    // scrollLeft 300 is placed at 400px.
    const place = () => {
      const time = playback.getCurrentTime();
      const centerPixel = timelineTimeToSnappedPixels({ time, zoomLevel });
      line.current?.style.setProperty(
        'translate',
        `${getCenteredLineLeft({ centerPixel }) - stage.scrollLeft}px`,
      );
      // The JSX passes a constant 0 here, which React does not write again on later renders, so
      // this value stays.
      line.current?.setAttribute('aria-valuenow', String(time));
    };
    const follow = () => {
      const time = playback.getCurrentTime();
      // Keys can send it anywhere; a scrubbing hand scrolls by itself.
      if (!playback.getIsScrubbing()) followPlayhead(stage, timelineTimeToPixels({ time, zoomLevel }));
      // Comes after the page turn, because it reads the new scrollLeft.
      place();
    };
    // Needed at the start and after each change of zoom: a film that stands still sends no update
    // to place the line.
    place();
    const stops = [playback.onUpdate(follow), playback.onSeek(follow), stage.changes.subscribe(place)];
    return () => {
      for (const stop of stops) stop();
    };
  }, [playback, stage, zoomLevel]);

  const step = (event: KeyboardEvent) => {
    // Any other key gives undefined and leaves at the next line, with its default action intact.
    const frames = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (!frames || event.defaultPrevented) return; // a shortcut has moved it
    event.preventDefault();
    const frame = getFrameDuration({ fps: project.getActiveOrNull()?.settings.fps ?? DEFAULT_FPS });
    const time = playback.getCurrentTime() + frames * frame;
    // Held within the film: ArrowLeft at time 0 stays at 0, and ArrowRight stops at the total
    // duration.
    playback.seek({ time: clamp({ value: time, min: 0, max: timeline.getTotalDuration() }) });
  };

  return (
    <div
      ref={line}
      role="slider"
      tabIndex={0}
      aria-label="Timeline playhead"
      aria-valuemin={0}
      aria-valuemax={duration}
      aria-valuenow={0}
      className={cn(
        'group pointer-events-none absolute top-0 left-0 z-30 w-0.5 bg-primary outline-none',
        hasScrollbar ? 'bottom-1.75' : 'bottom-0',
      )}
      onKeyDown={step}
    >
      <button
        type="button"
        tabIndex={-1}
        aria-label="Drag playhead"
        className={cn(
          '-translate-x-1/2 pointer-events-auto absolute top-1 left-1/2 size-3 cursor-col-resize rounded-full border-2 bg-primary ring-ring group-focus-visible:ring-4',
          isSnappedTo ? 'border-primary' : 'border-primary/50',
        )}
        onMouseDown={scrub.onPlayheadMouseDown}
      />
    </div>
  );
}

/**
 * Without a snap point the comparison is with undefined, and so false.
 */
const useSnapsToPlayhead = (gesture: SnappingGesture): boolean =>
  useGestureView(gesture, () => gesture.snapPoint?.type === 'playhead');
