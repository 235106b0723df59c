/** How a press outside a field ends the typing. While a number is edited, it does nothing else. */
import { useEffect } from 'react';

const FIELD =
  'input:not([type=button], [type=checkbox], [type=radio], [type=range]), textarea, [contenteditable]';

let lockedLook: CSSStyleSheet | undefined;

function getLockedLook(): CSSStyleSheet {
  if (!lockedLook) {
    lockedLook = new CSSStyleSheet();
    lockedLook.replaceSync(`
      :root { cursor: text !important; }
      body, body *:not([data-focus-locked], [data-focus-locked] *, ${FIELD}) {
        pointer-events: none !important;
        cursor: text !important;
      }`);
  }
  return lockedLook;
}

/**
 * Ends an edit at a press outside its row, before anything hears the press: many surfaces leave the focus where it
 * is. A press on another field takes the focus by itself.
 */
export function endAtPressOutside(row: HTMLElement, end: () => void): () => void {
  const press = (event: PointerEvent) => {
    const pressed = event.target;
    if (event.button !== 0 || !(pressed instanceof Element)) return;
    if (!row.contains(pressed) && !pressed.closest(FIELD)) end();
  };
  window.addEventListener('pointerdown', press, { capture: true });
  return () => window.removeEventListener('pointerdown', press, { capture: true });
}

/** The field is left at a press outside its row; null while nobody types in it. */
export function useLeaveAtPressOutside(field: HTMLElement | null, row = field): void {
  useEffect(() => {
    if (field && row) return endAtPressOutside(row, () => field.blur());
  }, [field, row]);
}

/** Locks the page around a row until the returned function is called; `end` is to take the focus away. */
export function lockFocus(row: HTMLElement, end: () => void): () => void {
  const look = getLockedLook();
  row.setAttribute('data-focus-locked', '');
  document.adoptedStyleSheets.push(look);
  const stop = endAtPressOutside(row, end);
  return () => {
    row.removeAttribute('data-focus-locked');
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter((one) => one !== look);
    stop();
  };
}
