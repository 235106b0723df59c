import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { assembly } from '../../tools/assembly.ts';
import { notices } from '../../tools/notices.ts';
import { packageFiles } from '../../tools/package-files.ts';

/** Every route is the same page: copies index.html to the other names. */
const routes: Plugin = {
  name: 'routes',
  enforce: 'post',
  configureServer(server) {
    // The development server answers 404 to the base path without its last slash.
    server.middlewares.use((request, _response, next) => {
      if (request.url === '/editor') request.url = '/editor/';
      next();
    });
  },
  generateBundle(_options, bundle) {
    const page = bundle['index.html'];
    if (page?.type !== 'asset') throw new Error('index.html is missing');
    for (const fileName of ['projects/index.html', 'editor/index.html', 'import/index.html', '404.html']) {
      this.emitFile({ type: 'asset', fileName, source: page.source });
    }
  },
};

export default defineConfig({
  root: import.meta.dirname,
  base: '/editor/',
  // Settings of the build that end up in the pages, for everyone to read.
  envPrefix: 'TAVO_PUBLIC_',
  plugins: [assembly(), packageFiles(), notices(import.meta.dirname), react(), tailwindcss(), routes],
  worker: { format: 'es', plugins: () => [assembly()] },
  // Only a worker imports it; found late, it would reload the page in the middle of the tool's work.
  optimizeDeps: { include: ['onnxruntime-web/webgpu'] },
  // The pages come from this machine: a large script costs no waiting.
  build: { outDir: 'out', assetsDir: '_next/static', sourcemap: true, chunkSizeWarningLimit: 2000 },
  server: { port: 5174, strictPort: true, host: '127.0.0.1' },
});
