/** Folders import one way only: each may import itself and those named before it. */
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { parseSync } from 'vite';

const LAYERS = {
  'apps/web/src': [
    'lib',
    'core',
    'actions',
    'ui',
    'model',
    'storage',
    'render',
    'audio',
    'export',
    'editor',
    'media',
    'transcription',
    'automation',
    'panels',
    'app',
  ],
  frontend: ['lib', 'app'],
  'frontend/lib': ['base', 'api', 'host', 'ui', 'account', 'chat', 'runs', 'library'],
  'service/src': [
    'base',
    'store',
    'media',
    'accounts',
    'credits',
    'library',
    'convert',
    'generate',
    'workflows',
    'messages',
    'operations',
  ],
};

let wrong = 0;
for (const [root, layers] of Object.entries(LAYERS)) {
  const layerOf = (path) => layers.indexOf(relative(root, path).split(sep)[0]);
  for (const name of readdirSync(root, { recursive: true })) {
    const file = join(root, name);
    if (!/\.tsx?$/.test(name) || /\.test\.|assembly/.test(name) || layerOf(file) < 0) continue;
    const text = readFileSync(file, 'utf8');
    const { module } = parseSync(file, text);
    const requests = [
      ...module.staticImports.map((one) => one.moduleRequest),
      ...module.staticExports.flatMap((one) => one.entries.map((entry) => entry.moduleRequest ?? [])).flat(),
      ...module.dynamicImports.map((one) => one.moduleRequest),
    ];
    for (const { start, end } of requests) {
      const target = text.slice(start + 1, end - 1);
      if (!target.startsWith('.') || layerOf(resolve(dirname(file), target)) <= layerOf(file)) continue;
      wrong++;
      console.error(`${file}:${text.slice(0, start).split('\n').length}: may not import ${target}`);
    }
  }
}
process.exitCode = wrong ? 1 : 0;
