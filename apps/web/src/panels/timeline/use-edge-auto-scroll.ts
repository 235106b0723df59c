import { useEffect } from 'react';
import { useCommittedRef } from '../../lib/use-committed-ref.ts';
import type { TimelineStage } from './stage.ts';

const EDGE_PX = 100;
const MAX_SPEED_PX = 15;

/** How far to scroll per frame: faster towards the edge, fastest outside. */
function getSpeed(fromLeft: number, fromRight: number): number {
  if (fromLeft < EDGE_PX) return -MAX_SPEED_PX * (1 - Math.max(0, fromLeft) / EDGE_PX);
  if (fromRight < EDGE_PX) return MAX_SPEED_PX * (1 - Math.max(0, fromRight) / EDGE_PX);
  return 0;
}

/** Scrolls sideways while a drag holds the pointer near the left or right edge of the tracks. */
export function useEdgeAutoScroll(input: {
  isActive: boolean;
  getPointerX: () => number | null;
  stage: TimelineStage;
}): void {
  const { isActive, stage } = input;
  const getPointerX = useCommittedRef(input.getPointerX);
  useEffect(() => {
    if (!isActive) return;
    const step = () => {
      frame = requestAnimationFrame(step);
      const pointerX = getPointerX.current();
      const box = stage.tracks.current?.getBoundingClientRect();
      if (pointerX === null || !box) return;
      const speed = getSpeed(pointerX - box.left, box.left + stage.width - pointerX);
      if (speed) stage.scrollTo({ left: stage.scrollLeft + speed });
    };
    let frame = requestAnimationFrame(step);
    return () => cancelAnimationFrame(frame);
  }, [isActive, stage, getPointerX]);
}
