import type { Page } from 'playwright';
import { it } from 'vitest';
import { openInBrowser, printFigure } from '../../../testing/bench.ts';

const CLIPS = 2000;
const FRAMES = 120;
const SCRIPT_LIMIT_MS = 8;
/** 60 a second, and a little for the timer's own unsteadiness. */
const FRAME_LIMIT_MS = 17;

/** What a hand does in one frame, in the page. */
const HANDS = {
  Play: () => {},
  Drag: (frame: number) => {
    const move = { clientX: 400 + 4 * frame, clientY: 300 + frame, buttons: 1, bubbles: true };
    document.dispatchEvent(new MouseEvent('mousemove', move));
  },
  Zoom: (frame: number) => {
    // Twenty times farther away within a second, and back again.
    const turn = { deltaY: frame < 60 ? 15 : -15, ctrlKey: true, bubbles: true, cancelable: true };
    document.querySelector('[data-track-id]')?.dispatchEvent(new WheelEvent('wheel', turn));
  },
};

async function measure(page: Page, name: keyof typeof HANDS): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const readScript = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return (metrics.find((one) => one.name === 'ScriptDuration')?.value ?? 0) * 1000;
  };
  const before = await readScript();
  const frames: number[] = await page.evaluate(`(async () => {
    const act = ${HANDS[name]};
    const next = () => new Promise(requestAnimationFrame);
    const frames = [];
    let last = await next();
    for (let frame = 0; frame < ${FRAMES}; frame++) {
      act(frame);
      const now = await next();
      frames.push(now - last);
      last = now;
    }
    return frames;
  })()`);
  const script = ((await readScript()) - before) / FRAMES;
  const slow = frames.toSorted((a, b) => a - b)[Math.floor(0.95 * FRAMES)] ?? Number.NaN;
  printFigure(`${name}: script per frame`, script, SCRIPT_LIMIT_MS);
  printFigure(`${name}: 95 of 100 frames within`, slow, FRAME_LIMIT_MS);
}

it.each([
  ['apart', false],
  ['with a transition on every cut', true],
])(`${CLIPS} clips %s at 60 frames a second`, (_name, hasTransitions) =>
  openInBrowser('empty', async (page, origin) => {
    const module = `${origin}src/panels/timeline/timeline.bench-page.tsx`;
    await page.evaluate(`import('${module}').then((page) => page.showTimeline(${CLIPS}, ${hasTransitions}))`);
    await page.getByLabel('Timeline', { exact: true }).waitFor();
    await page.waitForTimeout(1000);

    await page.keyboard.press('Space');
    await measure(page, 'Play');
    await page.keyboard.press('Space');

    await page.getByRole('button', { name: 'main 2', exact: true }).hover();
    await page.mouse.down();
    await measure(page, 'Drag');
    await page.keyboard.press('Escape');
    await page.mouse.up();

    await measure(page, 'Zoom');
  }),
);
