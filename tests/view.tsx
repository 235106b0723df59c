import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { onTestFinished } from 'vitest';

/** Shows a view on the test's page until the test ends; gives what removes it earlier. */
export function show(view: ReactNode): () => void {
  const place = document.createElement('div');
  document.body.append(place);
  const root = createRoot(place);
  const remove = () => {
    flushSync(() => root.unmount());
    place.remove();
  };
  onTestFinished(remove);
  flushSync(() => root.render(view));
  return remove;
}
