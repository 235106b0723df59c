/** While a number is edited, the first press outside only ends the edit. */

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

/** Locks the page around a row until the returned function is called; `end` is to take the focus away. */
export function lockFocus(row: HTMLElement, end: () => void): () => void {
  const look = getLockedLook();
  const press = (event: PointerEvent) => {
    const pressed = event.target;
    if (event.button !== 0 || !(pressed instanceof Element)) return;
    if (!row.contains(pressed) && !pressed.closest(FIELD)) end();
  };
  row.setAttribute('data-focus-locked', '');
  document.adoptedStyleSheets.push(look);
  window.addEventListener('pointerdown', press, { capture: true });
  return () => {
    row.removeAttribute('data-focus-locked');
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter((one) => one !== look);
    window.removeEventListener('pointerdown', press, { capture: true });
  };
}
