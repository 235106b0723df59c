/** A failed call: the text to show, and the HTTP status when there was a reply. */
export class ServiceError extends Error {
  readonly status?: number;
  constructor(message: string, status?: number) {
    super(message);
    if (status !== undefined) this.status = status;
  }
}

/** There was no whole answer: without a status, as the call may have been carried out. */
export class NoAnswer extends ServiceError {
  constructor() {
    super('서비스가 답하지 않았어요');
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
  /** For what the service works on for long before it answers. */
  slow?: boolean;
  /** For a deletion that would also take what has been made since the first try. */
  once?: boolean;
}

const PATIENCE_MS = 30_000;
/** What carries more, such as a picture, takes as long as its line needs. */
const QUICKLY_SENT = 100_000;

interface AccountWatch {
  /** Whether the session has become another account's, which would pay for what this page does. */
  hasNewOwner(): boolean;
  /** The service knows of no session any more. */
  onSignedOut(): void;
}

let account: AccountWatch | undefined;

export function watchAccount(watch: AccountWatch): void {
  account = watch;
}

/**
 * Gives an answer once all of it is there. One that stops halfway is given up; one that goes on coming takes as long as
 * its line needs. Its beginning is awaited for no longer only when it comes `soon`.
 */
export async function fetchWhole(address: string, init?: RequestInit, soon = false): Promise<Response> {
  // What is asked without the session is nobody's.
  const isChange = init?.method && init.method !== 'GET' && init.credentials !== 'omit';
  if (isChange && account?.hasNewOwner())
    throw new ServiceError('로그인한 계정이 바뀌었어요 — 이 창을 새로 불러와 주세요.', 401);
  const patience = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const goOn = () => {
    clearTimeout(timer);
    timer = setTimeout(() => patience.abort(), PATIENCE_MS);
  };
  if (soon) goOn();
  try {
    const response = await fetch(address, { ...init, signal: patience.signal });
    goOn();
    // Whoever asks about the session itself knows what to do.
    if (response.status === 401 && !address.startsWith('/api/auth/')) account?.onSignedOut();
    const pieces: BlobPart[] = [];
    const write = (piece: BlobPart) => {
      goOn();
      pieces.push(piece);
    };
    await response.body?.pipeTo(new WritableStream({ write })).catch((error) => {
      if (response.ok) throw error; // a refusal says enough by its status
    });
    return new Response(response.body && new Blob(pieces), response);
  } catch {
    throw new NoAnswer();
  } finally {
    clearTimeout(timer);
  }
}

async function attempt<Reply>(
  method: Method,
  path: string,
  body = '',
  { statusPrefix = '', slow = false, ...init }: CallOptions = {},
): Promise<Reply> {
  const headers = { 'Content-Type': 'application/json' };
  const request = { method, ...init, ...(body && { headers, body }) };
  try {
    const response = await fetchWhole(`/api${path}`, request, !slow && body.length < QUICKLY_SENT);
    // Whoever deleted it: a try whose answer was lost, or another computer.
    if (method === 'DELETE' && response.status === 404) return {} as Reply;
    return await checkResponse<Reply>(response, statusPrefix);
  } catch (error) {
    throw error instanceof ServiceError ? error : new NoAnswer();
  }
}

/**
 * Calls the service at the page's own origin; the session cookie goes along by itself. What only reads or deletes
 * is asked once more, unless the service refused it.
 */
export async function call<Reply = unknown>(
  method: Method,
  path: string,
  body?: object,
  { once, ...options }: CallOptions = {},
): Promise<Reply> {
  const ask = () => attempt<Reply>(method, path, body && JSON.stringify(body), options);
  if (once || !['GET', 'DELETE'].includes(method)) return ask();
  return ask().catch(async (error) => {
    if (isFinal(error)) throw error;
    await wait(500);
    return ask();
  });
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
  error instanceof NoAnswer || [502, 504].includes(statusOf(error) ?? 0);

/** Whether asking again would get the same answer. There are too many requests (429) only for a while. */
export const isFinal = (error: unknown) => (statusOf(error) ?? 500) < 500 && statusOf(error) !== 429;

/** Whether the service itself said no. */
export const isRefusal = (error: unknown) => statusOf(error) !== undefined && !isUnanswered(error);

/** What to add to the reason why a change failed: it may have been made all the same. */
export const doubtOf = (error: unknown) =>
  isUnanswered(error) ? ' — 이미 처리됐을 수 있으니, 다시 하기 전에 확인해주세요.' : '';
