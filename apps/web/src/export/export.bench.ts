import { test } from 'vitest';
import { median, printFigure, runInBrowser } from '../../testing/bench.ts';
import type { ExportTimes } from './export.bench-page.ts';

test('ten seconds of cut film with a picture and a title', async () => {
  const { bare, composed, graded } = await runInBrowser<ExportTimes>('export/export.bench-page.ts');
  const yardstick = median(bare);
  console.log(
    `Decoding and encoding alone: ${yardstick.toFixed(0)} ms; the export takes ${(median(composed) / yardstick).toFixed(1)} times as long`,
  );
  printFigure('Export of 10 s, 1920 × 1080', median(composed), 4 * yardstick);
  const times = (median(graded) / yardstick).toFixed(1);
  printFigure(
    `With every film clip graded (${times} times), beside ffmpeg's 4.4`,
    median(graded),
    4.4 * yardstick,
  );
});
