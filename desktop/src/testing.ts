/** What tests of the local server share. */
import { createServer, type IncomingMessage, type RequestListener, request } from 'node:http';
import type { AddressInfo, Server } from 'node:net';
import { text } from 'node:stream/consumers';

export async function listen(server: Server, port = 0): Promise<number> {
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve));
  return (server.address() as AddressInfo).port;
}

export async function freePort(): Promise<number> {
  const server = createServer();
  const port = await listen(server);
  server.close();
  return port;
}

/** A service that answers as the test at hand says. */
export async function fakeService() {
  const service = {
    answer: ((_req, res) => res.end()) as RequestListener,
    origin: '',
    server: createServer(),
  };
  service.server.on('request', (req, res) => service.answer(req, res));
  service.origin = `http://127.0.0.1:${await listen(service.server)}`;
  return service;
}

export interface Question {
  method?: string;
  headers?: Record<string, string>;
  body?: string | Buffer;
}

/** One request whose target goes out exactly as written, from the local origin's own host unless the headers say else. */
export async function ask(port: number, target: string, { method = 'GET', headers, body }: Question = {}) {
  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    const question = request({
      host: '127.0.0.1',
      port,
      path: target,
      method,
      headers: { Host: `127.0.0.1:${port}`, ...headers },
      agent: false,
    });
    question.on('response', resolve);
    question.on('error', reject);
    question.end(body);
  });
  return { status: answer.statusCode, headers: answer.headers, body: await text(answer) };
}
