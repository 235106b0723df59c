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

export const messageOf = (error: unknown): string =>
  (error instanceof Error && error.message) || String(error);

export function replyFailure(res: ServerResponse, error: unknown): void {
  if (res.headersSent) return;
  json(res, error instanceof Refusal ? error.code : 500, { detail: messageOf(error) });
}
