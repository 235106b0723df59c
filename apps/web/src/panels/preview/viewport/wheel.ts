import { getWheelZoomFactor, WHEEL_LINE_PX } from '../../../lib/wheel.ts';

interface WheelTarget {
  readonly canPan: boolean;
  scaleZoom(input: { factor: number }): void;
  panByScreenDelta(input: { deltaX: number; deltaY: number }): void;
}

/** How far a wheel event moves, in pixels. */
function pixelsOf({ deltaX, deltaY, deltaMode }: WheelEvent, { clientWidth, clientHeight }: Element) {
  if (deltaMode === WheelEvent.DOM_DELTA_LINE)
    return { x: deltaX * WHEEL_LINE_PX, y: deltaY * WHEEL_LINE_PX };
  if (deltaMode === WheelEvent.DOM_DELTA_PAGE) return { x: deltaX * clientWidth, y: deltaY * clientHeight };
  return { x: deltaX, y: deltaY };
}

/** Zooms with Ctrl or ⌘ and the wheel, else pans; once for each displayed frame. Gives what ends it. */
export function listenToWheel(element: Element, getTarget: () => WheelTarget): () => void {
  let zoom = 0;
  let pan = { x: 0, y: 0 };
  let frame: number | null = null;

  const apply = () => {
    frame = null;
    if (zoom) getTarget().scaleZoom({ factor: getWheelZoomFactor(zoom) });
    if (pan.x || pan.y) getTarget().panByScreenDelta({ deltaX: pan.x, deltaY: pan.y });
    zoom = 0;
    pan = { x: 0, y: 0 };
  };

  const listen = (event: Event) => {
    const wheel = event as WheelEvent;
    const { x, y } = pixelsOf(wheel, element);
    if (wheel.ctrlKey || wheel.metaKey) zoom += y;
    else if (getTarget().canPan && (x || y)) pan = { x: pan.x + x, y: pan.y + y };
    else return;
    event.preventDefault();
    frame ??= requestAnimationFrame(apply);
  };

  // React's own wheel listeners may not prevent the page's zoom.
  element.addEventListener('wheel', listen, { capture: true, passive: false });
  return () => {
    element.removeEventListener('wheel', listen, { capture: true });
    if (frame !== null) cancelAnimationFrame(frame);
  };
}
