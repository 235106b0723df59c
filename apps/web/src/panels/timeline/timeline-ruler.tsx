/*
 * Draws the time ruler, but only the ticks in and near the view. Zoom and frame rate set the
 * seconds between ticks, the stage's scroll position gives the first and last one needed, and each
 * becomes either a label or a short mark. Scrolling therefore costs a new drawing only when that
 * range changes.
 */
import { type MouseEventHandler, memo, useSyncExternalStore, type WheelEventHandler } from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import { DEFAULT_FPS } from '../../model/time/frame-rate.ts';
import { mediaTimeFromSeconds, mediaTimeToSeconds } from '../../model/time/media-time.ts';
import type { FrameRate } from '../../model/time/types.ts';
import { getTimelinePixelsPerSecond } from '../../model/timeline/geometry.ts';
import { TIMELINE_RULER_HEIGHT_PX } from '../../model/timeline/layout.ts';
import { formatRulerLabel, getRulerConfig, shouldShowLabel } from '../../model/timeline/ruler.ts';
import { spanStyle, stretchStyle } from './css.ts';
import type { TimelineStage } from './stage.ts';

/** Ticks are drawn this far outside the view. */
const BUFFER_PX = 200;
/** Clear of the playhead's handle, which rests at the start. */
const FIRST_LABEL_LEFT_PX = 9;

interface TickProps {
  seconds: number;
  fps: FrameRate;
  hasLabel: boolean;
}

/**
 * Zoom is not among the props: the position is made from the time alone, and the parent's
 * stretchStyle takes the zoom. Through memo, a tick that stays in range can skip its drawing.
 */
const TimelineTick = memo(({ seconds, fps, hasLabel }: TickProps) => {
  const { left } = spanStyle(mediaTimeFromSeconds({ seconds }), 0);
  return hasLabel ? (
    <span
      className="absolute top-1 whitespace-nowrap text-[10px] text-muted-foreground leading-none"
      style={{ left: seconds === 0 ? FIRST_LABEL_LEFT_PX : left }}
    >
      {formatRulerLabel({ timeInSeconds: seconds, fps })}
    </span>
  ) : (
    <span className="absolute top-1.5 h-1.5 w-px bg-muted-foreground/40" style={{ left }} />
  );
});

/** The first and last tick near the view. They change only every few ticks, and so does what is drawn. */
function useTickRange(stage: TimelineStage, spacing: number): [first: number, last: number] {
  // The range is packed into a string because React compares snapshots by identity. A new array at
  // each read would never equal the last one and would draw without end.
  const read = () => {
    const { scrollLeft, width } = stage;
    // With scrollLeft 1000, width 800 and a spacing of 50, the view and its buffer run from 800 to
    // 2000, which gives "16 40". Near the start the buffer reaches below 0, so the first tick is
    // held at 0.
    const first = Math.max(0, Math.floor((scrollLeft - BUFFER_PX) / spacing));
    return `${first} ${Math.ceil((scrollLeft + width + BUFFER_PX) / spacing)}`;
  };
  const [first = 0, last = 0] = useSyncExternalStore(stage.changes.subscribe, read).split(' ').map(Number);
  return [first, last];
}

interface TimelineRulerProps {
  stage: TimelineStage;
  zoomLevel: number;
  width: number;
  onMouseDown: MouseEventHandler;
  onWheel: WheelEventHandler;
}

export function TimelineRuler({ stage, zoomLevel, width, onMouseDown, onWheel }: TimelineRulerProps) {
  // With no open project the ruler is still drawn, at the default rate.
  const fps = useEditor(({ project }) => project.getActiveOrNull()?.settings.fps) ?? DEFAULT_FPS;
  const duration = useEditor(({ timeline }) => timeline.getTotalDuration());
  const pixelsPerSecond = getTimelinePixelsPerSecond({ zoomLevel });
  // The longer of film and drawn width: 10 seconds of film on 1000 pixels at 50 per second give
  // 20, so the ticks go on to the right end.
  const span = Math.max(mediaTimeToSeconds({ time: duration }), width / pixelsPerSecond);
  const { labelIntervalSeconds, tickIntervalSeconds } = getRulerConfig({ zoomLevel, fps });
  const [first, last] = useTickRange(stage, tickIntervalSeconds * pixelsPerSecond);
  // The buffer may reach past the end. A span of 20 seconds with a tick every 3 stops at tick 6,
  // which is second 18.
  const end = Math.min(last, Math.floor(span / tickIntervalSeconds));
  // Both ends are included: 16 to 40 makes 25 ticks. If the view begins past the end, the length
  // is held at 0, as a negative one would throw.
  const ticks = Array.from({ length: Math.max(0, end - first + 1) }, (_, index) => first + index);
  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label="Timeline ruler"
      aria-valuemin={0}
      aria-valuemax={span}
      aria-valuenow={0}
      className="relative cursor-default select-none overflow-hidden outline-none focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset"
      style={{ height: TIMELINE_RULER_HEIGHT_PX }}
      onMouseDown={onMouseDown}
      onWheel={onWheel}
    >
      <div className="absolute inset-y-0" style={stretchStyle(zoomLevel)}>
        {ticks.map((tick) => {
          // Multiplied from the tick's number, not summed up, so rounding errors do not grow along
          // the ruler, and the same tick keeps the same key while scrolling.
          const seconds = tick * tickIntervalSeconds;
          const hasLabel = shouldShowLabel({ time: seconds, labelIntervalSeconds });
          return <TimelineTick key={seconds} {...{ seconds, fps, hasLabel }} />;
        })}
      </div>
    </div>
  );
}
