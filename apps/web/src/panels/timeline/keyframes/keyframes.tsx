import { Diamond } from 'lucide-react';
import type { CSSProperties, MouseEvent } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { cn } from '../../../lib/cn.ts';
import { useGestureView } from '../../../lib/gesture-controller.ts';
import { groupBy } from '../../../lib/group-by.ts';
import { clamp } from '../../../lib/numbers.ts';
import { getElementKeyframes } from '../../../model/animation/queries.ts';
import type { ElementRef, TrackElement } from '../../../model/elements/types.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import { isAmong } from '../../../model/timeline/keyframe-selection.ts';
import { getExpandedRows } from '../../../model/timeline/lanes.ts';
import { KEYFRAME_DIAMOND_SIZE_PX, KEYFRAME_LANE_HEIGHT_PX } from '../../../model/timeline/layout.ts';
import type { KeyframeRef } from '../../../model/timeline/types.ts';
import { SelectionBox } from '../../../ui/selectable/selection-box.tsx';
import { HANDLE_REACH_PX } from '../clips/element-resize-handle.tsx';
import { useTimeline } from '../timeline-context.ts';
import { useKeyframeBoxSelect } from './use-keyframe-box-select.ts';

interface KeyframesProps {
  element: TrackElement;
  clip: ElementRef;
  style: CSSProperties;
}

const listKeyframes = (element: TrackElement, clip: ElementRef) =>
  getElementKeyframes(element).map(({ id, propertyPath, time }) => ({
    time,
    ref: { ...clip, propertyPath, keyframeId: id },
  }));

interface KeyframeDiamondProps {
  element: TrackElement;
  /** All that it stands for. */
  keyframes: readonly KeyframeRef[];
  orderedKeyframes: readonly KeyframeRef[];
  time: MediaTime;
}

function KeyframeDiamond({ element, keyframes, orderedKeyframes, time }: KeyframeDiamondProps) {
  const { keyDrag } = useTimeline();
  const isSelected = useEditor(({ selection }) => keyframes.some(isAmong(selection.getSelectedKeyframes())));
  const delta = useGestureView(keyDrag, () => keyDrag.deltaOf(keyframes));
  const share = clamp({ value: (time + delta) / element.duration, min: 0, max: 1 });
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label="Select keyframe"
      aria-pressed={isSelected}
      className="-translate-1/2 pointer-events-auto absolute top-1/2 z-30 cursor-grab in-data-banding:pointer-events-none"
      style={{ left: `${100 * share}%` }}
      onMouseDown={(event) => keyDrag.onKeyframeMouseDown(event, keyframes)}
      onClick={(event) =>
        keyDrag.onKeyframeClick(event, { keyframes, orderedKeyframes, time: element.startTime + time })
      }
    >
      <Diamond
        size={KEYFRAME_DIAMOND_SIZE_PX}
        strokeWidth={1.5}
        className={cn('stroke-black', isSelected ? 'fill-primary' : 'fill-white')}
      />
    </button>
  );
}

/** On a selected clip: one diamond for each time at which anything is keyed. */
export function KeyframeIndicators({ element, clip, style }: KeyframesProps) {
  const all = listKeyframes(element, clip).toSorted((a, b) => a.time - b.time);
  const orderedKeyframes = all.map(({ ref }) => ref);
  const { keyDrag, trim } = useTimeline();
  /** Where a diamond covers the edge, a drag still trims the clip, and a click selects the key. */
  const pressEdge = (event: MouseEvent) => {
    const { left, right } = event.currentTarget.getBoundingClientRect();
    const isLeft = event.clientX < left + HANDLE_REACH_PX;
    if (event.button !== 0 || (!isLeft && event.clientX < right - HANDLE_REACH_PX)) return;
    keyDrag.notePress(event);
    trim.onResizeStart(event, clip, isLeft ? 'left' : 'right');
  };
  return (
    <div
      className="@min-[40px]:block absolute inset-x-0 top-0 hidden overflow-hidden"
      style={style}
      onMouseDownCapture={pressEdge}
    >
      {[...groupBy(all, ({ time }) => time)].map(([time, keyed]) => (
        <KeyframeDiamond
          key={time}
          keyframes={keyed.map(({ ref }) => ref)}
          {...{ element, orderedKeyframes, time }}
        />
      ))}
    </div>
  );
}

/** Below an opened clip: a lane for each animated value. */
export function KeyframeLanes({ element, clip, style }: KeyframesProps) {
  const paths = getExpandedRows(element).map(({ propertyPath }) => propertyPath);
  const all = listKeyframes(element, clip)
    .toSorted((a, b) => a.time - b.time || a.ref.propertyPath.localeCompare(b.ref.propertyPath))
    .map(({ ref, time }) => ({
      ref,
      time,
      lane: paths.indexOf(ref.propertyPath),
      share: time / element.duration,
    }));
  const orderedKeyframes = all.map(({ ref }) => ref);
  const { lanesProps, bounds } = useKeyframeBoxSelect(all);
  return (
    <div
      className="pointer-events-auto absolute inset-x-0"
      data-banding={bounds ? '' : undefined}
      style={style}
      {...lanesProps}
    >
      {paths.map((path, index) => (
        <div key={path} className="relative bg-muted" style={{ height: KEYFRAME_LANE_HEIGHT_PX }}>
          {all
            .filter(({ lane }) => lane === index)
            .map(({ time, ref }) => (
              <KeyframeDiamond
                key={ref.keyframeId}
                keyframes={[ref]}
                {...{ element, orderedKeyframes, time }}
              />
            ))}
        </div>
      ))}
      <SelectionBox bounds={bounds} />
    </div>
  );
}
