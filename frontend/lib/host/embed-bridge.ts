import { useEffect } from 'react';
import { tellHost } from './messages.ts';

/** The parent's root element, when the parent is another window of our own origin. */
function parentRoot(): HTMLElement | undefined {
  try {
    return window.parent.document.documentElement;
  } catch {
    return undefined;
  }
}

/** Mounted by pages that the host frames: reports mouse presses and follows the host's theme. */
export function useEmbedBridge(): void {
  useEffect(() => {
    if (window.parent === window) return;
    const onPress = () => tellHost({ type: 'qd:focus' });
    document.addEventListener('mousedown', onPress, true);

    const root = parentRoot();
    const observer = new MutationObserver(follow);
    function follow() {
      const theme = root?.getAttribute('data-theme');
      if (typeof theme === 'string') document.documentElement.setAttribute('data-theme', theme);
      else document.documentElement.removeAttribute('data-theme');
    }
    function begin() {
      if (!root) return;
      follow();
      observer.observe(root, { attributes: true, attributeFilter: ['data-theme'] });
    }
    // While the host's page is observed, it keeps this one in memory, even once its frame has gone.
    const end = () => observer.disconnect();
    addEventListener('pagehide', end);
    // The browser's way back may show this page as it was.
    addEventListener('pageshow', begin);
    begin();
    return () => {
      document.removeEventListener('mousedown', onPress, true);
      removeEventListener('pagehide', end);
      removeEventListener('pageshow', begin);
      end();
    };
  }, []);
}
