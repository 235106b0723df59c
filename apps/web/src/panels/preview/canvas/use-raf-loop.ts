import { useEffect } from 'react';
import { useCommittedRef } from '../../../lib/use-committed-ref.ts';

/** Calls back with every displayed frame. */
export function useRafLoop(callback: () => void): void {
  const newest = useCommittedRef(callback);
  useEffect(() => {
    let request = 0;
    const step = () => {
      request = requestAnimationFrame(step);
      newest.current();
    };
    // The Studio puts this page out of sight while another tool is shown; the browser would go on asking for frames.
    const observer = new IntersectionObserver((changes) => {
      cancelAnimationFrame(request);
      if (changes.at(-1)?.isIntersecting) request = requestAnimationFrame(step);
    });
    observer.observe(document.body);
    return () => {
      observer.disconnect();
      cancelAnimationFrame(request);
    };
  }, [newest]);
}
