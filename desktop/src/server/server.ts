import { createServer } from 'node:http';
import { join, posix } from 'node:path';
import { LOCAL_ORIGIN, PORT } from '../settings.ts';
import { type DesktopRoutes, desktopApi } from './desktop-api.ts';
import { LONGEST_HEAD } from './longest-head.ts';
import { proxyTo } from './pass-through.ts';
import { serveStatic } from './static-files.ts';

/**
 * The one origin of the window: the editor's files from `resources`, the desktop's own addresses,
 * and everything else passed through to the service. Resolves with the port once it listens.
 */
export function startServer(resources: string, routes: DesktopRoutes): Promise<number> {
  const editor = join(resources, 'editor');

  const server = createServer({ maxHeaderSize: LONGEST_HEAD }, (req, res) => {
    const url = parseTarget(req.url ?? '/');
    if (!url) res.writeHead(400).end();
    else if (/^\/editor(\/|$)/.test(url.pathname)) {
      void serveStatic(editor, url.pathname.slice('/editor'.length) || '/', res);
    } else if (url.pathname.startsWith('/desktop/')) desktopApi(routes, req, res, url);
    else proxyTo(req, res, url.pathname + url.search, isApi(url.pathname));
  });
  server.requestTimeout = 0; // an upload may take hours

  return new Promise((resolve, reject) => {
    server.on('error', reject);
    server.listen(PORT, '127.0.0.1', () => resolve(PORT));
  });
}

/** Everything that follows uses this address, never the raw target: `//host/x` and `/a/../api/x` mean what they resolve to. */
function parseTarget(target: string): URL | undefined {
  if (!URL.canParse(target, LOCAL_ORIGIN)) return undefined;
  const url = new URL(target, LOCAL_ORIGIN);
  return url.pathname.startsWith('/') ? url : undefined;
}

/** Also when written as `/%61pi/x` or `/a%2f../api/x`, which a service may read as the same. */
function isApi(pathname: string): boolean {
  const decoded = pathname.replace(/%([0-7][0-9a-f])/gi, (_, hex) =>
    String.fromCharCode(Number.parseInt(hex, 16)),
  );
  return posix.normalize(decoded).startsWith('/api/');
}
