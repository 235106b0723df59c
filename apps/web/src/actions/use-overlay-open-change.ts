import { useCallback, useLayoutEffect, useRef, useState } from 'react';
import { useKeybindingsStore } from './keybindings-store.ts';

let lastId = 0;

interface OverlayState {
  /** Absent when the overlay opens and closes by itself. */
  readonly open?: boolean;
  readonly onOpenChange?: (open: boolean) => void;
}

/** Pauses the shortcuts while a dialog, menu or popover is open; gives its open-change handler. */
export function useOverlayOpenChange({ open, onOpenChange }: OverlayState): (open: boolean) => void {
  const [id] = useState(() => `overlay-${++lastId}`);
  const isRegistered = useRef(false);

  const register = useCallback(
    (isOpen: boolean) => {
      if (isOpen === isRegistered.current) return;
      isRegistered.current = isOpen;
      const { openOverlay, closeOverlay } = useKeybindingsStore.getState();
      if (isOpen) openOverlay(id);
      else closeOverlay(id);
    },
    [id],
  );

  useLayoutEffect(() => {
    if (open !== undefined) register(open);
  }, [open, register]);

  // An overlay destroyed while open must not leave the shortcuts paused.
  useLayoutEffect(() => () => register(false), [register]);

  return (isOpen) => {
    if (open === undefined) register(isOpen);
    onOpenChange?.(isOpen);
  };
}
