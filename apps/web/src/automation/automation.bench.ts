import { test } from 'vitest';
import { printFigure, runInBrowser } from '../../testing/bench.ts';
import type { Figures } from './automation.bench-page.ts';

test('tools that edit for the user', async () => {
  const figures = await runInBrowser<Figures>('automation/automation.bench-page.ts');
  printFigure('Choosing shorts in two hours of speech', figures.highlights, 300);
  printFigure('Cutting 1,000 pauses out of a clip with 500 keyframes', figures.pauses, 500);
  printFigure('Inserting 3,000 captions', figures.captions, 500);
  printFigure(
    'Splitting 20 s of full HD by colours, beside 1.5 decodings',
    figures.split,
    1.5 * figures.decode,
  );
  printFigure('Its longest task (0 when under 50 ms)', figures.longestTask, 100);
});
