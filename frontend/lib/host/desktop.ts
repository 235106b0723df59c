/** What the desktop application offers to pages on its local origin. */

const LOCAL_ORIGIN = 'http://127.0.0.1:42117';

/** On another port than its usual one, the application names itself with every page that it passes on. */
function isNamedByShell(): boolean {
  const [page] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return page?.serverTiming?.some(({ name }) => name === 'tavo-desktop') ?? false;
}

export const insideDesktop = location.origin === LOCAL_ORIGIN || isNamedByShell();

/**
 * Has the user sign in in their own browser, and gives what takes that session over once they are back: this page stays
 * as it is. An older application gives nothing, and then loads the window anew.
 */
export async function signInByBrowser(mode: string, signal: AbortSignal) {
  const query = mode === 'signup' ? '?mode=signup' : '';
  const { ok } = await fetch(`/desktop/auth/start${query}`, { method: 'POST' });
  if (!ok) throw new Error('브라우저를 열지 못했어요');
  const back = await fetch('/desktop/auth/return', { signal });
  if (!back.ok) return undefined;
  const { path } = await back.json();
  return async (): Promise<void> => {
    const answer = await fetch(path, { redirect: 'manual' });
    if (answer.type === 'opaqueredirect') return; // it leads to the Studio
    const notice = new DOMParser().parseFromString(await answer.text(), 'text/html');
    throw new Error(notice.querySelector('p')?.textContent ?? '');
  };
}
