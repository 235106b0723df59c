/** A failed call: the text to show, and the HTTP status when there was a reply. */
export class ServiceError extends Error {
  readonly status?: number;
  constructor(message: string, status?: number) {
    super(message);
    if (status !== undefined) this.status = status;
  }
}

async function checkResponse<Reply>(response: Response): Promise<Reply> {
  if (response.ok) return response.json();
  const body = await response.json().catch(() => undefined);
  throw new ServiceError(String(body?.detail || response.status), response.status);
}

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

/** Calls the service at the page's own origin; the session cookie goes along by itself. */
export async function call<Reply = unknown>(method: Method, path: string, body?: object): Promise<Reply> {
  const response = await fetch(`/api${path}`, {
    method,
    ...(body && { headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }),
  });
  return checkResponse<Reply>(response);
}

export const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** What a page shows for a failure of any kind. */
export const messageOf = (error: unknown, otherwise: string): string =>
  (error instanceof Error && error.message) || otherwise;
