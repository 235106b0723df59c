/** A world of its own beside each page's scripts, which cannot reach it. */
export const GUARD_WORLD = 'shell';

/**
 * Runs in the main window's pages. It makes every close ask, so that the close button can be held, and takes away what
 * a window without a menu does not have: the browser's shortcuts, its context menu, its back button, links opened aside,
 * and files that open where no page takes them. Copying, pasting and undoing stay.
 */
export const pageGuard = `(() => {
  if (origin === 'null') return;
  if (top === self) {
    let armed = true, timer;
    globalThis.disarm = (ms) => { armed = false; clearTimeout(timer); timer = setTimeout(() => (armed = true), ms); };
    addEventListener('beforeunload', (e) => { if (armed) e.preventDefault(); });
    navigation.addEventListener('navigate', (e) => { if (!e.destination.sameDocument) disarm(200); });
  }

  const edits = /^(Arrow|Page|Home|End|Backspace|Delete|Insert|Enter|Tab|Process|[acvxyz]$)/i;
  addEventListener('keydown', (e) => {
    const modified = (e.ctrlKey || e.metaKey || e.altKey) && !e.getModifierState('AltGraph');
    const leaves = (e.altKey && /^(Arrow|Home)/.test(e.key)) || (e.ctrlKey && /^(Tab|Page)/.test(e.key));
    if (/^F\\d+$/.test(e.key) || (modified && (leaves || !edits.test(e.key)))) e.preventDefault();
  });
  addEventListener('mouseup', (e) => { if (e.button > 2) e.preventDefault(); });
  const aside = (e) => {
    const link = e.composedPath().find((node) => node.tagName === 'A' && node.href);
    const leaves = e.button === 1 || e.ctrlKey || e.metaKey || e.shiftKey || link?.target === '_blank';
    if (!link || e.defaultPrevented || !leaves) return;
    e.preventDefault();
    open(link.href, '_blank', 'noreferrer,popup'); // else it has tabs and an address bar
  };
  addEventListener('click', aside);
  addEventListener('auxclick', aside);
  const dropped = (e) => {
    if (e.defaultPrevented || e.target.type === 'file' || !e.dataTransfer.types.includes('Files')) return;
    e.preventDefault();
    e.dataTransfer.dropEffect = 'none';
  };
  addEventListener('dragover', dropped);
  addEventListener('drop', dropped);
  addEventListener('contextmenu', (e) => e.preventDefault());
})()`;
