/*
 * Serves files from a folder over HTTP, whole or as one byte range, and maps media types to file
 * extensions. `sendFile` resolves the name, checks that it is a regular file below the folder, and
 * only then writes headers and streams the bytes. Until that point nothing has been sent, so a
 * caller that gets false can still answer in its own way.
 */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, resolve, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';

/** What a library holds, by extension. */
const MEDIA_TYPES: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
  mp4: 'video/mp4',
  webm: 'video/webm',
  mov: 'video/quicktime',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  m4a: 'audio/mp4',
  flac: 'audio/flac',
};

/**
 * Wider than `MEDIA_TYPES` because pages and their assets are sent too; `mediaExtensionOf` doesn't
 * look here, so 'text/html' gives it no extension.
 */
const TYPES: Readonly<Record<string, string>> = {
  ...MEDIA_TYPES,
  html: 'text/html; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  css: 'text/css; charset=utf-8',
  json: 'application/json; charset=utf-8',
  map: 'application/json; charset=utf-8',
  svg: 'image/svg+xml',
  ico: 'image/x-icon',
  woff2: 'font/woff2',
  wasm: 'application/wasm',
};

/** The extension for a medium, or nothing for any other type. */
export const mediaExtensionOf = (type: string): string | undefined =>
  Object.keys(MEDIA_TYPES).find((extension) => MEDIA_TYPES[extension] === type);

/** The first and last byte that a Range header asks for, or nothing for the whole file. */
function rangeOf(header: string | undefined, size: number): [number, number] | undefined {
  // Matches a single range; a list such as `bytes=0-1,5-6` doesn't match and gets the whole file.
  const match = /^bytes=(\d*)-(\d*)$/.exec(header ?? '');
  if (!match || (!match[1] && !match[2])) return undefined;
  // Without a first number the second counts from the end: `bytes=-500` of 2000 bytes starts at
  // 1500.
  const start = match[1] ? Number(match[1]) : Math.max(0, size - Number(match[2]));
  // An end beyond the file is cut to its last byte: `bytes=100-9999` of 2000 bytes ends at 1999.
  const end = match[1] && match[2] ? Math.min(Number(match[2]), size - 1) : size - 1;
  return start <= end ? [start, end] : undefined;
}

/** Sends a file below `folder`; answers false when there is none. */
export async function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  folder: string,
  name: string,
  headers: Readonly<Record<string, string>> = {},
): Promise<boolean> {
  const root = resolve(folder);
  const file = resolve(root, `./${name}`);
  // The separator matters: without it, a sibling folder whose name merely begins with that of
  // `root` would pass.
  if (!file.startsWith(root + sep)) return false;
  const info = await stat(file).catch(() => undefined);
  if (!info?.isFile()) return false;
  const range = rangeOf(request.headers.range, info.size);
  const [start, end] = range ?? [0, info.size - 1];
  response.writeHead(range ? 206 : 200, {
    'Content-Type': TYPES[extname(file).slice(1).toLowerCase()] ?? 'application/octet-stream',
    'Content-Length': info.size === 0 ? 0 : end - start + 1,
    'Accept-Ranges': 'bytes',
    'X-Content-Type-Options': 'nosniff',
    ...(range && { 'Content-Range': `bytes ${start}-${end}/${info.size}` }),
    ...headers,
  });
  // An empty file has an `end` of -1, which `createReadStream` can't take, so it ends here like a
  // HEAD request. Once the headers are out the status can't change, so a failed read cuts the
  // connection.
  if (request.method === 'HEAD' || info.size === 0) response.end();
  else await pipeline(createReadStream(file, { start, end }), response).catch(() => response.destroy());
  return true;
}
