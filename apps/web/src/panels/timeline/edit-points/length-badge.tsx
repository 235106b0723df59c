import { memo, type PointerEvent } from 'react';
import { cn } from '../../../lib/cn.ts';
import { useGestureView } from '../../../lib/gesture-controller.ts';
import { type EditPoint, SHARE_BEFORE } from '../../../model/timeline/edit-points.ts';
import { TIMELINE_TRACK_HEIGHTS_PX } from '../../../model/timeline/layout.ts';
import { toShare } from '../css.ts';
import { useTimeline } from '../timeline-context.ts';
import { EDGE_FADE_LABEL, formatSeconds } from './labels.ts';
import { forwardMouseDownBeneath, markAttributes } from './marks.ts';

const SIZE_PX = 22;
/** This near to a cut, a press is meant for the clips' edges. */
const CENTRE_PX = 6;

/** The signs: a bow tie, a rising and a falling ramp. */
const KINDS = {
  cut: {
    name: '전환',
    sign: 'justify-center after:[clip-path:polygon(0_0,100%_100%,100%_0,0_100%)]',
  },
  head: {
    name: EDGE_FADE_LABEL.head,
    sign: 'justify-start after:[clip-path:polygon(0_100%,100%_0,100%_100%)]',
  },
  tail: {
    name: EDGE_FADE_LABEL.tail,
    sign: 'justify-end after:[clip-path:polygon(0_0,100%_100%,0_100%)]',
  },
} as const;

function isAtCentre({ clientX, currentTarget }: PointerEvent): boolean {
  const { left, width } = currentTarget.getBoundingClientRect();
  return Math.abs(clientX - left - width / 2) <= CENTRE_PX;
}

/** Shows how long a transition or a fade lasts, and is dragged to change it. */
export const LengthBadge = memo(({ point }: { point: EditPoint }) => {
  const { length: drag } = useTimeline();
  const length = useGestureView(drag, () => drag.lengthAt(point)) ?? point.length ?? 0;
  const { name, sign } = KINDS[point.kind];
  const label = `${name} ${formatSeconds(length)} — 끌면 길이 조절, 우클릭하면 메뉴`;
  const width = `max(${SIZE_PX}px, ${toShare(length)})`;
  const hasRoom = point.maxLength > 0;
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={label}
      // Not `disabled`: its menu can still remove it.
      aria-disabled={!hasRoom}
      title={label}
      {...markAttributes('badge', point)}
      className={cn(
        'absolute z-20 flex cursor-ew-resize touch-none items-center rounded-sm border border-white bg-primary/85 px-1 outline-none',
        'after:h-2.5 after:w-3 after:shrink-0 after:bg-white hover:bg-primary',
        sign,
      )}
      style={{
        left: `calc(${toShare(point.time)} - ${SHARE_BEFORE[point.kind]} * ${width})`,
        top: (TIMELINE_TRACK_HEIGHTS_PX.video - SIZE_PX) / 2,
        width,
        height: SIZE_PX,
      }}
      onPointerDown={(event) => {
        const isOwn = event.button === 0 && hasRoom && !(point.kind === 'cut' && isAtCentre(event));
        if (isOwn) drag.press(event, point);
      }}
      onMouseDown={forwardMouseDownBeneath}
      onClick={(event) => event.stopPropagation()}
    />
  );
});
