/*
 * Runs the grading benchmark in a real browser and prints its figures beside fixed reference
 * numbers. Grades are timed first; then 3,000 frames are drawn in six rounds, with the memory of
 * the browser's processes read after each. A figure beyond its limit is printed and does not fail
 * the test.
 */
import { execFileSync } from 'node:child_process';
import type { Page } from 'playwright';
import { test } from 'vitest';
import { openInBrowser, printFigure } from '../../../testing/bench.ts';
import type { timeGrades } from './stages.bench-page.ts';

/** Of all the browser's processes. */
async function megabytesOf(page: Page): Promise<number> {
  const session = await page.context().browser()?.newBrowserCDPSession();
  const { processInfo = [] } = (await session?.send('SystemInfo.getProcessInfo')) ?? {};
  const sizes = execFileSync('ps', ['-o', 'rss=', '-p', processInfo.map(({ id }) => id).join()], {
    encoding: 'utf8',
  });
  return Math.round(sizes.split('\n').reduce((sum, kilobytes) => sum + Number(kilobytes), 0) / 1024);
}

test('grading frames of 1080p', () =>
  openInBrowser('empty', async (page, origin) => {
    // Repeated imports of one address share a module, so the film and scene are made once.
    const call = (code: string) =>
      page.evaluate(`import('${origin}src/render/stages/stages.bench-page.ts').then((page) => page.${code})`);
    const times = (await call('timeGrades()')) as ReturnType<typeof timeGrades>;
    printFigure('An everyday grade on one thread, beside plain JavaScript', times.everyday, 37);
    printFigure('A cube of 33 points on one thread, beside ffmpeg', times.cube, 48);
    printFigure('Sharpening on one thread', times.sharpen, 100);
    printFigure('The HSL secondary with its widest filters on one thread', times.secondary, 150);

    const sizes: number[] = [];
    for (let round = 0; round < 6; round++) {
      await call('drawFrames(500)');
      sizes.push(await megabytesOf(page));
    }
    // Growth counts from the end of the first round, which leaves out what start-up and first use
    // take.
    const growth = (sizes.at(-1) ?? 0) - (sizes[0] ?? 0);
    console.log(
      `Memory after each 500 of 3,000 graded frames: ${sizes.join(', ')} MB, limit 100 MB more, ${growth <= 100 ? 'ok' : 'GROWS'}`,
    );
  }));
