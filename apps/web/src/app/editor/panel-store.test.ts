import { expect, test } from 'vitest';
import { DEFAULT_PANELS, migratePanelSizes } from './panel-store.ts';

test.for([
  [undefined, {}],
  [{ panels: { tools: 20 } }, { tools: 20 }],
  [
    { toolsPanel: 30, preview: 40, previewPanel: 45, timeline: 35 },
    { tools: 30, preview: 40, timeline: 35 },
  ],
])('panel sizes stored as %j', ([stored, sizes]) => {
  expect(migratePanelSizes(stored)).toEqual({ panels: { ...DEFAULT_PANELS, ...sizes } });
});
