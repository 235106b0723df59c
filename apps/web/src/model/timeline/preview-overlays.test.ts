import { expect, test } from 'vitest';
import { isPreviewOverlayVisible, mergePreviewOverlaySources } from './preview-overlays.ts';

test('a definition met twice keeps its first place and its last content', () => {
  const merged = mergePreviewOverlaySources({
    sources: [
      {
        definitions: [
          { id: 'notes', label: 'old' },
          { id: 'guide', label: 'guide' },
        ],
        instances: [],
      },
      { definitions: [{ id: 'notes', label: 'new' }], instances: [] },
    ],
  });
  expect(merged.definitions.map((one) => one.label)).toEqual(['new', 'guide']);
});

test.each([
  [{ notes: false }, true, false],
  [{}, false, false],
  [{}, undefined, true],
])('stored %o, default %s: visible is %s', (overlays, defaultVisible, visible) => {
  const overlay = { id: 'notes', label: 'notes', defaultVisible };
  expect(isPreviewOverlayVisible({ overlay, overlays })).toBe(visible);
});
