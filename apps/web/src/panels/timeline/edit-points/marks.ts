/** Markers and badges lie over the clips. The page element of each says which point it stands for. */
import type { MouseEvent } from 'react';
import type { EditPointRef } from '../../../model/timeline/edit-points.ts';

export interface Mark {
  readonly kind: 'marker' | 'badge';
  readonly point: EditPointRef;
}

export const markAttributes = (kind: Mark['kind'], point: EditPointRef) => ({
  'data-mark': kind,
  'data-point': point.kind,
  'data-element-id': point.elementId,
});

export function findMark(target: EventTarget | null): Mark | null {
  const element = target instanceof Element ? target.closest<HTMLElement>('[data-mark]') : null;
  const trackId = element?.closest<HTMLElement>('[data-track-id]')?.dataset.trackId;
  if (!element || !trackId) return null;
  const { mark, point, elementId } = element.dataset;
  return { kind: mark, point: { trackId, elementId, kind: point } } as Mark;
}

/** Hands a press of the main button on to the clip or its handle, as if there were no marks. */
export function forwardMouseDownBeneath(event: MouseEvent): void {
  event.stopPropagation();
  if (event.button !== 0) return;
  const beneath = document.elementsFromPoint(event.clientX, event.clientY).find((one) => !findMark(one));
  if (beneath?.dispatchEvent(new window.MouseEvent('mousedown', event.nativeEvent)) === false) {
    event.preventDefault();
  }
}
