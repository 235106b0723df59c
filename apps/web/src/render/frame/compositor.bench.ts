/*
 * Runs the bench page in a browser and prints the medians for a changed, a captured and an
 * unchanged frame.
 */
import { test } from 'vitest';
import { median, printFigure, runInBrowser } from '../../../testing/bench.ts';

test('one frame of film under an unchanged title', async () => {
  const { changed, unchanged, read, captured } = await runInBrowser<Record<string, number[]>>(
    'render/frame/compositor.bench-page.ts',
  );
  printFigure('A new film picture under a title, 1920 × 1080', median(changed ?? []), 15);
  printFigure('A new one for an encoder', median(captured ?? []), 15);
  // An unchanged draw also pays for its readback, so that is added to the 1: a median read of 2
  // gives 3.
  printFigure(
    'The same frame once more, beside reading its pixel',
    median(unchanged ?? []),
    1 + median(read ?? []),
  );
});
