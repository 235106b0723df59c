import { memo } from 'react';
import { cn } from '../../../lib/cn.ts';
import { useGestureView } from '../../../lib/gesture-controller.ts';
import { canElementBeHidden } from '../../../model/elements/kinds.ts';
import type { TrackElement } from '../../../model/elements/types.ts';
import { getTrackTypeForElementType } from '../../../model/project/tracks.ts';
import { getTimelineElementClassName } from '../../../model/timeline/layout.ts';
import { getTrackHeight } from '../../../model/timeline/rows.ts';
import type { TrimSide } from '../../../model/timeline/trim.ts';
import { toLength } from '../css.ts';
import { useTimeline } from '../timeline-context.ts';
import { TimelineElementContent } from './element-content.tsx';

const SELECTED =
  'shadow-[inset_0_0_0_1.5px_rgb(255_255_255/0.9),0_0_0_2.5px_var(--primary)] after:pointer-events-none after:absolute after:inset-0 after:rounded-[inherit] after:shadow-[inset_0_0_0_1.5px_rgb(255_255_255/0.9)]';

interface HandleProps {
  side: TrimSide;
  elementId: string;
  trackId: string;
}

function ElementResizeHandle({ side, ...ref }: HandleProps) {
  const { trim } = useTimeline();
  const isLeft = side === 'left';
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={`${isLeft ? 'Left' : 'Right'} resize handle`}
      className={cn(
        'absolute inset-y-0 flex w-3',
        isLeft ? '-left-1.5 cursor-w-resize justify-end' : '-right-1.5 cursor-e-resize',
      )}
      onMouseDown={(event) => {
        if (event.button === 0) trim.onResizeStart(event, ref, side);
      }}
      onClick={(event) => event.stopPropagation()}
    >
      {/* Where two selected clips touch, each keeps the half of the handle that lies on itself. */}
      <span className="relative z-1 h-full w-1.5" />
    </button>
  );
}

interface TimelineElementProps {
  /** As the live preview shows it. */
  element: TrackElement;
  trackId: string;
  isSelected: boolean;
  /** An asset that is being dragged would change this clip. */
  isDropTarget: boolean;
  /** False for a clip too narrow to show anything. */
  hasContent: boolean;
}

export const TimelineElement = memo((props: TimelineElementProps) => {
  const { element, trackId, isSelected, isDropTarget, hasContent } = props;
  const { move } = useTimeline();
  const startTime = useGestureView(move, () => move.startOf(element.id)) ?? element.startTime;
  const rowOffset = useGestureView(move, () => move.rowOffsetOf(element.id));
  const ref = { trackId, elementId: element.id };
  const type = getTrackTypeForElementType({ elementType: element.type });
  const isFaint = isDropTarget || (canElementBeHidden(element) && element.hidden);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the button inside stands for the clip
    <div
      data-element-id={element.id}
      className="group/clip absolute top-0 h-full select-none"
      style={{
        left: toLength(startTime),
        width: toLength(element.duration),
        translate: rowOffset ? `0 ${rowOffset}px` : undefined,
      }}
      onMouseDown={(event) => move.onElementMouseDown(event, ref)}
      onClick={(event) => move.onElementClick(event, ref)}
    >
      <div
        className={cn(
          'absolute inset-x-[min(1.5px,15%)] inset-y-0 overflow-hidden rounded-sm bg-muted',
          isSelected && SELECTED,
        )}
      >
        <button type="button" tabIndex={-1} aria-label={element.name} className="absolute inset-0" />
        <div
          className={cn(
            'pointer-events-none relative',
            getTimelineElementClassName({ type }),
            isFaint && 'opacity-50',
          )}
          style={{ height: getTrackHeight({ type }) }}
        >
          {hasContent && <TimelineElementContent element={element} trackId={trackId} />}
        </div>
      </div>
      {isSelected && hasContent && (
        <>
          <ElementResizeHandle side="left" {...ref} />
          <ElementResizeHandle side="right" {...ref} />
        </>
      )}
    </div>
  );
});
