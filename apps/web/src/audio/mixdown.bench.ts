import { test } from 'vitest';
import { median, printFigure, runInBrowser } from '../../testing/bench.ts';

test('two minutes of one source, whole and in pieces', async () => {
  const { whole, cut } = await runInBrowser<{ whole: number[]; cut: number[] }>(
    'audio/mixdown.bench-page.ts',
  );
  printFigure('Mix of 120 pieces, against twice that of one', median(cut), 2 * median(whole));
});
