import { execFileSync } from 'node:child_process';
import { chromium, type Page } from 'playwright';
import { preview } from 'vite';
import { test } from 'vitest';
import { CHROMIUM_FLAGS, findChromium } from '../../../../tools/chromium.mjs';
import { median, printFigure } from '../../testing/bench.ts';

const TIMES = 7;

/** From the request of a page until what the user came for is there. */
async function timeOpening(page: Page, address: string, sight: string): Promise<number> {
  const times: number[] = [];
  for (let index = 0; index < TIMES; index++) {
    await page.goto('about:blank');
    const start = performance.now();
    await page.goto(address, { waitUntil: 'commit' });
    await page.waitForFunction((selector) => document.querySelector(selector), sight);
    times.push(performance.now() - start);
  }
  return median(times);
}

test('pages open', async () => {
  const env = { ...process.env, NODE_ENV: 'production' };
  execFileSync(process.execPath, ['tools/build.mjs', 'apps/web'], { env });
  const server = await preview({ configFile: 'apps/web/vite.config.ts', preview: { port: 0 } });
  const browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  try {
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
    const pages = server.resolvedUrls?.local[0] ?? '';
    await page.goto(`${pages}editor`);
    await page.waitForURL(/p=/);
    const project = page.url();
    printFigure('The list of projects', await timeOpening(page, `${pages}projects`, 'main a'), 500);
    printFigure(
      'A project, ready to edit',
      await timeOpening(page, project, '[aria-label="Timeline"]'),
      1000,
    );
  } finally {
    await browser.close();
    await server.close();
  }
});
