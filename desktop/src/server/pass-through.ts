import http, { type IncomingMessage, type ServerResponse } from 'node:http';
import https from 'node:https';
import { pipeline } from 'node:stream';
import { LOCAL_HOST, LOCAL_ORIGIN, PORT, SERVER_ORIGIN, USUAL_PORT } from '../settings.ts';
import { offlineHtml } from './offline-page.ts';
import { json } from './reply.ts';

/** The service's longest silent work; while bytes flow, nothing is ever cut. */
const IDLE_MS = 20 * 60_000;

/** They describe one connection, not the request; accept-encoding goes too, so that answers come uncompressed. */
const NOT_FORWARDED = new Set([
  'host',
  'accept-encoding',
  'connection',
  'keep-alive',
  'proxy-authenticate',
  'proxy-authorization',
  'te',
  'trailer',
  'transfer-encoding',
  'upgrade',
]);

/** Pages know the local origin by its port. On another one they know it by this, the one header that they can read. */
const OWN_MARK = PORT === USUAL_PORT ? [] : ['Server-Timing', 'tavo-desktop'];

const service = new URL(SERVER_ORIGIN);
const client = service.protocol === 'https:' ? https : http;

/** Passes one request to the service and streams the answer back. `path` is the parsed address's path and query. */
export function proxyTo(req: IncomingMessage, res: ServerResponse, path: string, strict: boolean): void {
  const { host, origin } = req.headers;
  if (host !== LOCAL_HOST || (strict && origin !== undefined && origin !== LOCAL_ORIGIN)) {
    res.writeHead(403).end();
    return;
  }

  const forward = client.request({
    hostname: service.hostname.replace(/^\[|\]$/g, ''),
    port: service.port,
    method: req.method,
    path,
    headers: forwardedHeaders(req),
    timeout: IDLE_MS,
  });
  forward.on('timeout', () => forward.destroy(Object.assign(new Error('timeout'), { code: 'ETIMEDOUT' })));
  forward.on('response', (answer) => {
    try {
      res.writeHead(answer.statusCode ?? 502, [...answer.rawHeaders, ...(wantsHtml(req) ? OWN_MARK : [])]);
    } catch {
      res.destroy(); // Node reads some heads that it refuses to write: they may not end the application
      return;
    }
    pipeline(answer, res, () => {}); // when one side fails, the other is closed
  });
  forward.on('error', (error: NodeJS.ErrnoException) => {
    if (!res.headersSent) replyUnreachable(req, res, error.code ?? error.message);
  });
  res.on('close', () => {
    if (!res.writableFinished) forward.destroy();
  });
  req.pipe(forward); // not a pipeline: that would close the page's connection before it hears of a failure
  // What the page still sends is read and dropped: it looks for the answer only when all is sent.
  forward.on('close', () => req.resume()); // after the pipe's own listener, which pauses the request
}

function forwardedHeaders(req: IncomingMessage): string[] {
  const headers = ['Host', service.host];
  for (let i = 0; i < req.rawHeaders.length; i += 2) {
    const [name = '', value = ''] = req.rawHeaders.slice(i, i + 2);
    if (!NOT_FORWARDED.has(name.toLowerCase())) headers.push(name, value);
  }
  // A body of unknown length is framed anew; without this, Node would send a DELETE's body unframed.
  if (req.headers['transfer-encoding']) headers.push('Transfer-Encoding', 'chunked');
  return headers;
}

/** Whether the request is a page navigation. */
export function wantsHtml(req: IncomingMessage): boolean {
  return req.method === 'GET' && (req.headers.accept ?? '').includes('text/html');
}

function replyUnreachable(req: IncomingMessage, res: ServerResponse, detail: string): void {
  if (wantsHtml(req)) {
    res.writeHead(503, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' });
    res.end(offlineHtml(detail));
  } else {
    json(res, 502, { detail: `서버에 연결하지 못했습니다 — 네트워크를 확인해주세요. (${detail})` });
  }
}
