import { memo } from 'react';
import { cn } from '../../../lib/cn.ts';
import { useGestureView } from '../../../lib/gesture-controller.ts';
import { canElementBeHidden, hasElementEffects } from '../../../model/elements/kinds.ts';
import type { TrackElement } from '../../../model/elements/types.ts';
import { getTrackTypeForElementType } from '../../../model/project/tracks.ts';
import { getExpandedRows, getExpansionHeight } from '../../../model/timeline/lanes.ts';
import { getTimelineElementClassName } from '../../../model/timeline/layout.ts';
import { getTrackHeight } from '../../../model/timeline/rows.ts';
import { CLIP_INSET_PX, spanStyle } from '../css.ts';
import { KeyframeIndicators, KeyframeLanes } from '../keyframes/keyframes.tsx';
import { useTimeline } from '../timeline-context.ts';
import { AudioVolumeLine } from './audio-volume-line.tsx';
import { ClipEffectsBadge } from './clip-effects-badge.tsx';
import { TimelineElementContent } from './element-content.tsx';
import { ElementResizeHandle } from './element-resize-handle.tsx';

const SELECTED =
  'shadow-[0_0_0_2.5px_var(--primary)] after:absolute after:inset-0 after:rounded-[inherit] after:shadow-[inset_0_0_0_1.5px_rgb(255_255_255/0.9)]';

interface TimelineElementProps {
  /** As the live preview shows it. */
  element: TrackElement;
  trackId: string;
  isSelected: boolean;
  /** An asset that is being dragged would change this clip. */
  isDropTarget: boolean;
  /** Its keyframe lanes are open. */
  isExpanded: boolean;
  /** Without what takes long to draw. */
  isPlain: boolean;
}

/**
 * One clip; the row it lies on hears its pointer. Hundreds of clips can be in view and change size with every step of
 * the zoom, so each consists of as few page elements as possible, and only what it needs lies over it.
 */
export const TimelineElement = memo((props: TimelineElementProps) => {
  const { element, trackId, isSelected, isDropTarget, isExpanded, isPlain } = props;
  const { move } = useTimeline();
  const startTime = useGestureView(move, () => move.startOf(element.id)) ?? element.startTime;
  const rowOffset = useGestureView(move, () => move.rowOffsetOf(element.id));
  const translate = rowOffset ? `0 ${rowOffset}px` : undefined;
  const clip = { trackId, elementId: element.id };
  const type = getTrackTypeForElementType({ elementType: element.type });
  const isFaint = isDropTarget || (canElementBeHidden(element) && element.hidden);
  const height = getTrackHeight({ type });
  const lanesHeight = isExpanded ? getExpansionHeight({ rows: getExpandedRows(element) }) : 0;
  const hasEffects = hasElementEffects({ element }) && !isPlain;
  const hasVolumeLine = element.type === 'audio' && !isPlain;
  const place = { translate, height: lanesHeight ? height + lanesHeight : '100%' };
  return (
    <>
      <button
        type="button"
        tabIndex={-1}
        aria-label={element.name}
        className={cn('absolute top-0 rounded-sm bg-muted text-left outline-none', isSelected && SELECTED)}
        style={{ ...spanStyle(startTime, element.duration, CLIP_INSET_PX), ...place }}
      >
        <TimelineElementContent
          element={element}
          look={{
            className: cn(
              'absolute inset-x-0 top-0 rounded-[inherit]',
              getTimelineElementClassName({ type }),
              isFaint && 'opacity-50',
              hasEffects && 'indent-4.5',
            ),
            style: { height },
            isPlain,
          }}
        />
      </button>
      {(isSelected || lanesHeight > 0 || hasEffects || hasVolumeLine) && (
        <div
          className="group/clip @container pointer-events-none absolute top-0"
          style={{ ...spanStyle(startTime, element.duration), ...place }}
        >
          {hasEffects && <ClipEffectsBadge clip={clip} elementType={element.type} />}
          {hasVolumeLine && <AudioVolumeLine element={element} trackId={trackId} />}
          {isSelected && (
            <>
              <ElementResizeHandle side="left" {...clip} />
              <ElementResizeHandle side="right" {...clip} />
              <KeyframeIndicators element={element} clip={clip} style={{ height }} />
            </>
          )}
          {lanesHeight > 0 && <KeyframeLanes element={element} clip={clip} style={{ top: height }} />}
        </div>
      )}
    </>
  );
});
