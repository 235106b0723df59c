import { Eye, EyeOff, type LucideIcon, Music, Type, Volume2, VolumeX, WandSparkles } from 'lucide-react';
import { memo, type ReactNode } from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import { cn } from '../../lib/cn.ts';
import { canTrackBeHidden, canTrackHaveAudio } from '../../model/project/tracks.ts';
import type { TimelineTrack, TrackType } from '../../model/project/types.ts';
import { getTrackExpandedRows } from '../../model/timeline/lanes.ts';
import {
  KEYFRAME_LANE_HEIGHT_PX,
  SELECTED_TRACK_ROW_CLASS,
  TIMELINE_BOOKMARK_ROW_HEIGHT_PX,
  TIMELINE_CONTENT_TOP_PADDING_PX,
  TIMELINE_RULER_HEIGHT_PX,
  TIMELINE_SCROLLBAR_SIZE_PX,
  TIMELINE_TRACK_LABELS_COLUMN_WIDTH_PX,
} from '../../model/timeline/layout.ts';
import { getTrackHeight, type LaidOutRow } from '../../model/timeline/rows.ts';
import { FmShapesIcon, FmVideoIcon } from '../../ui/icons.tsx';
import { useTimeline } from './timeline-context.ts';
import { useTimelineStore } from './timeline-store.ts';
import { useSelectedClips } from './use-selected-clips.ts';

const TRACK_ICONS: Readonly<Record<TrackType, ReactNode>> = {
  video: <FmVideoIcon size={16} />,
  text: <Type className="size-4" />,
  audio: <Music className="size-4" />,
  graphic: <FmShapesIcon size={16} />,
  effect: <WandSparkles className="size-4" />,
};

interface TrackToggleProps {
  isOff: boolean;
  On: LucideIcon;
  Off: LucideIcon;
  label: string;
  onClick: () => void;
}

const TrackToggle = ({ isOff, On, Off, label, onClick }: TrackToggleProps) => (
  <button
    type="button"
    aria-label={label}
    title={label}
    className={cn('cursor-pointer hover:text-foreground', isOff && 'text-destructive hover:text-destructive')}
    onClick={onClick}
  >
    {isOff ? <Off className="size-4" /> : <On className="size-4" />}
  </button>
);

function TrackLabel({ track }: { track: TimelineTrack }) {
  const { timeline } = useEditor();
  const expandedElementIds = useTimelineStore((state) => state.expandedElementIds);
  const trackId = track.id;
  return (
    <>
      <div
        className="flex items-center justify-end gap-2 px-3 text-muted-foreground"
        style={{ height: getTrackHeight(track) }}
      >
        {canTrackHaveAudio(track) && (
          <TrackToggle
            isOff={track.muted}
            On={Volume2}
            Off={VolumeX}
            label={track.muted ? '트랙 음소거 해제' : '트랙 음소거'}
            onClick={() => timeline.toggleTrackMute({ trackId })}
          />
        )}
        {canTrackBeHidden(track) && (
          <TrackToggle
            isOff={track.hidden}
            On={Eye}
            Off={EyeOff}
            label={track.hidden ? '트랙 보이기' : '트랙 숨기기'}
            onClick={() => timeline.toggleTrackVisibility({ trackId })}
          />
        )}
        {TRACK_ICONS[track.type]}
      </div>
      {getTrackExpandedRows({ track, expandedElementIds }).map(({ propertyPath, label }) => (
        <div
          key={propertyPath}
          className="truncate bg-muted px-3 text-[11px] text-muted-foreground"
          style={{ height: KEYFRAME_LANE_HEIGHT_PX, lineHeight: `${KEYFRAME_LANE_HEIGHT_PX}px` }}
        >
          {label}
        </div>
      ))}
    </>
  );
}

interface TrackLabelsProps {
  rows: readonly LaidOutRow[];
  hasScrollbar: boolean;
}

/** What each row is, level with it at any scroll offset. */
export const TimelineTrackLabels = memo(({ rows, hasScrollbar }: TrackLabelsProps) => {
  const { stage } = useTimeline();
  const { trackIds } = useSelectedClips();
  return (
    <div
      className="flex shrink-0 flex-col border-r"
      style={{
        width: TIMELINE_TRACK_LABELS_COLUMN_WIDTH_PX,
        paddingTop: TIMELINE_RULER_HEIGHT_PX + TIMELINE_BOOKMARK_ROW_HEIGHT_PX,
        paddingBottom: hasScrollbar ? TIMELINE_SCROLLBAR_SIZE_PX : 0,
      }}
    >
      <div ref={stage.labels} className="relative min-h-0 grow overflow-hidden">
        {rows.map(({ track, top, height }) => (
          <div
            key={track.id}
            className={cn('absolute inset-x-0', trackIds.has(track.id) && SELECTED_TRACK_ROW_CLASS)}
            style={{ top: top + TIMELINE_CONTENT_TOP_PADDING_PX, height }}
          >
            <TrackLabel track={track} />
          </div>
        ))}
      </div>
    </div>
  );
});
