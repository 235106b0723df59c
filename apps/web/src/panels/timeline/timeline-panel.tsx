import {
  type MouseEvent,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import { useGestureController, useGestureView } from '../../lib/gesture-controller.ts';
import { useShiftKey } from '../../lib/use-shift-key.ts';
import type { ElementRef } from '../../model/elements/types.ts';
import { findElementAtTime } from '../../model/project/tracks.ts';
import type { TimelineTrack } from '../../model/project/types.ts';
import { timelineTimeToPixels } from '../../model/timeline/geometry.ts';
import { computeTrackExpansionHeight } from '../../model/timeline/lanes.ts';
import { TIMELINE_CONTENT_TOP_PADDING_PX } from '../../model/timeline/layout.ts';
import { getTotalTracksHeight, layOutRows } from '../../model/timeline/rows.ts';
import { getTimelinePaddingPx, getTimelineZoomMin } from '../../model/timeline/zoom.ts';
import { ScrollArea } from '../../ui/scroll-area.tsx';
import { BookmarkDragController } from './bookmarks/bookmark-drag-controller.ts';
import { TimelineBookmarksRow } from './bookmarks/bookmarks-row.tsx';
import { TimelineSelectionBox, useBoxSelection } from './box-selection.tsx';
import { stretchStyle } from './css.ts';
import { DragDropController } from './drops/drag-drop-controller.ts';
import { ElementInteractionController } from './element-interaction-controller.ts';
import { DragLine, SnapIndicator } from './indicators.tsx';
import type { TimelineInputs } from './inputs.ts';
import { PlayheadController } from './playhead-controller.ts';
import { ResizeController } from './resize-controller.ts';
import { SeekController } from './seek-controller.ts';
import { TimelineStage } from './stage.ts';
import { TimelineContext } from './timeline-context.ts';
import { TimelinePlayhead } from './timeline-playhead.tsx';
import { TimelineRuler } from './timeline-ruler.tsx';
import { useTimelineStore } from './timeline-store.ts';
import { TimelineToolbar } from './toolbar/timeline-toolbar.tsx';
import { TimelineTrackLabels } from './track-labels.tsx';
import { TimelineTrackRow } from './track-row.tsx';
import { useEdgeAutoScroll } from './use-edge-auto-scroll.ts';
import { useShownSpan } from './use-shown-span.ts';
import { useTimelineZoom } from './zoom-controller.ts';

/** The clips of the open scene along the time, and every gesture on them. */
export function TimelinePanel() {
  const editor = useEditor();
  const tracks = useEditor(({ timeline }) => timeline.getPreviewTracks());
  const duration = useEditor(({ timeline }) => timeline.getTotalDuration());
  const selected = useEditor(({ selection }) => selection.getSelectedElements());
  const expandedElementIds = useTimelineStore((state) => state.expandedElementIds);
  const [stage] = useState(() => new TimelineStage());
  const area = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const size = useSyncExternalStore(stage.changes.subscribe, () => stage.size);
  useEffect(() => stage.observe(), [stage]);

  const containerWidth = stage.width;
  const minZoom = getTimelineZoomMin({ duration, containerWidth });
  const { zoom, zoomLevel } = useTimelineZoom({ editor, stage, minZoom, area, isMeasured: size !== null });
  const width = Math.max(
    timelineTimeToPixels({ time: duration, zoomLevel }) +
      getTimelinePaddingPx({ containerWidth, zoomLevel, minZoom }),
    containerWidth,
  );

  const getExtraHeight = useCallback(
    (track: TimelineTrack) => computeTrackExpansionHeight({ track, expandedElementIds }),
    [expandedElementIds],
  );
  const rows = useMemo(
    () => (tracks ? layOutRows({ tracks, getExtraHeight }) : []),
    [tracks, getExtraHeight],
  );
  const rowsHeight = tracks
    ? getTotalTracksHeight({ tracks, getExtraHeight }) + TIMELINE_CONTENT_TOP_PADDING_PX
    : 0;
  const selectedElementIds = useMemo(() => new Set(selected.map(({ elementId }) => elementId)), [selected]);
  const selectedTrackIds = useMemo(() => new Set(selected.map(({ trackId }) => trackId)), [selected]);

  const inputs: TimelineInputs = { editor, stage, zoomLevel, isShiftDown: useShiftKey(), getExtraHeight };
  const box = useBoxSelection(inputs, content);
  const seek = useGestureController(SeekController, { ...inputs, shouldIgnoreClick: box.shouldIgnoreClick });
  const scrub = useGestureController(PlayheadController, inputs);
  const move = useGestureController(ElementInteractionController, inputs);
  const trim = useGestureController(ResizeController, inputs);
  const mark = useGestureController(BookmarkDragController, inputs);
  const drop = useGestureController(DragDropController, inputs);
  const gestures = useMemo(() => ({ stage, zoom, move, trim }), [stage, zoom, move, trim]);

  const isMoving = useGestureView(move, () => move.isDragging);
  useEdgeAutoScroll({ isActive: isMoving, getPointerX: () => move.pointerX, stage });
  const isMarking = useGestureView(mark, () => mark.isDragging);
  useEdgeAutoScroll({ isActive: isMarking, getPointerX: () => mark.pointerX, stage });
  const dropTargetId = useGestureView(drop, () => drop.dropTarget?.targetElement?.elementId ?? null);
  useInitialScrollBottom(stage, size !== null && rowsHeight > size.height);
  const span = useShownSpan(stage, zoomLevel);

  const isRowShown = ({ track, top, height }: (typeof rows)[number]) =>
    (top <= span.bottom && top + height + TIMELINE_CONTENT_TOP_PADDING_PX >= span.top) ||
    move.holdsFrom(track.id);

  /** One listener for all clips: they are told apart by the row and the time under the pointer. */
  const findClip = (event: MouseEvent): ElementRef | null => {
    const { y } = stage.contentPoint(event);
    const time = stage.timeAt(event, zoomLevel);
    const track = rows.find(({ top, height }) => top <= y && y < top + height)?.track;
    const element = track && findElementAtTime(track, time);
    return element ? { trackId: track.id, elementId: element.id } : null;
  };
  const onMouseDown = (event: MouseEvent) => {
    const clip = findClip(event);
    if (clip) {
      move.onElementMouseDown(event, clip);
      return;
    }
    box.handleMouseDown(event);
    seek.onMouseDown(event);
  };
  const onClick = (event: MouseEvent) => {
    const clip = findClip(event);
    if (clip) move.onElementClick(event, clip);
    else seek.onClick(event);
  };

  return (
    <TimelineContext value={gestures}>
      <section
        aria-label="Timeline"
        className="flex size-full flex-col overflow-hidden rounded-lg border bg-panel"
        onDragEnter={drop.onDragEnter}
        onDragOver={drop.onDragOver}
        onDragLeave={drop.onDragLeave}
        onDrop={drop.onDrop}
      >
        <TimelineToolbar {...{ zoomLevel, minZoom }} setZoomLevel={zoom.setZoomLevel} />
        <div ref={area} className="flex min-h-0 grow">
          <TimelineTrackLabels
            stage={stage}
            rows={rows}
            selectedTrackIds={selectedTrackIds}
            hasScrollbar={width > containerWidth}
          />
          <div ref={content} className="relative isolate flex min-w-0 grow flex-col overflow-hidden">
            <div ref={stage.header} className="shrink-0 overflow-hidden">
              {/* The tracks' own scroll bar lets them scroll a little further. */}
              <div style={{ width: width + 20 }}>
                <TimelineRuler
                  {...{ stage, zoomLevel, width }}
                  onMouseDown={scrub.onRulerMouseDown}
                  onWheel={zoom.handleWheel}
                />
                <TimelineBookmarksRow
                  zoomLevel={zoomLevel}
                  drag={mark}
                  onMouseDown={(event) => {
                    seek.onMouseDown(event);
                    scrub.onRulerMouseDown(event);
                  }}
                  onClick={seek.onClick}
                  onWheel={zoom.handleWheel}
                />
              </div>
            </div>
            <ScrollArea ref={stage.tracks} className="relative min-h-0 grow" onScroll={stage.follow}>
              {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the playhead has its own keys */}
              <div
                className="relative min-h-full overflow-x-clip"
                style={{ width, height: rowsHeight }}
                onMouseDown={onMouseDown}
                onClick={onClick}
              >
                <div className="absolute inset-y-0" style={stretchStyle(zoomLevel)}>
                  {rows.filter(isRowShown).map(({ track, top, height }) => (
                    <TimelineTrackRow
                      key={track.id}
                      {...{ track, top, height, span, selectedElementIds, dropTargetId }}
                    />
                  ))}
                </div>
                {tracks && (
                  <>
                    <DragLine gesture={move} {...{ tracks, getExtraHeight }} />
                    <DragLine gesture={drop} {...{ tracks, getExtraHeight }} />
                  </>
                )}
              </div>
            </ScrollArea>
            <TimelineSelectionBox box={box} />
            <TimelinePlayhead
              {...{ scrub, stage, zoomLevel }}
              isSnappedTo={false}
              className="bottom-0 z-30"
            />
            <SnapIndicator gesture={move} {...{ stage, zoomLevel }} />
            <SnapIndicator gesture={mark} {...{ stage, zoomLevel }} />
            <SnapIndicator gesture={trim} {...{ stage, zoomLevel }} />
          </div>
        </div>
      </section>
    </TimelineContext>
  );
}

/** The main track and the sounds lie at the bottom: a panel with more rows than fit opens there. */
function useInitialScrollBottom(stage: TimelineStage, isOverflowing: boolean): void {
  const isDone = useRef(false);
  useLayoutEffect(() => {
    if (isDone.current || !isOverflowing) return;
    isDone.current = true;
    stage.scrollTo({ top: stage.tracks.current?.scrollHeight });
  }, [stage, isOverflowing]);
}
