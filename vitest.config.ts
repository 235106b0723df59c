/*
 * Splits the test suite into three Vitest projects: tests in Node, tests inside Chromium pages,
 * and end-to-end tests. Their `groupOrder` values 0, 1 and 2 make each group wait for the one
 * before it. All three spread the same `patience`, and the end-to-end project then raises
 * `testTimeout` from 180 to 300 seconds, which works only because its own key comes after the
 * spread. `linuxOnly` is a list of exclusions, so it is empty on Linux and holds two patterns
 * elsewhere.
 */
import tailwindcss from '@tailwindcss/vite';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { toyHub } from './apps/web/testing/toy-hub.ts';
import { assembly } from './tools/assembly.ts';
import { CHROMIUM_FLAGS, findChromium, GRAPHICS_CARD_FLAGS } from './tools/chromium.mjs';
import { packageFiles } from './tools/package-files.ts';

// Generous, since a busy machine is no fault; the kinds of tests run one after the other for the same reason.
const patience = { testTimeout: 180_000, hookTimeout: 180_000, expect: { poll: { timeout: 60_000 } } };
/** They drive the shell's own layer over Chromium, which only Linux uses. */
const linuxOnly =
  process.platform === 'linux' ? [] : ['desktop/src/runtime/chromium/**', 'tests/e2e/shell.test.ts'];
/**
 * Evaluated once as the config loads, so Chromium is looked up even when only the Node tests are
 * asked for. Both browser instances use this object; the one for the graphics card spreads it and
 * builds a new `args` array, leaving the flags of the other as they are.
 */
const launchOptions = { executablePath: findChromium(), args: CHROMIUM_FLAGS };
/** Each resets the card, which all pages of its browser share. */
const withGraphicsCard = '**/*.card.browser.test.ts';

/**
 * File names decide where a test runs. For example, `apps/a/b.card.browser.test.ts` also fits the
 * Node `include`, and only the `*.browser.test.*` exclusion keeps it out there; the plain Chromium
 * instance then excludes it and the graphics card instance takes it.
 */
export default defineConfig({
  test: {
    reporters: ['default', './tools/counts.ts'],
    projects: [
      {
        plugins: [assembly()],
        test: {
          ...patience,
          name: 'node',
          sequence: { groupOrder: 0 },
          include: ['{apps,frontend,desktop,service}/**/*.test.{ts,tsx}'],
          exclude: ['**/node_modules/**', '**/out/**', '**/*.browser.test.*', ...linuxOnly],
          environment: 'node',
        },
      },
      {
        plugins: [assembly(), packageFiles(), toyHub(), tailwindcss()],
        // Found only while tests run, a package would reload them midway.
        optimizeDeps: {
          include: [
            ...[
              'mediabunny',
              '@soundtouchjs/core',
              'countries-list',
              'culori',
              'zustand',
              'zustand/middleware',
              'zustand/shallow',
            ],
            ...[
              'react',
              'react/jsx-dev-runtime',
              'react-dom',
              'react-dom/client',
              'wouter',
              'wouter/memory-location',
            ],
            ...['radix-ui', 'lucide-react', 'sonner', 'react-resizable-panels'],
            ...['class-variance-authority', 'clsx', 'tailwind-merge'],
            ...['@huggingface/transformers', 'onnxruntime-web/webgpu', '@mediapipe/tasks-vision'],
          ],
        },
        test: {
          ...patience,
          name: 'browser',
          sequence: { groupOrder: 1 },
          include: ['{apps,frontend}/**/*.browser.test.{ts,tsx}'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions }),
            instances: [
              { browser: 'chromium', exclude: [withGraphicsCard] },
              {
                browser: 'chromium',
                name: 'browser with a graphics card',
                include: [withGraphicsCard],
                provider: playwright({
                  launchOptions: { ...launchOptions, args: [...CHROMIUM_FLAGS, ...GRAPHICS_CARD_FLAGS] },
                }),
              },
            ],
          },
        },
      },
      {
        test: {
          ...patience,
          name: 'e2e',
          testTimeout: 300_000,
          // They share one browser, whose drawing is the limit.
          maxWorkers: 4,
          sequence: { groupOrder: 2 },
          include: ['tests/e2e/**/*.test.ts'],
          exclude: linuxOnly,
          globalSetup: 'tests/e2e/setup.ts',
        },
      },
    ],
  },
});
