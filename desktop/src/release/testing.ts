/** The release tools as makers run them, beside a web server on this machine. */
import { execFile, execFileSync } from 'node:child_process';
import { cpSync, readFileSync } from 'node:fs';
import { createServer } from 'node:https';
import { delimiter, join } from 'node:path';
import { serveStatic } from '../server/static-files.ts';
import { listen, newFolder, writeTree } from '../testing.ts';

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
  return { tool, site, root, resources: join(folder, 'resources') };
}
