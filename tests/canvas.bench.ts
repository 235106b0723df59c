import type { Page } from 'playwright';
import { test } from 'vitest';
import { median, printFigure } from '../apps/web/testing/bench.ts';
import { builtSchool, medianOf, openBy, pageOf, scriptPerKey } from './studio-bench.ts';

const CARDS = 40;
const FRAMES = 90;

/** One event a frame. Gives the median time between frames, and that of the event's handling and React's work. */
async function perform(page: Page, gesture: 'Dragging' | 'Panning' | 'Zooming') {
  const board = page.frameLocator('iframe:visible').getByRole('region', { name: '캔버스' });
  const { frames, scripts } = await board.evaluate(
    async (element, { gesture, count }) => {
      const target = (gesture === 'Dragging' && element.querySelector('[data-node=n10]')) || element;
      const at = (step: number) => ({ bubbles: true, clientX: 300 + step, clientY: 300 + step });
      const [frames, scripts]: [number[], number[]] = [[], []];
      if (gesture !== 'Zooming') target.dispatchEvent(new PointerEvent('pointerdown', at(0)));
      for (let step = 0; step < count; step++) {
        const start = performance.now();
        target.dispatchEvent(
          gesture === 'Zooming'
            ? new WheelEvent('wheel', { ...at(0), deltaY: step < count / 2 ? -8 : 8 })
            : new PointerEvent('pointermove', at(step)),
        );
        await Promise.resolve();
        scripts.push(performance.now() - start);
        await new Promise(requestAnimationFrame);
        frames.push(performance.now() - start);
      }
      target.dispatchEvent(new PointerEvent('pointerup', at(count)));
      return { frames, scripts };
    },
    { gesture, count: FRAMES },
  );
  printFigure(`${gesture} among ${CARDS} cards, a frame`, median(frames), 17);
  printFigure(`${gesture}, script for a frame`, median(scripts), 4);
}

const openWorkflow = (page: Page, id: string) => openBy(page, `a[href$="wf=${id}"]`, '[data-node]');

test('the Canvas', async () => {
  const { boss, origin } = await builtSchool();
  const nodes = Array.from({ length: CARDS }, (_, index) => ({
    id: `n${index + 1}`,
    type: 'image',
    prompt: `그림 ${index}`,
    params: index % 8 ? { ref_images: [`{{n${index}.output}}`] } : {},
    pos: { x: 260 * (index % 8), y: 360 * Math.floor(index / 8) },
  }));
  const outputs: Record<string, string | undefined> = {};
  for (const { id, prompt } of nodes)
    [outputs[id]] = (await boss.generate('sample-image', { prompt })).outputs;
  const large = await boss.does('POST /workflows', { name: '큰 것', graph: { nodes }, outputs });
  const small = await boss.does('POST /workflows', { name: '작은 것', graph: { nodes: nodes.slice(0, 1) } });

  const page = await pageOf(boss);
  await page.goto(`${origin}/studio/canvas`);
  await page.getByRole('link', { name: '큰 것' }).waitFor();
  const opening = await medianOf(5, async () => {
    await openWorkflow(page, small.id);
    return openWorkflow(page, large.id);
  });
  printFigure(`A workflow of ${CARDS} cards opens`, opening, 400);

  const frame = page.frameLocator('iframe:visible');
  for (let press = 0; press < 5; press++) await frame.getByTitle('줌 아웃').click();
  await frame
    .locator('[data-node] img')
    .evaluateAll((pictures: HTMLImageElement[]) =>
      Promise.all(pictures.map((picture) => Object.assign(picture, { loading: 'eager' }).decode())),
    );
  for (const gesture of ['Zooming', 'Panning', 'Dragging'] as const) await perform(page, gesture);
  await frame.getByRole('textbox', { name: '프롬프트' }).click();
  printFigure('Script for a key in a prompt', await scriptPerKey(page), 8);
});
