import { submitGeneration } from '../state/generate.ts';
import { isBusy, useWorkspace } from '../state/workspace.ts';

export function ErrorLine() {
  const error = useWorkspace((state) => state.error);
  const retryable = useWorkspace((state) => state.error === state.retryable && !isBusy(state));
  if (!error) return null;
  return (
    <div className="error-line flex shrink-0 items-center justify-center gap-3">
      <p role="alert">{error}</p>
      {retryable && (
        <button className="btn-line shrink-0 py-0.5" type="button" onClick={() => void submitGeneration()}>
          다시 시도
        </button>
      )}
    </div>
  );
}
