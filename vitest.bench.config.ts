import { defineConfig } from 'vitest/config';
import { assembly } from './tools/assembly.ts';

/** Benchmarks run one after the other, so that none slows another down. */
export default defineConfig({
  plugins: [assembly()],
  test: {
    include: ['{apps,frontend,desktop,service,tests}/**/*.bench.ts'],
    environment: 'node',
    fileParallelism: false,
    testTimeout: 600_000,
    reporters: ['verbose'],
  },
});
