import type { IncomingMessage, ServerResponse } from 'node:http';
import { downloadState } from '../runtime/downloads.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../settings.ts';
import { json } from './reply.ts';

/** What answers the desktop's own addresses. Each writes its whole reply. */
export interface DesktopRoutes {
  authStart(mode: string | null): void;
  authReturn(res: ServerResponse): void;
  authFinish(url: URL, res: ServerResponse): void;
  copyFile(url: URL, res: ServerResponse): void;
  freeSpace(res: ServerResponse): void;
  models(req: IncomingMessage, res: ServerResponse, url: URL): void;
}

/** Only our own pages may reach this machine: a foreign one would carry its own origin, or another host. */
function desktopGuard({ headers }: IncomingMessage): boolean {
  return headers.host === LOCAL_HOST && (headers.origin ?? LOCAL_ORIGIN) === LOCAL_ORIGIN;
}

export function desktopApi(routes: DesktopRoutes, req: IncomingMessage, res: ServerResponse, url: URL): void {
  const route = `${req.method} ${url.pathname}`;
  if (!desktopGuard(req)) json(res, 403, { detail: 'forbidden' });
  else if (route === 'POST /desktop/auth/start') {
    routes.authStart(url.searchParams.get('mode'));
    json(res, 200, { ok: true });
  } else if (route === 'GET /desktop/auth/return') routes.authReturn(res);
  else if (route === 'GET /desktop/auth/finish') routes.authFinish(url, res);
  else if (route === 'POST /desktop/copy-file') routes.copyFile(url, res);
  else if (route === 'GET /desktop/free-space') routes.freeSpace(res);
  else if (route === 'GET /desktop/download')
    json(res, 200, { state: downloadState(url.searchParams.get('url') ?? '') });
  else if (url.pathname.startsWith('/desktop/3d/')) routes.models(req, res, url);
  else json(res, 404, { detail: 'not found' });
}
