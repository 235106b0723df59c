import { Diamond } from 'lucide-react';
import type { CSSProperties, MouseEvent } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { cn } from '../../../lib/cn.ts';
import { groupBy } from '../../../lib/group-by.ts';
import { getElementKeyframes } from '../../../model/animation/queries.ts';
import type { ElementRef, TrackElement } from '../../../model/elements/types.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import { getExpandedRows } from '../../../model/timeline/lanes.ts';
import { KEYFRAME_DIAMOND_SIZE_PX, KEYFRAME_LANE_HEIGHT_PX } from '../../../model/timeline/layout.ts';
import type { KeyframeRef } from '../../../model/timeline/types.ts';

interface KeyframesProps {
  element: TrackElement;
  clip: ElementRef;
}

const listKeyframes = ({ element, clip }: KeyframesProps) =>
  getElementKeyframes(element).map(({ id, propertyPath, time }) => ({
    time,
    ref: { ...clip, propertyPath, keyframeId: id },
  }));

interface KeyframeDiamondProps {
  /** All that are keyed at this time. */
  keyframes: readonly KeyframeRef[];
  time: MediaTime;
  duration: MediaTime;
}

function KeyframeDiamond({ keyframes, time, duration }: KeyframeDiamondProps) {
  const { selection } = useEditor();
  const isSelected = useEditor((editor) =>
    editor.selection
      .getSelectedKeyframes()
      .some((one) =>
        keyframes.some((own) => own.keyframeId === one.keyframeId && own.propertyPath === one.propertyPath),
      ),
  );
  const select = (event: MouseEvent) => {
    event.stopPropagation();
    selection.setSelectedKeyframes({ keyframes, anchorKeyframe: keyframes[0] });
  };
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label="Select keyframe"
      className="-translate-1/2 pointer-events-auto absolute top-1/2 cursor-pointer"
      style={{ left: `${(100 * time) / duration}%` }}
      onMouseDown={(event) => event.stopPropagation()}
      onClick={select}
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
export function KeyframeIndicators({ style, ...props }: KeyframesProps & { style: CSSProperties }) {
  const { duration } = props.element;
  const byTime = [...groupBy(listKeyframes(props), ({ time }) => time)];
  return (
    <div className="@min-[40px]:block absolute inset-x-0 top-0 hidden overflow-hidden" style={style}>
      {byTime.map(([time, keyframes]) => (
        <KeyframeDiamond key={time} keyframes={keyframes.map(({ ref }) => ref)} {...{ time, duration }} />
      ))}
    </div>
  );
}

/** Below an opened clip: a lane for each animated value. */
export function KeyframeLanes({ style, ...props }: KeyframesProps & { style: CSSProperties }) {
  const { duration } = props.element;
  const byPath = groupBy(listKeyframes(props), ({ ref }) => ref.propertyPath);
  return (
    <div className="absolute inset-x-0" style={style}>
      {getExpandedRows(props.element).map(({ propertyPath }) => (
        <div key={propertyPath} className="relative bg-muted" style={{ height: KEYFRAME_LANE_HEIGHT_PX }}>
          {byPath.get(propertyPath)?.map(({ time, ref }) => (
            <KeyframeDiamond key={ref.keyframeId} keyframes={[ref]} {...{ time, duration }} />
          ))}
        </div>
      ))}
    </div>
  );
}
