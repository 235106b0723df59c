import { test } from 'vitest';
import { printFigure, runInBrowser } from '../../testing/bench.ts';

test('stored projects', async () => {
  const { list, open, save } = await runInBrowser<Record<'list' | 'open' | 'save', number>>(
    'storage/projects.bench-page.ts',
  );
  printFigure('The list of 50 projects of 200 clips, first time', list, 500);
  printFigure('Opening a project of 2,000 clips', open, 100);
  printFigure('Saving it', save, 100);
});
