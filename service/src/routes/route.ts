import type { IncomingMessage, ServerResponse } from 'node:http';
import type { ServiceSettings } from '../settings.ts';
import type { Store } from '../store.ts';

export interface Call {
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
  readonly url: URL;
  readonly store: Store;
  readonly settings: ServiceSettings;
}

/** Answers with the JSON body of a success, or throws a Refusal. */
export type Handler = (call: Call) => unknown;

/** "GET /api/auth/me" → its handler. */
export type Routes = Readonly<Record<string, Handler>>;
