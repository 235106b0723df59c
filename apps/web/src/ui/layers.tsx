import { createContext, type ReactNode, useContext, useSyncExternalStore } from 'react';

/**
 * What lies over what, from the bottom up:
 *
 *     page  <  menus, popovers, tooltips  <  dialogs and sheets  <  the same, opened inside one  <  toasts
 */
const IsInDialog = createContext(false);

export const DialogLayer = ({ children }: { children: ReactNode }) => (
  <IsInDialog value={true}>{children}</IsInDialog>
);

/** The layer of a floating panel, as a class name. */
export const useFloatingLayer = (): string => (useContext(IsInDialog) ? 'z-260' : 'z-50');

function followFullscreen(listener: () => void): () => void {
  document.addEventListener('fullscreenchange', listener);
  return () => document.removeEventListener('fullscreenchange', listener);
}

/** Where floating panels are mounted: the element that fills the screen, since nothing outside it is seen, or null. */
export const useFloatingPlace = (): HTMLElement | null =>
  useSyncExternalStore(followFullscreen, () => document.fullscreenElement as HTMLElement | null);

/** For `onOpenAutoFocus`: the panel itself takes the focus, none of its controls. */
export function focusPanel(event: Event): void {
  event.preventDefault();
  (event.currentTarget as HTMLElement).focus();
}

/** For `onOpenAutoFocus` of a panel that leaves the focus where it is, unless it was opened by keyboard. */
export function focusPanelFromKeyboard(event: Event): void {
  event.preventDefault();
  if (document.activeElement?.matches(':focus-visible')) (event.currentTarget as HTMLElement).focus();
}

const PANELS = '[role="dialog"], [data-radix-popper-content-wrapper]';

/** What had the focus last, outside of all floating panels. */
let place: HTMLElement | null = null;
document.addEventListener('focusin', ({ target }) => {
  if (target instanceof HTMLElement && !target.closest(PANELS)) place = target;
});

/** For `onCloseAutoFocus`: nothing gets the focus, but Tab goes on from where the panel was opened. */
export function leaveFocus(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
  if (!place?.isConnected || document.activeElement !== document.body) return;
  place.focus({ preventScroll: true });
  place.blur();
}
