/** The values of the one selected clip. */
export const PropertiesPanel = () => (
  <section aria-label="속성" className="flex size-full overflow-hidden rounded-lg border bg-panel" />
);
