/*
 * Puts the timeline panel together and works out the measures its parts share. The stage's width
 * and the duration give the smallest zoom, which bounds the zoom level, and from these comes the
 * content's width; tracks and expanded clips give the rows and their height. The measures go down
 * as props, the gestures through context.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import { useShiftKey } from '../../lib/use-shift-key.ts';
import type { TimelineTrack } from '../../model/project/types.ts';
import { timelineTimeToPixels } from '../../model/timeline/geometry.ts';
import { computeTrackExpansionHeight } from '../../model/timeline/lanes.ts';
import { TIMELINE_CONTENT_TOP_PADDING_PX } from '../../model/timeline/layout.ts';
import { getTotalTracksHeight, layOutRows } from '../../model/timeline/rows.ts';
import { getTimelinePaddingPx, getTimelineZoomMin } from '../../model/timeline/zoom.ts';
import { TimelineSelectionBox } from './box-selection.tsx';
import { SnapIndicator } from './indicators.tsx';
import { TimelineStage } from './stage.ts';
import { TimelineContext } from './timeline-context.ts';
import { TimelineHeader } from './timeline-header.tsx';
import { TimelinePlayhead } from './timeline-playhead.tsx';
import { useTimelineStore } from './timeline-store.ts';
import { TimelineToolbar } from './toolbar/timeline-toolbar.tsx';
import { TimelineTrackLabels } from './track-labels.tsx';
import { TracksArea } from './tracks-area.tsx';
import { useTimelineGestures } from './use-timeline-gestures.ts';
import { useTimelineZoom } from './zoom-controller.ts';

/** The clips of the open scene along the time, and every gesture on them. */
export function Timeline() {
  const editor = useEditor();
  const tracks = useEditor(({ timeline }) => timeline.getPreviewTracks());
  const duration = useEditor(({ timeline }) => timeline.getTotalDuration());
  const area = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  // Made in the initializer, so one stage lasts as long as the panel; its refs and subscribers
  // depend on that.
  const [stage] = useState(() => new TimelineStage());
  // Draws the panel anew for a new size only. A scroll notifies too, but leaves the size object in
  // place, and React sees the same snapshot.
  const size = useSyncExternalStore(stage.changes.subscribe, () => stage.size);
  // observe returns its own stop function, which React runs as the cleanup.
  useEffect(() => stage.observe(), [stage]);

  const containerWidth = stage.width;
  const minZoom = getTimelineZoomMin({ duration, containerWidth });
  const { zoom, zoomLevel } = useTimelineZoom({ editor, stage, minZoom, area, isMeasured: size !== null });
  const padding = getTimelinePaddingPx({ containerWidth, zoomLevel, minZoom });
  // Never narrower than the view: 600 pixels of film and 200 of padding in a view of 1000 give
  // 1000, not 800, so ruler and rows fill the panel.
  const width = Math.max(timelineTimeToPixels({ time: duration, zoomLevel }) + padding, containerWidth);

  const expandedElementIds = useTimelineStore((state) => state.expandedElementIds);
  const { scene, rows, height } = useMemo(() => {
    const getExtraHeight = (track: TimelineTrack) =>
      computeTrackExpansionHeight({ track, expandedElementIds });
    // Without tracks `scene` is falsy: there are no rows, the height is the top padding alone, and
    // TracksArea is left out.
    const scene = tracks && { tracks, getExtraHeight: expandedElementIds.size ? getExtraHeight : undefined };
    return {
      scene,
      rows: scene ? layOutRows(scene) : [],
      height: TIMELINE_CONTENT_TOP_PADDING_PX + (scene ? getTotalTracksHeight(scene) : 0),
    };
  }, [tracks, expandedElementIds]);
  // Waits for the measured size, since the scroll happens once and must not be spent on a guessed
  // height.
  useInitialScrollBottom(stage, size !== null && height > size.height);

  // Content exactly as wide as the view has nothing to scroll, hence the strict comparison.
  const hasScrollbar = width > containerWidth;
  const inputs = {
    editor,
    stage,
    zoomLevel,
    isShiftDown: useShiftKey(),
    getExtraHeight: scene?.getExtraHeight,
  };
  const gestures = useTimelineGestures(inputs, zoom, content);
  const { move, trim, mark, drop, box } = gestures;
  return (
    <TimelineContext value={gestures}>
      {/* biome-ignore lint/a11y/noNoninteractiveElementInteractions: things are dropped anywhere on the panel */}
      <section
        aria-label="Timeline"
        className="flex size-full flex-col overflow-hidden rounded-lg border bg-panel"
        onDragEnter={drop.onDragOver}
        onDragOver={drop.onDragOver}
        onDragLeave={drop.onDragLeave}
        onDrop={drop.onDrop}
      >
        <TimelineToolbar {...{ zoomLevel, minZoom }} setZoomLevel={zoom.setZoomLevel} />
        <div ref={area} className="flex min-h-0 grow">
          <TimelineTrackLabels rows={rows} hasScrollbar={hasScrollbar} />
          <div
            ref={content}
            className="relative isolate flex min-w-0 grow flex-col overflow-clip [overflow-clip-margin:6px]"
          >
            <TimelineHeader zoomLevel={zoomLevel} width={width} />
            {scene && <TracksArea {...scene} {...{ rows, width, height, zoomLevel }} />}
            <TimelineSelectionBox box={box} />
            <TimelinePlayhead zoomLevel={zoomLevel} hasScrollbar={hasScrollbar} />
            <SnapIndicator gesture={move} zoomLevel={zoomLevel} />
            <SnapIndicator gesture={trim} zoomLevel={zoomLevel} />
            <SnapIndicator gesture={mark} zoomLevel={zoomLevel} />
          </div>
        </div>
      </section>
    </TimelineContext>
  );
}

/** The main track and the sounds lie at the bottom: a panel with more rows than fit opens there. */
function useInitialScrollBottom(stage: TimelineStage, isOverflowing: boolean): void {
  // A ref, as setting it needs no new drawing.
  const isDone = useRef(false);
  // A layout effect runs before the browser paints, so the rows are not seen jumping.
  useLayoutEffect(() => {
    // The first overflow counts, even if it comes late because rows were added. After that the
    // user's own scroll position is left alone.
    if (isDone.current || !isOverflowing) return;
    isDone.current = true;
    // The browser cuts this down to the furthest position it allows: 700 pixels of content in a
    // view of 400 end at 300.
    stage.scrollTo({ top: stage.tracks.current?.scrollHeight });
  }, [stage, isOverflowing]);
}
