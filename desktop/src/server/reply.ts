import type { ServerResponse } from 'node:http';

export function json(res: ServerResponse, code: number, obj: unknown): void {
  res.writeHead(code, { 'Content-Type': 'application/json' });
  res.end(JSON.stringify(obj));
}

/** A failure that knows the status it is answered with. */
export class Refusal extends Error {
  readonly code: number;

  constructor(code: number, detail: string) {
    super(detail);
    this.code = code;
  }
}

export function messageOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  return 'code' in error && error.code === 'ENOSPC'
    ? '디스크 공간이 부족합니다'
    : error.message || String(error);
}

export function replyFailure(res: ServerResponse, error: unknown): void {
  if (res.headersSent) return;
  json(res, error instanceof Refusal ? error.code : 500, { detail: messageOf(error) });
}
