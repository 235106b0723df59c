import { test } from 'vitest';
import { median, printFigure, runInBrowser } from '../../testing/bench.ts';

test('a film read backwards', async () => {
  const { forwards, backwards, megabytes } = await runInBrowser<{
    forwards: number[];
    backwards: number[];
    megabytes: number;
  }>('storage/rewind.bench-page.ts');
  printFigure('5 s of 1920 × 1080 with one key frame, backwards', median(backwards), 4 * median(forwards));
  console.log(`Frames kept meanwhile: ${megabytes.toFixed(0)} MB, limit 300 MB`);
});
