/** What the desktop application offers to pages on its local origin. */

const LOCAL_ORIGIN = 'http://127.0.0.1:42117';

/** On another port than its usual one, the application names itself with every page that it passes on. */
function isNamedByShell(): boolean {
  const [page] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return page?.serverTiming?.some(({ name }) => name === 'tavo-desktop') ?? false;
}

export const insideDesktop = location.origin === LOCAL_ORIGIN || isNamedByShell();

/** Opens the sign-in page in the user's own browser; absent outside the desktop application. */
export const startBrowserSignIn = insideDesktop
  ? async (mode: string): Promise<void> => {
      const response = await fetch(`/desktop/auth/start${mode === 'signup' ? '?mode=signup' : ''}`, {
        method: 'POST',
      });
      if (!response.ok) throw new Error('브라우저를 열지 못했어요');
    }
  : undefined;
