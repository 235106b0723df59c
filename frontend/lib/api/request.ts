/** A failed call: the text to show, and the HTTP status when there was a reply. */
export class ServiceError extends Error {
  readonly status?: number;
  constructor(message: string, status?: number) {
    super(message);
    if (status !== undefined) this.status = status;
  }
}

async function checkResponse<Reply>(response: Response, statusPrefix: string): Promise<Reply> {
  if (response.ok) return response.json();
  const body = await response.json().catch(() => undefined);
  throw new ServiceError(String(body?.detail || statusPrefix + response.status), response.status);
}

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

interface CallOptions {
  /** Stands before the status when a failure has no text of its own. */
  statusPrefix?: string;
  credentials?: 'omit';
}

/** Calls the service at the page's own origin; the session cookie goes along by itself. */
export async function call<Reply = unknown>(
  method: Method,
  path: string,
  body?: object,
  { statusPrefix = '', ...init }: CallOptions = {},
): Promise<Reply> {
  const response = await fetch(`/api${path}`, {
    method,
    ...init,
    ...(body && { headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }),
  });
  return checkResponse<Reply>(response, statusPrefix);
}

/** For what only the operator's console asks: a GET, or with a body a POST, unless a method is named. */
export const adminFetch = <Reply = unknown>(
  path: string,
  body?: object,
  method: Method = body ? 'POST' : 'GET',
) => call<Reply>(method, path.replace(/^\/api/, ''), body, { statusPrefix: 'HTTP ' });

export const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** What a page shows for a failure of any kind. */
export const messageOf = (error: unknown, otherwise: string): string =>
  (error instanceof Error && error.message) || otherwise;

/** For the end of a sentence of ours that says what failed. */
export const reasonOf = (error: unknown) => messageOf(error, '알 수 없는 오류');

/** Nothing when the service gave no answer. */
export const statusOf = (error: unknown) => (error instanceof ServiceError ? error.status : undefined);

/**
 * Whether there was no answer, or only that of a gateway which lost the line (502) or the patience (504). The call may
 * have been carried out and paid for: nobody may offer to repeat it.
 */
export const isUnanswered = (error: unknown) =>
  error instanceof TypeError || [502, 504].includes(statusOf(error) ?? 0);

/** Whether the service itself said no. */
export const isRefusal = (error: unknown) => statusOf(error) !== undefined && !isUnanswered(error);
