import { useEffect } from 'react';
import { useCommittedRef } from '../../../lib/use-committed-ref.ts';

/** Calls back with every displayed frame; `time` is the number of milliseconds since the one before. */
export function useRafLoop(callback: (frame: { time: number }) => void): void {
  const newest = useCommittedRef(callback);
  useEffect(() => {
    let last: number | null = null;
    const step = (now: number) => {
      request = requestAnimationFrame(step);
      if (last !== null) newest.current({ time: now - last });
      last = now;
    };
    let request = requestAnimationFrame(step);
    return () => cancelAnimationFrame(request);
  }, [newest]);
}
