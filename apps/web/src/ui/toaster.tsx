import type { CSSProperties } from 'react';
import { createPortal } from 'react-dom';
import { Toaster as Primitive } from 'sonner';
import { useFloatingPlace } from './layers.tsx';
import { useTheme } from './theme.tsx';

/** Shows what `toast` of sonner says; stands once on every page, above everything. */
export function Toaster() {
  const place = useFloatingPlace();
  const toaster = (
    <Primitive
      theme={useTheme((state) => state.theme)}
      position="bottom-right"
      // Of several files that failed at once, each must be readable, not only the last.
      expand
      visibleToasts={5}
      toastOptions={{ closeButtonAriaLabel: '닫기' }}
      // An open dialog keeps the pointer from the rest of the page; toasts stay usable.
      className="pointer-events-auto"
      style={
        {
          fontFamily: 'inherit',
          '--normal-bg': 'var(--popover)',
          '--normal-text': 'var(--foreground)',
          '--normal-border': 'var(--border)',
        } as CSSProperties
      }
    />
  );
  return place ? createPortal(toaster, place) : toaster;
}
