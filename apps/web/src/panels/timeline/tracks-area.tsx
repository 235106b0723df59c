import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { useGestureView } from '../../lib/gesture-controller.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import type { TimelineTrack } from '../../model/project/types.ts';
import { TIMELINE_CONTENT_TOP_PADDING_PX } from '../../model/timeline/layout.ts';
import type { LaidOutRow, Rows } from '../../model/timeline/rows.ts';
import { ScrollArea } from '../../ui/scroll-area.tsx';
import { ClipSideBar, findClipSide, findRowAt } from './clip-side.tsx';
import { stretchStyle } from './css.ts';
import { findMark } from './edit-points/marks.ts';
import { useEditPointRelease } from './edit-points/use-selected-point.ts';
import { DragLine } from './indicators.tsx';
import { type MenuTarget, TimelineMenu } from './menu/timeline-menu.tsx';
import { useTimeline } from './timeline-context.ts';
import { TimelineTrackContent } from './track-row.tsx';
import { useSelectedClips } from './use-selected-clips.ts';
import { isInSpan, type ShownSpan, useShownSpan } from './use-shown-span.ts';

/** More clips than this can't all be drawn in full at every step of a zoom. */
const CROWD = 80;
const ZOOM_REST_MS = 200;

/** True while the zoom changes, and a moment longer. */
function useIsZooming(zoomLevel: number): boolean {
  const [restingAt, setRestingAt] = useState(zoomLevel);
  useEffect(() => {
    const timer = setTimeout(() => setRestingAt(zoomLevel), ZOOM_REST_MS);
    return () => clearTimeout(timer);
  }, [zoomLevel]);
  return restingAt !== zoomLevel;
}

const countInSpan = ({ elements }: TimelineTrack, span: ShownSpan) =>
  (elements as readonly TrackElement[]).filter((element) => isInSpan(element, span)).length;

interface TracksAreaProps extends Rows {
  rows: readonly LaidOutRow[];
  width: number;
  height: number;
  zoomLevel: number;
}

/** The rows with their clips. It hears the pointer for all of them, and has one menu for all. */
export function TracksArea({ rows, width, height, zoomLevel, ...scene }: TracksAreaProps) {
  const { stage, move, drop, box, seek } = useTimeline();
  const [menuTarget, setMenuTarget] = useState<MenuTarget | null>(null);
  const [isMenuOpen, setIsMenuOpen] = useState(false);
  /** What a click belongs to: the release can be over something else. */
  const pressed = useRef<MenuTarget | null>(null);
  const selected = useSelectedClips();
  const span = useShownSpan(stage, zoomLevel);
  const dropTargetId = useGestureView(drop, () => drop.dropTarget?.targetElement?.elementId ?? null);
  const dropSide = useGestureView(drop, () => drop.transitionSide);
  useEditPointRelease();

  const findTarget = (event: MouseEvent): MenuTarget | null => {
    const row = findRowAt(rows, stage.contentPoint(event).y);
    if (!row) return null;
    const trackId = row.track.id;
    const found = findClipSide(row, stage.timeAt(event, zoomLevel));
    return found
      ? { kind: 'clip', clip: { trackId, elementId: found.element.id }, ...found }
      : { kind: 'track', trackId };
  };
  const onMouseDown = (event: MouseEvent) => {
    const target = findTarget(event);
    pressed.current = event.button === 0 ? target : null;
    if (target?.kind === 'clip') {
      move.onElementMouseDown(event, target.clip);
      return;
    }
    box.handleMouseDown(event);
    seek.onMouseDown(event);
  };
  const onClick = (event: MouseEvent) => {
    const target = pressed.current;
    pressed.current = null;
    if (target?.kind === 'clip') move.onElementClick(event, target.clip);
    else seek.onClick(event);
  };

  const shownRows = rows.filter((row) => {
    const top = row.top + TIMELINE_CONTENT_TOP_PADDING_PX;
    return (top <= span.bottom && top + row.height >= span.top) || move.holdsFrom(row.track.id);
  });
  const isCrowded = shownRows.reduce((sum, { track }) => sum + countInSpan(track, span), 0) > CROWD;
  const isPlain = useIsZooming(zoomLevel) && isCrowded;
  return (
    <ScrollArea ref={stage.tracks} className="min-h-0 grow" onScroll={stage.follow}>
      <TimelineMenu
        target={menuTarget}
        findTarget={(event) => findMark(event.target) ?? findTarget(event)}
        onTargetChange={setMenuTarget}
        onOpenChange={setIsMenuOpen}
      >
        {/* biome-ignore lint/a11y: the playhead has its own keys */}
        <div
          className="relative min-h-full overflow-x-clip"
          style={{ width, height }}
          // What lies over a clip may keep a press to itself.
          onPointerDownCapture={() => (pressed.current = null)}
          onMouseDown={onMouseDown}
          onClick={onClick}
        >
          <div className="absolute inset-y-0" style={stretchStyle(zoomLevel)}>
            {shownRows.map((row) => (
              <TimelineTrackContent
                key={row.track.id}
                {...row}
                span={span}
                selectedElementIds={selected.elementIds}
                dropTargetId={dropTargetId}
                isCrowded={isCrowded}
                isPlain={isPlain}
              />
            ))}
            {dropSide && <ClipSideBar {...dropSide} look="drop" />}
            {isMenuOpen && menuTarget?.kind === 'clip' && <ClipSideBar {...menuTarget} look="menu" />}
          </div>
          <DragLine gesture={move} {...scene} />
          <DragLine gesture={drop} {...scene} />
        </div>
      </TimelineMenu>
    </ScrollArea>
  );
}
