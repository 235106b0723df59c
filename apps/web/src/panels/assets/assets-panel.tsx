/** What can be brought onto the timeline: a bar of tabs and the chosen one's view. */
export const AssetsPanel = () => (
  <section aria-label="자산" className="flex size-full overflow-hidden rounded-lg border bg-panel" />
);
