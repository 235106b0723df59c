/*
 * Draws each snap line as a thin bar, centred on one point of the line and turned about it.
 */
import { turn } from '../../../lib/points.ts';
import { usePreviewViewport } from '../viewport/preview-viewport.ts';
import type { GuideLine } from './inputs.ts';

/** The lines that the dragged clip or mask stands on. */
export function SnapGuides({ lines }: { lines: readonly GuideLine[] }) {
  const { positionToOverlay, sceneWidth, sceneHeight } = usePreviewViewport();
  // Reaches across the viewport from any point of the picture.
  const length = `calc(${2 * (sceneWidth + sceneHeight)}px + 300vmax)`;
  return (
    <div className="pointer-events-none absolute inset-0 overflow-hidden">
      {lines.map(({ type, position, rotation = 0 }) => {
        const isVertical = type === 'vertical';
        // Positions count from the canvas's middle, so a vertical line at 100 passes through (100,
        // 0) and a horizontal one through (0, 100). That point is turned about the middle with the
        // line.
        const on = turn(isVertical ? position : 0, isVertical ? 0 : position, rotation);
        const { x: left, y: top } = positionToOverlay({ positionX: on.x, positionY: on.y });
        // The bar is shifted back by half its length, which puts its centre on the point. CSS
        // rotates about that centre, so the bar stays on the line at any angle.
        const size = isVertical ? { width: 1, height: length } : { width: length, height: 1 };
        return (
          <div
            key={`${type} ${position}`}
            data-snap-line={type}
            className={`absolute bg-white/70 shadow-[0_0_2px_rgb(0_0_0/0.8)] ${isVertical ? '-translate-y-1/2' : '-translate-x-1/2'}`}
            style={{ left, top, ...size, rotate: `${rotation}deg` }}
          />
        );
      })}
    </div>
  );
}
