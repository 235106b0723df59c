import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { notices } from '../tools/notices.ts';

export default defineConfig({
  root: import.meta.dirname,
  // Settings of the build that end up in the pages, for everyone to read.
  envPrefix: 'TAVO_PUBLIC_',
  plugins: [notices(import.meta.dirname), react(), tailwindcss()],
  build: { outDir: 'out', sourcemap: true },
  server: {
    port: 5173,
    strictPort: true,
    host: '127.0.0.1',
    proxy: { '/editor': { target: 'http://127.0.0.1:5174', ws: true } },
  },
});
