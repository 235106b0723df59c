import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { sendFile } from './files.ts';
import { Refusal, sendJson } from './http.ts';
import { authRoutes } from './routes/auth.ts';
import { libraryRoutes } from './routes/library.ts';
import type { Routes } from './routes/route.ts';
import { accountOf } from './sessions.ts';
import type { ServiceSettings } from './settings.ts';
import { Store } from './store.ts';

const routes: Routes = { ...authRoutes, ...libraryRoutes };

/** Stands in for the service while developing: the Studio's pages, its interface and stored files. */
export async function startService(
  settings: ServiceSettings,
): Promise<{ origin: string; close(): Promise<void> }> {
  const store = new Store(settings.dataFolder);

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = URL.canParse(request.url ?? '', 'http://service')
      ? new URL(request.url ?? '', 'http://service')
      : undefined;
    if (!url) throw new Refusal(400, '주소를 읽을 수 없어요.');

    if (url.pathname.startsWith('/api/')) {
      const handler = routes[`${request.method} ${url.pathname}`];
      if (!handler) throw new Refusal(404, '아직 없는 기능이에요.');
      const body = await handler({ request, response, url, store, settings });
      sendJson(response, 200, body);
      return;
    }
    if (request.method !== 'GET' && request.method !== 'HEAD') throw new Refusal(405, 'GET 요청만 받아요.');

    if (url.pathname.startsWith('/files/')) {
      accountOf(store, request);
      // A stored file opened as a page must not act as one of ours.
      const headers = { 'Content-Security-Policy': 'sandbox', 'Cache-Control': 'private, max-age=31536000' };
      if (await sendFile(request, response, store.filesFolder, url.pathname.slice('/files/'.length), headers))
        return;
      throw new Refusal(404, '파일이 없어요.');
    }

    const assets = url.pathname.startsWith('/assets/');
    const kept = { 'Cache-Control': assets ? 'public, max-age=31536000, immutable' : 'no-cache' };
    if (await sendFile(request, response, settings.pagesFolder, url.pathname.slice(1), kept)) return;
    // Every address of the Studio is the same page, which finds its own way.
    const isPage = !assets && !/\.\w+$/.test(url.pathname);
    if (
      isPage &&
      (await sendFile(request, response, settings.pagesFolder, 'index.html', { 'Cache-Control': 'no-cache' }))
    )
      return;
    throw new Refusal(404, '페이지가 없어요.');
  }

  const server = createServer((request, response) => {
    answer(request, response).catch((error: unknown) => {
      if (!(error instanceof Refusal)) console.error(error);
      if (response.headersSent) return response.destroy();
      const refusal = error instanceof Refusal ? error : new Refusal(500, '서버에 문제가 생겼어요.');
      sendJson(response, refusal.status, { detail: refusal.message });
    });
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(settings.port, '127.0.0.1', resolve);
  });
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}
