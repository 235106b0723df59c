/** What the Studio's benchmarks share: its built pages on a service of their own, and ways to measure. */
import { execFileSync } from 'node:child_process';
import { chromium, type Page } from 'playwright';
import { onTestFinished } from 'vitest';
import { median } from '../apps/web/testing/bench.ts';
import { school, type Visitor } from '../service/testing/service.ts';
import { CHROMIUM_FLAGS, findChromium } from '../tools/chromium.mjs';

export function builtSchool() {
  execFileSync(process.execPath, ['tools/build.mjs', 'frontend'], {
    env: { ...process.env, NODE_ENV: 'production' },
  });
  const port = Number(process.env.TAVO_TEST_PORT) || 31117;
  return school({ port, publicOrigin: `http://127.0.0.1:${port}`, pagesFolder: 'frontend/out' });
}

export async function pageOf({ cookie }: Visitor): Promise<Page> {
  const browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  onTestFinished(() => browser.close());
  return browser.newPage({ viewport: { width: 1440, height: 900 }, extraHTTPHeaders: { cookie } });
}

/** From the press on a link until its page, which is loaded anew, holds that element: by the page's own clock. */
export const openBy = (page: Page, link: string, sight: string) =>
  page.evaluate(
    async ([link = '', sight = '']) => {
      for (const left of document.querySelectorAll('iframe[inert]')) left.remove();
      const before = document.querySelector('iframe');
      const start = performance.now();
      document.querySelector<HTMLElement>(link)?.click();
      for (;;) {
        await new Promise(requestAnimationFrame);
        const frame = document.querySelector<HTMLIFrameElement>('iframe:not([inert])');
        if (frame !== before && frame?.contentDocument?.querySelector(sight))
          return performance.now() - start;
      }
    },
    [link, sight],
  );

export async function medianOf(times: number, measure: () => Promise<number>): Promise<number> {
  const figures: number[] = [];
  while (figures.length < times) figures.push(await measure());
  return median(figures);
}

export const timeOf = (times: number, work: () => unknown) =>
  medianOf(times, async () => {
    const start = performance.now();
    await work();
    return performance.now() - start;
  });

/** Milliseconds of script for one key, typed into the field that has the focus. */
export async function scriptPerKey(page: Page): Promise<number> {
  const protocol = await page.context().newCDPSession(page);
  await protocol.send('Performance.enable');
  const seconds = async () =>
    (await protocol.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'ScriptDuration')
      ?.value ?? Number.NaN;
  const before = await seconds();
  await page.keyboard.type('a'.repeat(50));
  return (1000 * ((await seconds()) - before)) / 50;
}
