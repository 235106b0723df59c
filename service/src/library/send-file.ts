import { extname } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import type { Context } from 'hono';
import { refuse } from '../base/refusal.ts';
import { typeOf } from '../media/types.ts';

/** Sends a file of a library, whole or the range asked for. */
export async function sendFile(http: Context, path: string | undefined): Promise<Response> {
  const response = path && (await serveStatic({ path })(http, async () => {}));
  if (!response) return refuse(404, '파일이 없어요.');
  response.headers.set('Content-Type', typeOf(extname(path).slice(1)));
  response.headers.set('Accept-Ranges', 'bytes');
  response.headers.set('Cache-Control', 'private, max-age=31536000');
  // Opened as a page, it runs no script. It keeps its origin: the browser's player asks for it anew, with the cookie.
  response.headers.set('Content-Security-Policy', 'sandbox allow-same-origin');
  return response;
}
