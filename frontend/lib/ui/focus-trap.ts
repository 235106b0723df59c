import { type RefObject, useEffect, useRef } from 'react';
import { spendPress } from './spent-press.ts';

const FOCUSABLE = 'button, [href], input, select, textarea, video, [tabindex]:not([tabindex="-1"])';

const stopsIn = (box: HTMLElement) =>
  [...box.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => !element.matches(':disabled') && element.getClientRects().length > 0,
  );

/** For a press of Tab: goes from the last control of a modal to its first, and back with Shift. */
export function keepTabInside(event: KeyboardEvent, box: HTMLElement): void {
  const stops = stopsIn(box);
  const [end, next] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
  if (stops.some((stop) => stop !== end && stop === document.activeElement)) return;
  event.preventDefault();
  next?.focus();
}

/** Keeps the keyboard inside a modal, closes it with Escape, and gives the focus back at the end. */
export function useFocusTrap(onClose: () => void): RefObject<HTMLDivElement | null> {
  const container = useRef<HTMLDivElement>(null);
  const close = useRef(onClose);
  close.current = onClose;
  useEffect(() => {
    const box = container.current;
    if (!box) return;
    spendPress();
    const before = document.activeElement;
    (stopsIn(box)[0] ?? box).focus();
    const onKey = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.isComposing) {
        event.stopPropagation();
        close.current();
      }
      if (event.key === 'Tab') keepTabInside(event, box);
    };
    box.addEventListener('keydown', onKey);
    return () => {
      box.removeEventListener('keydown', onKey);
      spendPress();
      // Whoever pressed elsewhere, such as in a frame, has taken the focus along.
      if (document.activeElement === document.body && before instanceof HTMLElement) before.focus();
    };
  }, []);
  return container;
}
