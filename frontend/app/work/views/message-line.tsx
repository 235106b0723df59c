import { useCanvas } from '../state/store.ts';

/** Lies over the canvas, which therefore never shifts. */
export function MessageLine() {
  const error = useCanvas((state) => state.error);
  const info = useCanvas((state) => state.info);
  if (!error && !info) return null;
  return (
    <div className="pointer-events-none absolute inset-x-3 top-2 flex justify-center">
      <p
        className={`rounded-lg border bg-panel px-3 py-1.5 text-sm wrap-anywhere shadow-md ${error ? 'border-danger/50 text-danger' : 'border-line'}`}
        role={error ? 'alert' : 'status'}
      >
        {error || info}
      </p>
    </div>
  );
}
