import { useEffect, useRef } from 'react';
import { submitGeneration } from '../state/generate.ts';
import { isBusy, useWorkspace } from '../state/workspace.ts';

export function ErrorLine() {
  const error = useWorkspace((state) => state.error);
  const busy = useWorkspace(isBusy);
  const retryable = useWorkspace((state) => state.retryable) === error && !busy;
  const line = useRef<HTMLDivElement>(null);
  // In a low window it may stand below the edge, which shows only once the call's end has moved the dock.
  useEffect(() => {
    if (error && !busy) line.current?.scrollIntoView({ block: 'nearest' });
  }, [error, busy]);
  if (!error) return null;
  return (
    <div ref={line} className="error-line scroll-mb-6 flex shrink-0 items-center justify-center gap-3">
      <p role="alert">{error}</p>
      {retryable && (
        <button className="btn-line shrink-0 py-0.5" type="button" onClick={() => void submitGeneration()}>
          다시 시도
        </button>
      )}
    </div>
  );
}
