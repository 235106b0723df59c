type Cancel = () => void;

const gestures = new Set<Cancel>();
const fallbacks = new Set<Cancel>();

/**
 * Keeps what aborts a gesture in progress; gives the removal. A fallback is what a fresh press of Escape does while
 * there is no gesture to abort.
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

/** Aborts every gesture in progress; false when there is none. */
export function cancelInteraction(): boolean {
  const running = [...gestures];
  gestures.clear();
  for (const cancel of running) cancel();
  return running.length > 0;
}

/** False when there is none, or a gesture is in progress. */
export function runEscapeFallbacks(): boolean {
  const due = gestures.size > 0 ? [] : [...fallbacks];
  for (const fallback of due) fallback();
  return due.length > 0;
}
