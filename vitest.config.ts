import tailwindcss from '@tailwindcss/vite';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { assembly } from './tools/assembly.ts';
import { CHROMIUM_FLAGS, findChromium } from './tools/chromium.mjs';

const launchOptions = { executablePath: findChromium(), args: CHROMIUM_FLAGS };

export default defineConfig({
  test: {
    reporters: ['default', './tools/counts.ts'],
    projects: [
      {
        plugins: [assembly()],
        test: {
          name: 'node',
          include: ['{apps,frontend,desktop,service}/**/*.test.{ts,tsx}'],
          exclude: ['**/node_modules/**', '**/out/**', '**/*.browser.test.*'],
          environment: 'node',
        },
      },
      {
        plugins: [assembly(), tailwindcss()],
        // Found only while tests run, a package would reload them midway.
        optimizeDeps: {
          include: [
            ...['mediabunny', '@soundtouchjs/core', 'culori', 'zustand', 'zustand/middleware'],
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
          ],
        },
        test: {
          name: 'browser',
          include: ['{apps,frontend}/**/*.browser.test.{ts,tsx}'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          name: 'e2e',
          include: ['tests/e2e/**/*.test.ts'],
          globalSetup: 'tests/e2e/setup.ts',
          testTimeout: 30_000,
        },
      },
    ],
  },
});
