type Cancel = () => void;

let cancellers = new Set<Cancel>();

/** Keeps what aborts a gesture in progress; gives the removal. */
export function registerCanceller({ fn }: { fn: Cancel }): () => void {
  cancellers.add(fn);
  return () => {
    cancellers.delete(fn);
  };
}

/** Aborts every gesture in progress; false when there is none. */
export function cancelInteraction(): boolean {
  if (cancellers.size === 0) return false;
  const running = cancellers;
  cancellers = new Set();
  for (const cancel of running) cancel();
  return true;
}
