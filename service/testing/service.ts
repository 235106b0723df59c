import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import type { Generation, GenerationJob } from '../src/base/records.ts';
import type { ServiceSettings } from '../src/base/settings.ts';
import { startService } from '../src/server.ts';

export const PUBLIC_ORIGIN = 'http://127.0.0.1:42117';
export const PASSWORD = '12345678';

export function scratchFolder(): string {
  const made = mkdtempSync(join(tmpdir(), 'tavo-service-'));
  onTestFinished(() => rmSync(made, { recursive: true, force: true }));
  return made;
}

/** A browser with its cookie. Calls are written "POST /auth/login", below /api. */
export class Visitor {
  origin: string;
  cookie = '';

  constructor(origin: string) {
    this.origin = origin;
  }

  /** Any address of the service, also one that begins with the public origin. */
  async open(address: string, { headers, ...init }: RequestInit = {}): Promise<Response> {
    const response = await fetch(this.origin + address.replace(PUBLIC_ORIGIN, ''), {
      redirect: 'manual',
      ...init,
      // The service lets go of an idle line, just as a test that has stood still to make a film would use it again.
      headers: { cookie: this.cookie, connection: 'close', ...headers },
    });
    this.cookie = response.headers.get('set-cookie')?.split(';')[0] ?? this.cookie;
    return response;
  }

  ask(call: string, body?: object): Promise<Response> {
    const [method, path] = call.split(' ');
    const json = { body: JSON.stringify(body), headers: { 'Content-Type': 'application/json' } };
    return this.open(`/api${path}`, { method, ...(body instanceof FormData ? { body } : body && json) });
  }

  async status(call: string, body?: object): Promise<number> {
    return (await this.ask(call, body)).status;
  }

  /** The reply of a call that must succeed. */
  async does(call: string, body?: object) {
    const response = await this.ask(call, body);
    const reply = await response.json();
    if (!response.ok) throw new Error(`${call}: ${response.status} ${JSON.stringify(reply)}`);
    return reply;
  }

  async bytes(address = ''): Promise<Buffer> {
    const response = await this.open(address);
    expect(response.status).toBe(200);
    return Buffer.from(await response.arrayBuffer());
  }

  /** Starts a job and follows it to its end. */
  async generate(model_id: string, params: object, more: object = {}): Promise<Required<GenerationJob>> {
    const { job_id } = await this.does('POST /generate/jobs', { model_id, params, ...more });
    const read = () => this.does(`GET /generate/jobs/${job_id}`);
    await expect.poll(async () => (await read()).state, { timeout: 50_000 }).toMatch(/done|failed/);
    return read();
  }

  items(query = ''): Promise<Generation[]> {
    return this.does(`GET /generations?${query}`);
  }

  async balance(): Promise<number> {
    return (await this.does('GET /credits/balance')).balance;
  }
}

/** A service of the test's own, without accounts. */
export async function emptyService(settings: Partial<ServiceSettings> = {}) {
  const pagesFolder = scratchFolder();
  const { dataFolder = scratchFolder() } = settings;
  writeFileSync(join(pagesFolder, 'index.html'), 'studio');
  const service = await startService({
    port: 0,
    pagesFolder,
    publicOrigin: PUBLIC_ORIGIN,
    ...settings,
    dataFolder,
  });
  onTestFinished(service.close);
  return {
    ...service,
    dataFolder,
    stranger: () => new Visitor(service.origin),
    filesOnDisk: () => ['files', 'work'].flatMap((folder) => readdirSync(join(dataFolder, folder))),
  };
}

/** A service with its operator "boss" and the user "kim", both signed in. */
export async function school(settings: Partial<ServiceSettings> = {}) {
  const service = await emptyService(settings);
  const boss = service.stranger();
  await boss.does('POST /auth/bootstrap', { user_id: 'boss', password: PASSWORD });
  async function enrol(user_id: string, more: object = {}): Promise<Visitor> {
    const visitor = service.stranger();
    await boss.does('POST /users', { user_id, password: PASSWORD, ...more });
    await visitor.does('POST /auth/login', { user_id, password: PASSWORD });
    return visitor;
  }
  return { ...service, boss, kim: await enrol('kim', { nickname: '김' }), enrol };
}
