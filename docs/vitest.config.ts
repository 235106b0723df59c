import { defineConfig } from 'vitest/config';

/** The README's pictures are taken in the application that the end-to-end tests start. */
export default defineConfig({
  test: { include: ['docs/screenshots.ts'], globalSetup: 'tests/e2e/setup.ts', testTimeout: 300_000 },
});
