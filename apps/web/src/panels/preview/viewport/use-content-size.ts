/*
 * Follows the content box of an element, without its padding, through a ResizeObserver.
 */
import { useLayoutEffect, useState } from 'react';
import type { Holder } from '../../../lib/use-committed-ref.ts';
import type { Size } from './geometry.ts';

/**
 * Stands until the first measurement; the geometry treats a zero side as scale 1.
 */
const UNKNOWN: Size = { width: 0, height: 0 };

/** The room inside an element, followed as it changes. */
export function useContentSize(element: Holder<HTMLElement | null>): Size {
  const [size, setSize] = useState(UNKNOWN);
  useLayoutEffect(() => {
    if (!element.current) return;
    // Observing also reports the starting size, so no separate first measurement is needed.
    const observer = new ResizeObserver(([entry]) => {
      if (entry) setSize({ width: entry.contentRect.width, height: entry.contentRect.height });
    });
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element]);
  return size;
}
