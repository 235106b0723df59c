import { expect, test } from 'vitest';
import { withBasePath } from './base-path.ts';

test.each([
  ['/logos/tavo-logo.png', '/editor/logos/tavo-logo.png'],
  ['fonts/atlas.json', '/editor/fonts/atlas.json'],
  ['/editor/fonts/atlas.json', '/editor/fonts/atlas.json'],
  ['/editor', '/editor/editor'],
])('%s is served at %s', (path, address) => {
  expect(withBasePath(path)).toBe(address);
});
