/*
 * Starts the HTTP service on the local address and shuts it down in order. Start-up takes the
 * port, opens the store, sets the jobs to the maintenance state and only then attaches the request
 * handler. One abort signal reaches the app for shutdown, and a set of running answers lets
 * closing wait for them. If a step after listening fails, the port is given back and the error
 * passed on.
 */
import { once, setMaxListeners } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { getRequestListener } from '@hono/node-server';
import { LONGEST_HEAD } from '../../desktop/src/server/longest-head.ts';
import { createApp } from './app.ts';
import type { ServiceSettings } from './base/settings.ts';
import { Jobs } from './generate/jobs.ts';
import { applyMaintenance } from './operations/maintenance.ts';
import { openStore } from './store/store.ts';

export interface Service {
  readonly origin: string;
  close(): Promise<void>;
}

/** Stands in for the service while developing: the Studio's pages, its interface and stored files. */
export async function startService(settings: ServiceSettings): Promise<Service> {
  // The port first: a second start must fail before it takes the first one's jobs for abandoned.
  const server = createServer({ maxHeaderSize: LONGEST_HEAD }).listen(settings.port, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  try {
    const store = openStore(settings);
    const jobs = new Jobs(store);
    // Comes before any request is answered, so a window still active from the last run halts the
    // jobs from the outset.
    applyMaintenance(store.db, jobs);
    const ending = new AbortController();
    // 0 lifts the limit on listeners, as many requests may listen to this one signal at once.
    setMaxListeners(0, ending.signal);
    const app = createApp({ settings: { ...settings, port }, store, jobs, signal: ending.signal });

    const answering = new Set<Promise<void>>();
    const answer = getRequestListener(app.fetch);
    server.on('request', (request, response) => {
      // The callback runs after the assignment, so answered is set by the time it removes itself.
      const answered = answer(request, response).finally(() => answering.delete(answered));
      answering.add(answered);
    });

    let closed: Promise<void> | undefined;
    async function close(): Promise<void> {
      ending.abort();
      server.close().closeAllConnections();
      // Waits for connections, jobs and answers, and goes on even if one of them fails. The
      // database closes last because the others may still use it.
      await Promise.allSettled([once(server, 'close'), jobs.close(), ...answering]);
      store.db.close();
    }
    // Repeated calls share the first one's promise, so the shutdown runs once.
    return { origin: `http://127.0.0.1:${port}`, close: () => (closed ??= close()) };
  } catch (error) {
    server.close();
    throw error;
  }
}
