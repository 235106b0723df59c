import { useEffect, useReducer } from 'react';

/** A text takes up another space in its own font than in the one that stood in for it. */
export function useFontArrivals(): void {
  const [, drawAnew] = useReducer((arrivals: number) => arrivals + 1, 0);
  useEffect(() => {
    document.fonts.addEventListener('loadingdone', drawAnew);
    return () => document.fonts.removeEventListener('loadingdone', drawAnew);
  }, []);
}
