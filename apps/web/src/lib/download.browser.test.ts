import { expect, test, vi } from 'vitest';
import { downloadBlob } from './download.ts';

test.each([
  ['여행.mp4', '여행.mp4'],
  [`${'가'.repeat(90)}.mp4`, `${'가'.repeat(65)}.mp4`],
  [`${'🎬'.repeat(90)}.mp4`, `${'🎬'.repeat(49)}.mp4`],
  [`1.${'a'.repeat(300)}`, `1.${'a'.repeat(198)}`],
])('%s is saved under a name that every system takes', (filename, saved) => {
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  downloadBlob({ blob: new Blob(), filename });
  expect(click.mock.contexts[0]).toMatchObject({ download: saved });
  click.mockRestore();
});
