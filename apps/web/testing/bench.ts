import { chromium, type Page } from 'playwright';
import { createServer } from 'vite';
import { CHROMIUM_FLAGS, findChromium } from '../../../tools/chromium.mjs';

/** One line for each figure, beside what a person would still call quick. */
export function printFigure(name: string, milliseconds: number, limit: number): void {
  const verdict = milliseconds <= limit ? 'ok' : 'TOO SLOW';
  console.log(`${name}: ${milliseconds.toFixed(1)} ms, limit ${Math.round(limit)} ms, ${verdict}`);
}

export const median = (values: readonly number[]): number =>
  values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN;

/** Opens a page of the development server in the real browser, with all packages as users get them. */
export async function openInBrowser<Result>(
  path: string,
  use: (page: Page, origin: string) => Promise<Result>,
): Promise<Result> {
  const { NODE_ENV } = process.env;
  process.env.NODE_ENV = 'production';
  const server = await createServer({
    configFile: new URL('../vite.config.ts', import.meta.url).pathname,
    // Apart from that of a development server, whose packages are others.
    cacheDir: new URL('../node_modules/.vite-bench', import.meta.url).pathname,
    logLevel: 'error',
    server: { port: 0, strictPort: false, hmr: false },
  });
  const browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_FLAGS });
  try {
    await server.listen();
    const origin = server.resolvedUrls?.local[0] ?? '';
    const page = await browser.newPage();
    page.on('pageerror', (error) => console.error(error));
    await page.route('**/empty', (route) =>
      route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }),
    );
    await page.goto(new URL(path, origin).href);
    return await use(page, origin);
  } finally {
    await browser.close();
    await server.close();
    process.env.NODE_ENV = NODE_ENV;
  }
}

/** Runs the default export of a module below `src/` in the real browser and gives back what it returns. */
export const runInBrowser = <Result>(modulePath: string): Promise<Result> =>
  openInBrowser('empty', async (page, origin) => {
    const run = `import(${JSON.stringify(`${origin}src/${modulePath}`)}).then((module) => module.default())`;
    return (await page.evaluate(run)) as Result;
  });
