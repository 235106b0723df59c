/*
 * Stacks the ruler and the bookmarks row in one strip that hides its overflow. The strip's ref
 * belongs to the stage, which sets its scroll position whenever the tracks scroll.
 */
import { TimelineBookmarksRow } from './bookmarks/bookmarks-row.tsx';
import { useTimeline } from './timeline-context.ts';
import { TimelineRuler } from './timeline-ruler.tsx';

/** The tracks' scroll bar lets them scroll this much further. */
const SCROLLBAR_ROOM_PX = 20;

interface TimelineHeaderProps {
  zoomLevel: number;
  width: number;
}

/** Ruler and markers; they scroll sideways with the tracks. */
export function TimelineHeader({ zoomLevel, width }: TimelineHeaderProps) {
  const { stage, zoom, scrub, seek, mark } = useTimeline();
  return (
    <div ref={stage.header} className="shrink-0 overflow-hidden">
      <div style={{ width: width + SCROLLBAR_ROOM_PX }}>
        <TimelineRuler
          {...{ stage, zoomLevel, width }}
          onMouseDown={scrub.onRulerMouseDown}
          onWheel={zoom.handleWheel}
        />
        <TimelineBookmarksRow
          {...{ stage, zoomLevel }}
          drag={mark}
          onMouseDown={(event) => {
            // Both get the press: scrub moves the playhead at once, while seek waits for the click
            // and, if it is short and near, clears the selection too.
            seek.onMouseDown(event);
            scrub.onRulerMouseDown(event);
          }}
          onClick={seek.onClick}
          onWheel={zoom.handleWheel}
        />
      </div>
    </div>
  );
}
