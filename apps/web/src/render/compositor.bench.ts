/*
 * Runs the bench page in a browser and prints the median of each series, which a single slow round
 * hardly moves.
 */
import { test } from 'vitest';
import { median, printFigure, runInBrowser } from '../../testing/bench.ts';

test('one frame of film under an unchanged title', async () => {
  const { changed, unchanged } = await runInBrowser<Record<'changed' | 'unchanged', number[]>>(
    'render/compositor.bench-page.ts',
  );
  printFigure('A new film picture under a title, 1920 × 1080', median(changed), 15);
  printFigure('The same frame once more', median(unchanged), 1);
});
