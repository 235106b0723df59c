/*
 * Prints what masks cost in a real browser. The first benchmark lets the page time its own frames
 * and compares medians; the second opens the page, shows the drawn mask and drags a handle with
 * mouse input while it reads the browser's script time.
 */
import { test } from 'vitest';
import { median, openInBrowser, printFigure, runInBrowser } from '../../../../testing/bench.ts';
import type { FrameTimes } from './masks.bench-page.tsx';

const PAGE = 'panels/preview/masks/masks.bench-page.tsx';
const MOVES = 60;

test('a film of 1080p under a soft ellipse, beside the same frames without it', async () => {
  const { plain, masked, plainMoving, maskedMoving } = await runInBrowser<FrameTimes>(PAGE);
  // The number beside it comes from the plain frames of the same run, so it follows the speed of
  // the machine.
  printFigure('A new film picture under a mask', median(masked), 2 * median(plain));
  printFigure('The same while the clip moves', median(maskedMoving), 2 * median(plainMoving));
});

test('dragging a point of a drawn mask of 200', () =>
  openInBrowser('empty', async (page, origin) => {
    // Passed as text, so that the browser resolves the import against the served origin.
    await page.evaluate(
      `import(${JSON.stringify(`${origin}src/${PAGE}`)}).then((page) => page.showPenMask())`,
    );
    const { x = 0, y = 0 } = (await page.locator('[data-mask-handles] button').last().boundingBox()) ?? {};
    const session = await page.context().newCDPSession(page);
    await session.send('Performance.enable', { timeDomain: 'threadTicks' });
    const readScriptTime = async () => {
      const { metrics } = await session.send('Performance.getMetrics');
      // ScriptDuration is a running total in seconds, so callers subtract two readings; the factor
      // makes milliseconds.
      return 1000 * (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? Number.NaN);
    };
    await page.mouse.move(x + 9, y + 9);
    await page.mouse.down();
    const times: number[] = [];
    for (let move = 1; move <= MOVES; move++) {
      const before = await readScriptTime();
      await page.mouse.move(x - 3 * move, y - move);
      // The first callback runs before its frame is painted; the second comes a frame later, when
      // the move has been drawn.
      await page.evaluate(
        'new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))',
      );
      times.push((await readScriptTime()) - before);
    }
    printFigure('Script for one move of the point, until it is drawn', median(times), 8);
  }));
