import { useEffect, useRef } from 'react';
import type { Holder } from './use-committed-ref.ts';

/** Holds true while Shift is down. Reading it redraws nothing: gestures ask at every pointer move. */
export function useShiftKey(): Holder<boolean> {
  const isDown = useRef(false);
  useEffect(() => {
    const controller = new AbortController();
    const { signal } = controller;
    const follow = (event: KeyboardEvent) => {
      if (event.key === 'Shift') isDown.current = event.type === 'keydown';
    };
    document.addEventListener('keydown', follow, { signal });
    document.addEventListener('keyup', follow, { signal });
    window.addEventListener('blur', () => (isDown.current = false), { signal });
    return () => controller.abort();
  }, []);
  return isDown;
}
