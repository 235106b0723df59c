type Cancel = () => void;

const gestures = new Set<Cancel>();
const fallbacks = new Set<Cancel>();

/**
 * Keeps what aborts a gesture in progress; gives the removal. A fallback is what Escape does while there is no
 * gesture to abort.
 */
export function registerCanceller({
  fn,
  isFallback = false,
}: {
  fn: Cancel;
  isFallback?: boolean;
}): () => void {
  const registered = isFallback ? fallbacks : gestures;
  registered.add(fn);
  return () => {
    registered.delete(fn);
  };
}

/** Aborts every gesture in progress, else runs the fallbacks; false when there is neither. */
export function cancelInteraction(): boolean {
  const running = [...(gestures.size > 0 ? gestures : fallbacks)];
  gestures.clear();
  for (const cancel of running) cancel();
  return running.length > 0;
}
