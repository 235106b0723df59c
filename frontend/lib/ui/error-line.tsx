/** Nothing while there is no text. */
export function ErrorLine({ text, onRetry }: { text: string; onRetry?: () => unknown }) {
  if (!text) return null;
  return (
    <div className="error-line flex items-center gap-3">
      <p role="alert">{text}</p>
      {onRetry && (
        <button className="btn-line shrink-0 py-0.5" type="button" onClick={onRetry}>
          다시 시도
        </button>
      )}
    </div>
  );
}
