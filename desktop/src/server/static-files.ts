import { existsSync, statSync } from 'node:fs';
import { open } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { extname, isAbsolute, join, relative } from 'node:path';
import { pipeline } from 'node:stream/promises';

export const MIME: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.map': 'application/json',
  '.wasm': 'application/wasm',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.txt': 'text/plain; charset=utf-8',
};

/** The path that a URL path names inside `root`; none when it cannot be decoded or leads outside. */
export function safeJoin(root: string, urlPath: string): string | undefined {
  let path: string;
  try {
    path = join(root, decodeURIComponent(urlPath));
  } catch {
    return undefined;
  }
  const inside = relative(root, path);
  return inside.startsWith('..') || isAbsolute(inside) ? undefined : path;
}

/** Answers with the file that `urlPath` names inside `root`: itself, else its folder's index.html, else its name plus .html. */
export async function serveStatic(root: string, urlPath: string, res: ServerResponse): Promise<void> {
  const path = safeJoin(root, urlPath);
  if (path === undefined) {
    res.writeHead(403).end();
    return;
  }
  try {
    const file = findFile(path);
    if (file === undefined) {
      res.writeHead(404).end('Not found');
      return;
    }
    const handle = await open(file);
    res.writeHead(200, { 'Content-Type': MIME[extname(file).toLowerCase()] ?? 'application/octet-stream' });
    await pipeline(handle.createReadStream(), res);
  } catch (error) {
    // Once the head is out, the pipeline has closed the connection: a cut file must not look whole.
    if (!res.headersSent) res.writeHead(500).end(String((error as Error).message));
  }
}

function findFile(path: string): string | undefined {
  const isFolder = existsSync(path) && statSync(path).isDirectory();
  return (isFolder ? [join(path, 'index.html')] : [path, `${path}.html`]).find((file) => existsSync(file));
}
