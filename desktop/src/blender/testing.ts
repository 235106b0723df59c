/** The engine behind a server of its own, used as a page uses it. */
import { createServer } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { MemoryRuntime } from '../runtime/memory.ts';
import type { Dialogs } from '../runtime/types.ts';
import { json } from '../server/reply.ts';
import { serveStatic } from '../server/static-files.ts';
import { listen, newFolder } from '../testing.ts';
import { createEngine } from './engine.ts';
import type { publicJob } from './job.ts';
import { type Machine, THIS_MACHINE } from './machine.ts';

/**
 * Contents by file name. The order counts, as start takes the first as the model.
 */
export type Files = Record<string, string | Uint8Array>;

/** Eight vertices and six quads: x from 0 to 1, y from 0 to 2, z from 0 to 3. */
export const BOX_OBJ = [
  ...[0, 1].flatMap((x) => [0, 2].flatMap((y) => [0, 3].map((z) => `v ${x} ${y} ${z}`))),
  ...['1 2 4 3', '5 7 8 6', '1 5 6 2', '3 4 8 7', '1 3 7 5', '2 6 8 4'].map((face) => `f ${face}`),
  '',
].join('\n');

/** The jobs of the engine that answers at this origin. */
export function jobsAt(origin: string) {
  // Parses each answer as JSON, refusals included, and leaves the status for the caller to check.
  // Result files are therefore fetched without it.
  async function call(method: string, path: string, body?: RequestInit['body']) {
    const answer = await fetch(`${origin}/desktop/3d/${path}`, { method, body });
    return { status: answer.status, body: await answer.json() };
  }
  const read = async (id: string): Promise<ReturnType<typeof publicJob>> =>
    (await call('GET', `jobs/${id}`)).body;

  // Uploads one file after another. Names are encoded, so that blanks, Hangul or a slash stay
  // within one part of the path.
  async function create(files: Files): Promise<string> {
    const { id } = (await call('POST', 'jobs')).body;
    for (const [name, bytes] of Object.entries(files))
      await call('PUT', `jobs/${id}/files/${encodeURIComponent(name)}`, Buffer.from(bytes));
    return id;
  }

  /** The first file is the model. */
  async function start(files: Files, settings: object = {}): Promise<string> {
    const id = await create(files);
    // Settings come last and replace whole groups: a case with its own `export` must name the
    // format again.
    const spec = { main: Object.keys(files)[0], export: { format: 'glb' }, ...settings };
    await call('POST', `jobs/${id}/run`, JSON.stringify(spec));
    return id;
  }

  async function ended(id: string) {
    // Asks every 20 ms; `continue` leads to the wait in the loop's head. A job still new is
    // returned at once, as happens when its run was refused.
    for (; ; await wait(20)) {
      const job = await read(id);
      if (job.state === 'queued' || job.state === 'running') continue;
      // Fetches a result when called, by default the first. The path is relative to `out/`.
      const out = async (path = job.result?.files[0]) =>
        Buffer.from(await (await fetch(`${origin}/desktop/3d/jobs/${id}/out/${path}`)).arrayBuffer());
      // Log entries without their times, which differ from run to run, so that tests can compare
      // them as text.
      return { ...job, out, lines: job.log.map(({ level, msg }) => `${level}: ${msg}`) };
    }
  }

  const run = async (files: Files, settings?: object) => ended(await start(files, settings));
  return { call, read, create, start, ended, run };
}

/**
 * `env` is taken apart from the other machine parts because it is merged, not replaced. A new home
 * keeps test jobs away from the user's own, and the blank TAVO_BLENDER_EXE hides one set in the
 * shell, unless the caller names one, as the benchmark does.
 */
export async function startEngine({ env, ...machine }: Partial<Machine> = {}) {
  const home = newFolder();
  const engine = createEngine({
    ...THIS_MACHINE,
    ...machine,
    env: { ...process.env, TAVO_BLENDER_EXE: '', TAVO_3D_HOME: home, ...env },
  });
  const runtime = new MemoryRuntime();
  const dialog: Dialogs = runtime.dialog;
  const services = { json, serveStatic, dialog, shell: runtime.shell, getWin: () => undefined };
  const server = createServer((req, res) =>
    engine.handle(req, res, new URL(req.url ?? '', 'http://x'), services),
  );
  // Unreferenced, so a server left open does not keep the test process alive.
  const port = await listen(server.unref());
  return { ...jobsAt(`http://127.0.0.1:${port}`), ...services, engine, home, port };
}
