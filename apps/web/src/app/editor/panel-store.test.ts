import { expect, test } from 'vitest';
import { DEFAULT_PANELS, readPanelSizes } from './panel-store.ts';

test.for([
  [undefined, {}],
  [{ panels: { tools: 20 } }, { tools: 20 }],
  [{ panels: null }, {}],
  [
    { toolsPanel: 30, preview: 40, previewPanel: 45, timeline: 35 },
    { tools: 30, preview: 40, timeline: 35 },
  ],
])('panel sizes stored as %j', ([stored, sizes]) => {
  expect(readPanelSizes(stored)).toEqual({ panels: { ...DEFAULT_PANELS, ...sizes } });
});
