/** The rooms of the house, and who may import whom. Tests and benchmarks may reach everywhere. */
import { readdirSync, readFileSync } from 'node:fs';
import { posix, sep } from 'node:path';
import { parseSync } from 'vite';

/** The pieces ship apart. Each takes of another, or of the tools, only through its doors. */
const PIECES = ['apps/web/src', 'frontend/lib', 'frontend/app', 'service/src', 'desktop/src'];
const DOORS = {
  'frontend/app/': 'frontend/lib/',
  'frontend/lib/host/editor.ts': 'apps/web/src/lib/host-contract.ts',
  'service/src/base/records.ts': 'frontend/lib/api/records.ts',
  'service/src/server.ts': 'desktop/src/server/longest-head.ts',
  'desktop/src/runtime/': 'tools/chromium.mjs',
  'desktop/src/blender/installation.ts': 'tools/rename.mjs',
  'desktop/src/release/': 'tools/lay-editor.mjs',
  'desktop/src/server/': 'desktop/resources/',
  'desktop/src/server/offline-page.ts': 'apps/web/src/ui/palette.css',
};

/** Everything that lies in these folders, in order: each imports itself and those before it. "*" is any loose file. */
const ROOMS = {
  'apps/web/src':
    'lib core actions ui model storage render audio export editor media transcription automation panels app',
  'frontend/lib': 'base api host ui account chat runs library',
  'frontend/app/gen': 'rules state views *',
  'frontend/app/work': 'rules state views *',
  'service/src': 'base store media accounts credits library convert generate workflows messages operations *',
  'desktop/src': 'settings.ts system runtime server file-copy blender * release',
};

/** No folder in here imports another. */
const PAGES = 'frontend/app';

/** The name by which a path lies in a folder, and whether that is a folder again. */
function placeIn(folder, path) {
  const [name, below] = path.startsWith(`${folder}/`) ? path.slice(folder.length + 1).split('/') : [];
  return { name, isFolder: below !== undefined };
}

function rankIn(folder, path) {
  const rooms = ROOMS[folder].split(' ');
  const { name, isFolder } = placeIn(folder, path);
  return rooms.indexOf(name && !isFolder && !rooms.includes(name) ? '*' : name);
}

const housesOf = (file) => Object.keys(ROOMS).filter((folder) => placeIn(folder, file).name);

function mayImport(piece, file, target) {
  if (!placeIn(piece, target).name)
    return Object.entries(DOORS).some(([from, to]) => file.startsWith(from) && target.startsWith(to));
  const page = placeIn(PAGES, file);
  if (page.isFolder && placeIn(PAGES, target).name !== page.name) return false;
  return housesOf(file).every((folder) => rankIn(folder, target) <= rankIn(folder, file));
}

function importsOf(file) {
  const text = readFileSync(file, 'utf8');
  const { module } = parseSync(file, text);
  return [
    ...module.staticImports.map((one) => one.moduleRequest),
    ...module.staticExports.flatMap((one) => one.entries.flatMap((entry) => entry.moduleRequest ?? [])),
    ...module.dynamicImports.map((one) => one.moduleRequest),
  ]
    .map(({ start, end }) => ({
      path: text.slice(start + 1, end - 1),
      line: text.slice(0, start).split('\n').length,
    }))
    .filter(({ path }) => path.startsWith('.'));
}

function complain(what) {
  console.error(what);
  process.exitCode = 1;
}

for (const piece of PIECES)
  for (const name of readdirSync(piece, { recursive: true })) {
    const file = `${piece}/${name.replaceAll(sep, '/')}`;
    if (!/\.tsx?$/.test(file) || /\.(test|bench|bench-page|d)\.|\/testing\.ts$|\/core\/assembly\//.test(file))
      continue;
    if (housesOf(file).some((folder) => rankIn(folder, file) < 0)) complain(`${file}: lies in no known room`);
    for (const { path, line } of importsOf(file))
      if (!mayImport(piece, file, posix.join(posix.dirname(file), path)))
        complain(`${file}:${line}: may not import ${path}`);
  }
