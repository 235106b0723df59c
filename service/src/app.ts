/*
 * Assembles the HTTP application from the routes of every area. A request first passes the check
 * of its host and origin, then, under `/api`, the maintenance gate and the body limit, and only
 * then reaches a route. Hono tries handlers in the order they were added, so the catch-alls must
 * stay behind the addresses they would otherwise swallow. Failures anywhere are thrown and become
 * one JSON reply in `onError`.
 */
import { extname, resolve } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import { Hono, type MiddlewareHandler } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { isWrite, type Route, requireAccount } from './accounts/access.ts';
import { accountRoutes } from './accounts/routes.ts';
import { callerOf } from './accounts/sessions.ts';
import { refusalOf, refuse } from './base/refusal.ts';
import type { ServiceSettings } from './base/settings.ts';
import { convertRoutes } from './convert/routes.ts';
import { creditRoutes } from './credits/routes.ts';
import { MODELS } from './generate/catalog.ts';
import { modelExamples } from './generate/examples.ts';
import type { Jobs } from './generate/jobs.ts';
import { generateRoutes } from './generate/routes.ts';
import { libraryRoutes } from './library/routes.ts';
import { sendFile } from './library/send-file.ts';
import { typeOf } from './media/types.ts';
import { messageRoutes } from './messages/routes.ts';
import { maintenanceGate } from './operations/maintenance.ts';
import { operationRoutes } from './operations/routes.ts';
import type { Store } from './store/store.ts';
import { workflowRoutes } from './workflows/routes.ts';

const BODY_LIMIT = 100 * 1024 * 1024;

interface Parts {
  /** With the port that it has really got. */
  readonly settings: ServiceSettings;
  readonly store: Store;
  readonly jobs: Jobs;
  /** Fires when the service ends. */
  readonly signal: AbortSignal;
}

/** Every address of the service: its interface, stored files and the Studio's pages. */
export function createApp({ settings, store, jobs, signal }: Parts): Hono {
  const { db, files } = store;
  const app = new Hono();
  app.onError((error, http) => {
    const { status, message } = refusalOf(error);
    // Writes under `/api/tools/` report failure as `ok: false` with `error`; everything else uses
    // `detail`.
    const isConversion = isWrite(http) && http.req.path.startsWith('/api/tools/');
    return http.json(isConversion ? { ok: false, error: message } : { detail: message }, status, {
      'Cache-Control': 'no-store',
    });
  });
  // Added before any route, so a foreign request is refused before its body is read or anything is
  // changed.
  app.use(ownCallersOnly(settings));

  app.use('/api/*', maintenanceGate(db));
  app.use(
    '/api/*',
    bodyLimit({
      maxSize: BODY_LIMIT,
      onError: () => refuse(413, '파일이 너무 커요 — 100MB까지 보낼 수 있어요.'),
    }),
  );
  mount(app, store, [
    ...accountRoutes(db, settings),
    ...creditRoutes(db, MODELS),
    ...libraryRoutes(store),
    ...convertRoutes(store, signal),
    ...generateRoutes(db, jobs),
    ...workflowRoutes(store),
    ...messageRoutes(store),
    ...operationRoutes(db, jobs, settings),
  ]);

  app.get('/files/:name', (http) => {
    const caller = callerOf(db, http);
    // Someone who opens a file's address in a browser without being signed in is led to the
    // Studio; an image tag or a script, which does not ask for HTML, goes on to `requireAccount`
    // instead.
    if (!caller && http.req.header('Accept')?.includes('text/html')) return http.redirect('/studio/');
    requireAccount(caller);
    return sendFile(http, files.pathOf(http.req.param('name')));
  });

  const exampleNamed = modelExamples(files, signal);
  app.get('/model-examples/:name', async (http) => {
    const name = http.req.param('name');
    // `??` refuses only a missing example; one that is found goes out with the type of its
    // extension and may be cached for an hour.
    const bytes = (await exampleNamed(name)) ?? refuse(404, '파일이 없어요.');
    return http.body(new Uint8Array(bytes), 200, {
      'Content-Type': typeOf(extname(name).slice(1)),
      'Cache-Control': 'max-age=3600',
    });
  });

  // Must come last, because its `*` handlers match every address.
  servePages(app, resolve(settings.pagesFolder));
  return app;
}

/** A foreign page would carry its own origin, or its own host name that it has pointed at this machine. */
function ownCallersOnly({ port, publicOrigin }: ServiceSettings): MiddlewareHandler {
  // Compared literally with the Host header, port included, so `port` must be the one in use and
  // not the 0 that asks for a free one. With port 8000, `localhost:8000` passes and any other name
  // is refused, even for reading.
  const hosts = [`127.0.0.1:${port}`, `localhost:${port}`];
  const origins = [publicOrigin, ...hosts.map((host) => `http://${host}`)];
  return (http, next) => {
    // A request without an Origin counts as our own, since browsers leave the header out of many
    // plain reads and other programs rarely send it. Only writes are held to the list.
    const origin = http.req.header('Origin') ?? publicOrigin;
    if (!hosts.includes(http.req.header('Host') ?? '') || (isWrite(http) && !origins.includes(origin)))
      refuse(403, '다른 사이트에서 온 요청은 받지 않아요.');
    http.header('X-Content-Type-Options', 'nosniff');
    return next();
  };
}

function mount(app: Hono, { db, files }: Store, routes: readonly Route[]): void {
  for (const { address, answer } of routes) {
    // `GET /users` splits into the method `GET` and the path `/users`, which is then served as
    // `/api/users`.
    const [method = '', path] = address.split(' ');
    app.on(method, `/api${path}`, async (http) => {
      const reply = await answer(db, http);
      // Sweeps once the answer to a write is complete; an answer that throws skips it.
      if (isWrite(http)) files.sweep();
      // A route that sends a file or stream returns its own Response, which passes untouched. One
      // that returns nothing still gives the caller valid JSON, `{}`.
      return reply instanceof Response ? reply : http.json(reply ?? {}, 200, { 'Cache-Control': 'no-store' });
    });
  }
  // Without this an unknown API address would fall through to the pages and could be answered with
  // HTML.
  app.all('/api/*', () => refuse(404, '그런 기능은 없어요.'));
}

function servePages(app: Hono, root: string): void {
  const isAsset = (path: string) => path.startsWith('/assets/');
  const page = serveStatic({ root, path: 'index.html' });
  app.get(
    '*',
    (http, next) => {
      // Assets are kept for a year without asking again, so changed content needs a new file name.
      // Pages are checked each time and so can point to the new names.
      http.header(
        'Cache-Control',
        isAsset(http.req.path) ? 'public, max-age=31536000, immutable' : 'no-cache',
      );
      return next();
    },
    serveStatic({ root }),
    // Every address of the Studio is the same page, which finds its own way.
    (http, next) => (isAsset(http.req.path) || extname(http.req.path) ? next() : page(http, next)),
  );
  // Reached by writes and by reads that found no file: a path under `/assets/` or with an
  // extension gets a 404 rather than the Studio's page.
  app.all('*', (http) =>
    isWrite(http) ? refuse(405, 'GET 요청만 받아요.') : refuse(404, '페이지가 없어요.'),
  );
}
