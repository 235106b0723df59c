/** Builds the editor, the Studio and the shell, then lays the editor into the application's resources. */
import { cpSync, rmSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
const workspaces = ['apps/web', 'frontend', 'desktop', 'service'];
await Promise.all(
  workspaces.map((folder) => build({ configFile: `${folder}/vite.config.ts`, logLevel: 'warn' })),
);
rmSync('desktop/resources/editor', { recursive: true, force: true });
cpSync('apps/web/out', 'desktop/resources/editor', { recursive: true });
