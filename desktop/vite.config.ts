import { defineConfig } from 'vite';

export default defineConfig({
  root: import.meta.dirname,
  // A release is built with the address of the service that its users have.
  define: { 'process.env.TAVO_PUBLIC_SERVER': JSON.stringify(process.env.TAVO_PUBLIC_SERVER ?? '') },
  build: {
    ssr: true,
    target: 'node20',
    outDir: 'out',
    rolldownOptions: { input: ['src/main.ts'], external: ['electron'] },
  },
});
