/** Whether an element takes typing, so that key shortcuts leave it alone. */
export function isTypableDOMElement({ element }: { element: Element }): boolean {
  if ((element as HTMLElement).isContentEditable) return true;
  const isField = element.tagName === 'INPUT' || element.tagName === 'TEXTAREA';
  return isField && !(element as HTMLInputElement).disabled;
}

/** Whether the focus is where text goes. */
export function isTyping(): boolean {
  const focused = globalThis.document?.activeElement; // the editor also runs without a page
  return focused ? isTypableDOMElement({ element: focused }) : false;
}

/** What is being typed becomes an edit when its field is left. */
export function leaveField(): void {
  if (isTyping()) (document.activeElement as HTMLElement).blur();
}

/** Whether the page is shown: behind another tool of the Studio, it isn't. */
export const isInSight = (): boolean => document.documentElement.checkVisibility();

interface KeyPress {
  readonly keyCode: number;
  readonly isComposing?: boolean;
  readonly nativeEvent?: { readonly isComposing: boolean };
}

/** Whether a key belongs to a syllable being composed: its Enter and Escape are the input method's. */
export const isComposing = ({ keyCode, isComposing, nativeEvent }: KeyPress): boolean =>
  // Some browsers send the Enter that ends the composition after it, marked by this code alone.
  Boolean(isComposing ?? nativeEvent?.isComposing) || keyCode === 229;

interface DragLeave {
  readonly currentTarget: EventTarget;
  readonly relatedTarget: EventTarget | null;
}

/** Whether a drag has really left: it also leaves every child that it crosses. */
export const hasDragLeft = ({ currentTarget, relatedTarget }: DragLeave): boolean =>
  !(relatedTarget instanceof Node && (currentTarget as Element).contains(relatedTarget));
