/*
 * Lays the overlay instances of one plane over the preview. They are filtered by plane and sorted
 * by zIndex, then split by mount: those tied to the scene or the viewport get a position of their
 * own, and the others are stacked in the corner they name. Each instance draws itself from the
 * current viewport.
 */
import type { CSSProperties } from 'react';
import { cn } from '../../lib/cn.ts';
import { groupBy } from '../../lib/group-by.ts';
import type { PreviewOverlayInstance, PreviewOverlayMount } from '../../model/timeline/preview-overlays.ts';
import { type PreviewViewport, usePreviewViewport } from './viewport/preview-viewport.ts';

type Plane = NonNullable<PreviewOverlayInstance['plane']>;
type Corner = Extract<PreviewOverlayMount, { kind: 'hud' }>;
type Mounted<Mount> = PreviewOverlayInstance & { readonly mount: Mount };

/**
 * The bottom corners stack in reverse, so that the lowest order lies nearest to the edge in all
 * four.
 */
const CORNERS: Readonly<Record<Corner['anchor'], string>> = {
  'top-left': 'top-2 left-2 flex-col items-start',
  'top-right': 'top-2 right-2 flex-col items-end',
  'bottom-left': 'bottom-2 left-2 flex-col-reverse items-start',
  'bottom-right': 'right-2 bottom-2 flex-col-reverse items-end',
};

const isInCorner = (instance: PreviewOverlayInstance): instance is Mounted<Corner> =>
  instance.mount.kind === 'hud';
const isPlaced = (
  instance: PreviewOverlayInstance,
): instance is Mounted<Exclude<PreviewOverlayMount, Corner>> =>
  instance.mount.kind === 'scene' || instance.mount.kind === 'viewport';

function placeOf(mount: Exclude<PreviewOverlayMount, Corner>, viewport: PreviewViewport): CSSProperties {
  const { kind, x = 0, y = 0, width, height } = mount;
  // Tests the raw x and y, because the defaults above would hide that they were left out. Giving
  // even x: 0 alone ends the filling of the whole area.
  const isWhole = [mount.x, mount.y, width, height].every((value) => value === undefined);
  if (kind === 'viewport')
    return { left: x, top: y, ...(isWhole ? { right: 0, bottom: 0 } : { width, height }) };
  const { sceneLeft, sceneTop, sceneWidth, sceneHeight } = viewport;
  const size = isWhole ? { width: sceneWidth, height: sceneHeight } : { width, height };
  // Offsets are added unscaled: with a sceneLeft of 40, an x of 10 gives a left of 50.
  return { left: sceneLeft + x, top: sceneTop + y, ...size };
}

interface PreviewOverlayLayerProps {
  instances: readonly PreviewOverlayInstance[];
  plane: Plane;
}

/** What the page shows over the picture, below or above the layer that takes the pointer. */
export function PreviewOverlayLayer({ instances, plane }: PreviewOverlayLayerProps) {
  const viewport = usePreviewViewport();
  const shown = instances
    .filter((instance) => (instance.plane ?? 'over-interaction') === plane)
    .toSorted((a, b) => (a.zIndex ?? 0) - (b.zIndex ?? 0));
  if (shown.length === 0) return null;

  // The layer lets the pointer through, so an instance takes it only by asking. In a corner no
  // place is passed and the instance flows in its stack.
  const draw = (
    { id, zIndex, pointerEvents = 'none', render }: PreviewOverlayInstance,
    place?: CSSProperties,
  ) => (
    <div key={id} className={cn(place && 'absolute')} style={{ ...place, zIndex, pointerEvents }}>
      {render(viewport)}
    </div>
  );
  // The later sort by order is stable, so instances of equal order keep their zIndex order.
  const corners = groupBy(shown.filter(isInCorner), ({ mount }) => mount.anchor);
  return (
    <div className="pointer-events-none absolute inset-0 isolate">
      {shown.filter(isPlaced).map((instance) => draw(instance, placeOf(instance.mount, viewport)))}
      {[...corners].map(([anchor, stack]) => (
        <div key={anchor} className={cn('absolute flex gap-1.5', CORNERS[anchor])}>
          {stack
            .toSorted((a, b) => (a.mount.order ?? 0) - (b.mount.order ?? 0))
            .map((instance) => draw(instance))}
        </div>
      ))}
    </div>
  );
}
