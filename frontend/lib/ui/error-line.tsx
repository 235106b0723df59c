/** Nothing while there is no text. */
export function ErrorLine({ text, onReload }: { text: string; onReload?: () => unknown }) {
  if (!text) return null;
  return (
    <div className="error-line flex items-center gap-3">
      <p role="alert">{text}</p>
      {onReload && (
        <button className="btn-line shrink-0 py-0.5" type="button" onClick={onReload}>
          다시 불러오기
        </button>
      )}
    </div>
  );
}
