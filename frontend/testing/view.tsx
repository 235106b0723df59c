import { onTestFinished } from 'vitest';
import '../app/styles.css';

export { show } from '../../tests/view.tsx';

/** Adds to the page's query until the test ends, as the host does for a tool. */
export function addQuery(query: string): void {
  const { href, search } = location;
  history.replaceState(null, '', `${search || '?'}&${query}`);
  onTestFinished(() => history.replaceState(null, '', href));
}
