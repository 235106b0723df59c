import { type MouseEvent, useRef } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { getSelectedKeyframeId, selectKeyframes } from '../../../model/timeline/keyframe-selection.ts';
import { KEYFRAME_DIAMOND_SIZE_PX, KEYFRAME_LANE_HEIGHT_PX } from '../../../model/timeline/layout.ts';
import type { KeyframeRef } from '../../../model/timeline/types.ts';
import type { BoxSpan } from '../../../ui/selectable/box-select-controller.ts';
import { isAdditive } from '../../../ui/selectable/selection.ts';
import { useBoxSelect } from '../../../ui/selectable/use-box-select.ts';

interface LaneDiamond {
  readonly ref: KeyframeRef;
  readonly lane: number;
  /** Its time as a share of the clip. */
  readonly share: number;
}

/** Whether a diamond with its middle here reaches between the two places. */
const touches = (middle: number, a: number, b: number) =>
  Math.abs(middle - (a + b) / 2) <= (Math.abs(a - b) + KEYFRAME_DIAMOND_SIZE_PX) / 2;

/** A rubber band over a clip's lanes; `lanesProps` go onto their container. */
export function useKeyframeBoxSelect(diamonds: readonly LaneDiamond[]) {
  const { selection } = useEditor();
  const containerRef = useRef<HTMLDivElement>(null);
  /** The selection at the press; null after a press elsewhere, whose click may still end here. */
  const before = useRef<readonly KeyframeRef[] | null>(null);

  const resolveIntersections = ({ startPos: a, currentPos: b }: BoxSpan) => {
    const { left, top, width } = containerRef.current?.getBoundingClientRect() ?? new DOMRect();
    return diamonds
      .filter(({ share }) => touches(left + share * width, a.x, b.x))
      .filter(({ lane }) => touches(top + (lane + 0.5) * KEYFRAME_LANE_HEIGHT_PX, a.y, b.y))
      .map(({ ref }) => getSelectedKeyframeId(ref));
  };
  const box = useBoxSelect({
    containerRef,
    resolveIntersections,
    selectedIds: [],
    anchorId: null,
    onSelectionChange: (change) => {
      const ids = new Set(change.intersectedIds);
      const touched = diamonds.map(({ ref }) => ref).filter((ref) => ids.has(getSelectedKeyframeId(ref)));
      const kept = (change.isAdditive && before.current) || [];
      selection.setSelectedKeyframes(selectKeyframes([...kept, ...touched]));
    },
  });
  const lanesProps = {
    ref: containerRef,
    onMouseDownCapture: () => {
      before.current = null;
    },
    onMouseDown: (event: MouseEvent) => {
      // The other buttons are the clip's: its menu acts on what they select.
      if (event.button !== 0) return;
      event.stopPropagation();
      before.current = selection.getSelectedKeyframes();
      box.handleMouseDown(event);
    },
    onClick: (event: MouseEvent) => {
      event.stopPropagation();
      const isPlain = !event.shiftKey && !isAdditive(event) && !box.shouldIgnoreClick();
      if (before.current && isPlain) selection.clearKeyframeSelection();
    },
  };
  return { lanesProps, bounds: box.selectionBox?.bounds ?? null };
}
