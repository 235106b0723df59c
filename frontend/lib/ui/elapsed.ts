import { useEffect, useState } from 'react';

/** Whole seconds since `running` became true, or since the given time; 0 while it is false. */
export function useElapsed(running: boolean, since?: number): number {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    if (!running) return;
    const begin = since ?? Date.now();
    const count = () => setSeconds(Math.round((Date.now() - begin) / 1000));
    count();
    const timer = setInterval(count, 1000);
    return () => {
      clearInterval(timer);
      setSeconds(0);
    };
  }, [running, since]);
  return seconds;
}
