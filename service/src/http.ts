/*
 * Reads JSON bodies and writes JSON answers on Node's plain HTTP objects. What readJson cannot
 * accept is thrown as a Refusal carrying the status to answer with.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';

/** A refusal that the caller reads as `{"detail": …}`. */
export class Refusal extends Error {
  readonly status: number;
  constructor(status: number, detail: string) {
    super(detail);
    this.status = status;
  }
}

const BODY_LIMIT = 100 * 1024 * 1024;

export function sendJson(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Cache-Control': 'no-store',
  });
  response.end(JSON.stringify(body));
}

/** The request's JSON object; a form post from another site cannot carry this content type. */
export async function readJson(request: IncomingMessage): Promise<Readonly<Record<string, unknown>>> {
  if (!/^application\/json\b/i.test(request.headers['content-type'] ?? ''))
    throw new Refusal(415, 'JSON 요청만 받아요.');
  const chunks: Buffer[] = [];
  let size = 0;
  // Counted while it arrives, so a body over the limit is given up before it is held whole.
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > BODY_LIMIT) throw new Refusal(413, '파일이 너무 커요 — 100MB까지 보낼 수 있어요.');
    chunks.push(chunk);
  }
  let body: unknown;
  try {
    // Chunks are joined before decoding, because a letter of several bytes may be split between
    // two of them.
    body = JSON.parse(Buffer.concat(chunks).toString('utf8'));
  } catch {
    throw new Refusal(400, '요청을 읽을 수 없어요.');
  }
  // typeof also says 'object' for null and for arrays.
  if (typeof body !== 'object' || body === null || Array.isArray(body))
    throw new Refusal(400, '요청을 읽을 수 없어요.');
  return body as Record<string, unknown>;
}

/**
 * A missing key and a value of another type both read as the empty string.
 */
export function textOf(body: Readonly<Record<string, unknown>>, key: string): string {
  const value = body[key];
  return typeof value === 'string' ? value : '';
}
