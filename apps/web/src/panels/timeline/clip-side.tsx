import { cn } from '../../lib/cn.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import { findElementAtTime } from '../../model/project/tracks.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { TIMELINE_CONTENT_TOP_PADDING_PX } from '../../model/timeline/layout.ts';
import { getTrackHeight, type LaidOutRow } from '../../model/timeline/rows.ts';
import { sideFromClickRatio, type TransitionSide } from '../../model/transitions/targets.ts';
import { spanStyle } from './css.ts';

/** The half of a clip that the pointer is on. */
export interface ClipSide {
  readonly row: LaidOutRow;
  readonly element: TrackElement;
  readonly side: TransitionSide;
}

export const findRowAt = (rows: readonly LaidOutRow[], y: number): LaidOutRow | undefined =>
  rows.find(({ top, height }) => top <= y && y < top + height);

export function findClipSide(row: LaidOutRow | undefined, time: MediaTime): ClipSide | null {
  const element = row && findElementAtTime(row.track, time);
  if (!element) return null;
  return { row, element, side: sideFromClickRatio({ ratio: (time - element.startTime) / element.duration }) };
}

const BARS = { drop: 'w-1 bg-primary', menu: 'w-1.5 bg-red-500' };

/** Shows which end of a clip a dragged transition, or the open menu, is about. */
export const ClipSideBar = ({ row, element, side, look }: ClipSide & { look: keyof typeof BARS }) => (
  <div
    data-clip-side={side}
    className={cn('pointer-events-none absolute z-30 flex', side === 'after' && 'justify-end')}
    style={{
      ...spanStyle(element.startTime, element.duration),
      top: row.top + TIMELINE_CONTENT_TOP_PADDING_PX,
      height: getTrackHeight(row.track),
    }}
  >
    <div className={cn('rounded-xs', BARS[look])} />
  </div>
);
