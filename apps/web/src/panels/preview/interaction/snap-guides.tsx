import type { SnapLine } from '../../../model/elements/canvas-snapping.ts';
import { usePreviewViewport } from '../viewport/preview-viewport.ts';

/** The lines of the canvas that the dragged clip stands on. */
export function SnapGuides({ lines }: { lines: readonly SnapLine[] }) {
  const { positionToOverlay } = usePreviewViewport();
  return lines.map(({ type, position }) => {
    const isVertical = type === 'vertical';
    const { x, y } = positionToOverlay({
      positionX: isVertical ? position : 0,
      positionY: isVertical ? 0 : position,
    });
    return (
      <div
        key={`${type} ${position}`}
        data-snap-line={type}
        className={`pointer-events-none absolute bg-white/70 shadow-[0_0_2px_rgb(0_0_0/0.8)] ${isVertical ? 'inset-y-0 w-px' : 'inset-x-0 h-px'}`}
        style={isVertical ? { left: x } : { top: y }}
      />
    );
  });
}
