import { defineConfig } from 'vite';

export default defineConfig({
  root: import.meta.dirname,
  build: {
    ssr: true,
    target: 'node20',
    outDir: 'out',
    rolldownOptions: { input: ['src/main.ts', 'src/media/picture-worker.js'] },
  },
});
