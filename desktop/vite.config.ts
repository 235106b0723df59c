import { build, defineConfig, type UserConfig } from 'vite';

const forNode = (input: string[], emptyOutDir: boolean): UserConfig => ({
  root: import.meta.dirname,
  // A release is built with the address of the service that its users have.
  define: { 'process.env.TAVO_PUBLIC_SERVER': JSON.stringify(process.env.TAVO_PUBLIC_SERVER ?? '') },
  build: {
    ssr: true,
    target: 'node20',
    outDir: 'out',
    emptyOutDir,
    rolldownOptions: { input, external: ['electron'] },
  },
});

/** Each is built by itself into one file: the installer travels to the web server alone. */
const RELEASE_TOOLS = ['assemble', 'package-application', 'publish-editor-web', 'editor-web-install'];

export default defineConfig({
  ...forNode(['src/main.ts'], true),
  plugins: [
    {
      name: 'release-tools',
      async writeBundle({ dir }) {
        for (const name of RELEASE_TOOLS) {
          const config = forNode([`src/release/${name}.ts`], false);
          await build({
            ...config,
            configFile: false,
            logLevel: 'warn',
            build: { ...config.build, outDir: dir },
          });
        }
      },
    },
  ],
});
