import { spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
type Send = (method: string, params: unknown, sessionId: string) => Promise<unknown>;

/** Commands to, and events from, one page, or (without an id) Chromium itself. */
export class Session {
  readonly #events = new EventEmitter();
  readonly #send: Send;
  readonly #id: string;

  constructor(send: Send, id = '') {
    this.#send = send;
    this.#id = id;
  }

  /** Rejects when the command fails, or the page or Chromium has gone. */
  send<Name extends keyof Commands>(
    method: Name,
    params?: Commands[Name]['paramsType'][0],
  ): Promise<Commands[Name]['returnType']> {
    return this.#send(method, params, this.#id) as Promise<Commands[Name]['returnType']>;
  }

  /** For a command whose page may have gone, and whose outcome changes nothing. */
  tell<Name extends keyof Commands>(method: Name, params?: Commands[Name]['paramsType'][0]): void {
    this.send(method, params).catch(() => {});
  }

  on<Name extends keyof Events>(event: Name, listener: (params: Events[Name][0]) => void): void {
    this.#events.on(event, listener);
  }

  emit(event: string, params: unknown): void {
    this.#events.emit(event, params);
  }
}

export interface Connection {
  browser: Session;
  page(sessionId: string): Session;
  /** Resolves once Chromium has ended. */
  ended: Promise<void>;
}

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

/** Starts a Chromium of our own. Its debugging pipe carries JSON texts, each ended by a zero byte; it ends when this process does. */
export function startChromium(program: string, args: string[]): Connection {
  // In a group of its own: Ctrl+C in a terminal must reach this process alone, which then closes Chromium in order.
  const chromium = spawn(program, args, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    detached: true,
  });
  const [, , , toChromium, fromChromium] = chromium.stdio as unknown as [
    null,
    null,
    null,
    Writable,
    Readable,
  ];
  const waiting = new Map<
    number,
    { sessionId: string; resolve(result: unknown): void; reject(error: Error): void }
  >();
  let lastId = 0;

  const send: Send = (method, params, sessionId) =>
    new Promise((resolve, reject) => {
      const id = ++lastId;
      waiting.set(id, { sessionId, resolve, reject });
      toChromium.write(`${JSON.stringify({ id, method, params, sessionId: sessionId || undefined })}\0`);
    });
  const rejectAll = (reason: string, sessionId?: string) => {
    for (const [id, command] of waiting) {
      if (sessionId !== undefined && command.sessionId !== sessionId) continue;
      waiting.delete(id);
      command.reject(new Error(reason));
    }
  };

  const browser = new Session(send);
  const pages = new Map<string, Session>();
  const page = (sessionId: string) => {
    const session = pages.get(sessionId) ?? new Session(send, sessionId);
    pages.set(sessionId, session);
    return session;
  };
  browser.on('Target.detachedFromTarget', ({ sessionId }) => {
    pages.delete(sessionId);
    rejectAll('The page has gone.', sessionId);
  });

  const receive = ({ id, sessionId, method, params, result, error }: Message) => {
    if (method) (sessionId ? page(sessionId) : browser).emit(method, params);
    const command = id === undefined ? undefined : waiting.get(id);
    if (!command || id === undefined) return;
    waiting.delete(id);
    if (error) command.reject(new Error(error.message));
    else command.resolve(result);
  };
  let unread: Buffer[] = [];
  fromChromium.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      receive(JSON.parse(Buffer.concat([...unread, chunk.subarray(start, end)]).toString()));
      unread = [];
      start = end + 1;
    }
    if (start < chunk.length) unread.push(chunk.subarray(start));
  });

  const ended = new Promise<void>((resolve) => {
    const end = (reason: string) => {
      rejectAll(reason);
      resolve();
    };
    chromium.on('error', (error) => end(`Chromium could not be started: ${error.message}`));
    chromium.on('exit', () => end('Chromium has ended.'));
  });
  for (const stream of [toChromium, fromChromium]) stream.on('error', () => {}); // `ended` tells
  return { browser, page, ended };
}
