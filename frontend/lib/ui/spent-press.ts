/**
 * One press of a key or the mouse does one thing. Once a box has opened or closed by it, the press is spent: it neither
 * answers the next box nor presses what opened the last one. A hurried Enter, and the second half of a double click,
 * belong to the press before them.
 */

/** Nobody has read a new box within this time. */
const HURRY_MS = 400;

let lastKey = '';
/** When a box last opened or closed since that key was pressed. */
let spentAt: number | undefined;
/** Whether one has since the mouse was pressed anew. */
let isClickSpent = false;

/** To be called when a box opens or closes. */
export function spendPress(): void {
  isClickSpent = true;
  if (lastKey) spentAt = performance.now();
}

function swallow(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

function onKey(event: KeyboardEvent): void {
  const { key, repeat } = event;
  const isSpent = key === lastKey && spentAt !== undefined;
  const isHurried = key === 'Enter' && isSpent && performance.now() - (spentAt ?? 0) < HURRY_MS;
  // Pressed in another frame, which has lost the focus to this one.
  const isFromElsewhere = key === 'Enter' && key !== lastKey;
  if (isHurried || (repeat && (isSpent || isFromElsewhere))) {
    swallow(event);
    spendPress();
    return;
  }
  lastKey = key;
  spentAt = undefined;
}

function onClick(event: MouseEvent): void {
  if (event.detail < 2) isClickSpent = false;
  else if (isClickSpent) swallow(event);
}

/** After a click or a word typed in the box, the next press is meant for it. */
function onOther({ type }: Event): void {
  if (type === 'pointerdown') lastKey = ''; // a line break is typed by a key that may be held on
  spentAt = undefined;
}

// Node, where some of the pages' rules are tested, has no window.
globalThis.addEventListener?.('keydown', onKey, true);
for (const type of ['mousedown', 'click'] as const) globalThis.addEventListener?.(type, onClick, true);
for (const type of ['pointerdown', 'input']) globalThis.addEventListener?.(type, onOther, true);
