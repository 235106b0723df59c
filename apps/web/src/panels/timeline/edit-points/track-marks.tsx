import { Fragment } from 'react';
import type { TrackElement } from '../../../model/elements/types.ts';
import type { TimelineTrack } from '../../../model/project/types.ts';
import { isSameEditPoint, listEditPoints } from '../../../model/timeline/edit-points.ts';
import { useTimelineStore } from '../timeline-store.ts';
import { EditMarker } from './edit-marker.tsx';
import { LengthBadge } from './length-badge.tsx';

interface TransitionTrackBadgesProps {
  track: TimelineTrack;
  /** Those that are drawn in full, and in their own place: only they get marks. */
  clips: readonly TrackElement[];
}

/** The markers of a row's cuts and edges, and the badges of its transitions and fades. */
export function TransitionTrackBadges({ track, clips }: TransitionTrackBadgesProps) {
  const selected = useTimelineStore((state) => state.selectedEditPoint);
  const shown = new Set(clips.map(({ id }) => id));
  return listEditPoints(track).map((point) => {
    const isSelected = isSameEditPoint(selected, point);
    const isShown =
      shown.has(point.elementId) || (point.kind === 'cut' && shown.has(point.boundary.incoming.id));
    if (!isShown && !isSelected) return null;
    return (
      <Fragment key={`${point.kind} ${point.elementId}`}>
        <EditMarker point={point} isSelected={isSelected} />
        {point.length !== null && <LengthBadge point={point} />}
      </Fragment>
    );
  });
}
