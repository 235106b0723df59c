import { cn } from '../../../lib/cn.ts';
import type { ElementRef } from '../../../model/elements/types.ts';
import type { TrimSide } from '../../../model/timeline/trim.ts';
import { useTimeline } from '../timeline-context.ts';

/** Half of its width lies on the clip. */
export const HANDLE_REACH_PX = 6;

export function ElementResizeHandle({ side, ...ref }: ElementRef & { side: TrimSide }) {
  const { trim } = useTimeline();
  const isLeft = side === 'left';
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={`${isLeft ? 'Left' : 'Right'} resize handle`}
      className={cn(
        'pointer-events-auto absolute inset-y-0 flex w-3',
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
