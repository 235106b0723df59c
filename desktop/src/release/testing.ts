/** The release tools as makers run them, beside a web server on this machine. */
import { execFile, execFileSync, spawn } from 'node:child_process';
import { cpSync, existsSync, readFileSync, symlinkSync } from 'node:fs';
import { createServer } from 'node:https';
import { delimiter, join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { extractAll } from '@electron/asar';
import { findProgram } from '../../../tools/chromium.mjs';
import { serveStatic } from '../server/static-files.ts';
import { freePort, listen, newFolder, writeTree } from '../testing.ts';

/** Builds the shell as a release does, apart from the one that runs here. */
export function buildShell(service: string): string {
  const built = newFolder();
  const vite = [
    'node_modules/vite/bin/vite.js',
    'build',
    'desktop',
    '--outDir',
    built,
    '--logLevel',
    'error',
  ];
  execFileSync(process.execPath, vite, { env: { ...process.env, TAVO_PUBLIC_SERVER: service } });
  return built;
}

/** `built` is the shell's build folder. The tools work on a copy of it, with resources of their own beside it. */
export async function openWorkshop(built: string) {
  const folder = writeTree(newFolder(), {
    'package.json': '{ "type": "module" }',
    'bin/ssh': '#!/bin/sh\nfor command; do :; done\nunset TAVO_SITE\nexec sh -c "$command"',
    'bin/scp': `#!/bin/sh\nshift 3\ncp "$1" "$2" "\${3#*:}"\n[ -z "$DAMAGE" ] || echo >> "\${3#*:}editor.tgz"`,
  });
  cpSync(built, join(folder, 'out'), { recursive: true });
  const [key, cert] = [join(folder, 'key.pem'), join(folder, 'cert.pem')];
  const name = ['-subj', '/CN=localhost', '-addext', 'subjectAltName=DNS:localhost'];
  const request = ['req', '-x509', '-newkey', 'rsa:2048', '-nodes', '-keyout', key, '-out', cert, ...name];
  execFileSync('openssl', request, { stdio: 'ignore' });

  const root = join(folder, 'server');
  const webServer = createServer({ key: readFileSync(key), cert: readFileSync(cert) }, (req, res) =>
    serveStatic(join(root, 'web'), req.url ?? '', res),
  );
  const site = `https://localhost:${await listen(webServer.unref())}`;
  const settings = {
    ...process.env,
    NODE_ENV: 'production',
    PATH: join(folder, 'bin') + delimiter + process.env.PATH,
    NODE_EXTRA_CA_CERTS: cert,
    TAVO_SITE: site,
    TAVO_EDITOR_ROOT: root,
  };

  function tool(script: string, args: string[] = [], env: NodeJS.ProcessEnv = {}) {
    const line = [join(folder, 'out', `${script}.js`), ...args];
    return new Promise<{ code: unknown; said: string }>((resolve) =>
      execFile(process.execPath, line, { env: { ...settings, ...env } }, (error, output, complaints) =>
        resolve({ code: error?.code ?? 0, said: output + complaints }),
      ),
    );
  }

  /** Packs the application around an empty stand-in for Electron's program, and gives the folder of its resources. */
  async function pack(env: NodeJS.ProcessEnv) {
    const parts = ['package.json', 'electron-builder.cjs', 'resources/blender-ops', 'resources/icon.png'];
    for (const part of [...parts, 'resources/icon.ico'])
      cpSync(join('desktop', part), join(folder, part), { recursive: true });
    const packages = join(folder, 'node_modules');
    copyPackages(Object.keys(readPackage(folder).dependencies), packages);
    symlinkSync(resolve('node_modules/electron-builder'), join(packages, 'electron-builder'));
    const program = ['electron', 'version', 'LICENSE', 'resources/default', 'locales/ko.pak'];
    const electron = writeTree(newFolder(), Object.fromEntries(program.map((file) => [file, ''])));
    const options = ['--linux', '--dir', `-c.electronDist=${electron}`];
    const packed = await tool('package-application', options, env);
    return { ...packed, resources: join(folder, 'dist/linux-unpacked/resources') };
  }
  return { tool, pack, site, root, resources: join(folder, 'resources') };
}

const readPackage = (folder: string) => JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));

/** With all that they need, as an installation would lay them. */
function copyPackages(names: string[], to: string): void {
  for (const name of names.filter((name) => !existsSync(join(to, name)))) {
    cpSync(join('node_modules', name), join(to, name), { recursive: true });
    copyPackages(Object.keys(readPackage(join(to, name)).dependencies ?? {}), to);
  }
}

/** Starts a packed application in a stand-in for Electron; `said` grows by what its window and its updater ask for. */
export async function startPacked(resources: string) {
  const unpacked = newFolder();
  extractAll(join(resources, 'app.asar'), unpacked);
  const electron = join(unpacked, 'node_modules/electron/index.js');
  cpSync(join(import.meta.dirname, 'electron-stand-in.cjs'), electron);
  const port = await freePort();
  const application = spawn(process.execPath, [electron, resources], {
    stdio: ['ignore', 'pipe', 'inherit'],
    env: {
      ...process.env,
      TAVO_PORT: String(port),
      TAVO_SERVER: '',
      TAVO_USER_DATA: newFolder(),
      TAVO_3D_HOME: newFolder(),
      TAVO_BLENDER_EXE: findProgram('blender'),
      APPIMAGE: electron, // without it, no update is looked for on Linux
    },
  });
  const said: object[] = [];
  createInterface(application.stdout).on('line', (line) => {
    if (line.startsWith('{')) said.push(JSON.parse(line));
  });
  return { origin: `http://127.0.0.1:${port}`, unpacked, said, end: () => void application.kill() };
}
