import { existsSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import type { AppWindow, Dialogs, SystemShell } from '../runtime/types.ts';
import { type json, Refusal, replyFailure } from '../server/reply.ts';
import type { serveStatic } from '../server/static-files.ts';
import { sweepOld } from '../system/files.ts';
import { createInstallation } from './installation.ts';
import { type ModelJob, publicJob } from './job.ts';
import { bad } from './job-spec.ts';
import { createJobs } from './jobs.ts';
import { type Machine, roots } from './machine.ts';
import { runJob } from './runner.ts';
import { saveJob } from './save.ts';
import { receiveFile } from './upload.ts';

const LONGEST_SETTINGS = 65_536;

/** What the 3D engine reaches of the desktop, handed over with each request. */
export interface ShellServices {
  json: typeof json;
  serveStatic: typeof serveStatic;
  dialog: Dialogs;
  shell: SystemShell;
  getWin(): AppWindow | undefined;
}

interface JobRequest extends ShellServices {
  req: IncomingMessage;
  res: ServerResponse;
  /** What stands for the star in the route's name, still encoded. */
  rest: string;
}

/** The 3D engine as the shell sees it: the addresses below `/desktop/3d/`, and what it does at start and end. */
export function createEngine(machine: Machine) {
  let opsDir = join(import.meta.dirname, '../../resources/blender-ops');
  const installation = createInstallation(machine);
  const { checkExe, startInstall } = installation;
  const jobs = createJobs(
    machine,
    (job): Promise<void> => runJob(job, { machine, checkExe, opsDir, isShutDown: jobs.isShutDown }),
  );

  const routes: Record<string, () => unknown> = {
    'GET /status': async () => ({ ...(await installation.status()), jobs: jobs.load() }),
    'POST /install': startInstall,
    'POST /jobs': () => ({ id: jobs.createJob().id }),
  };

  /** Below `/jobs/ID`. Each gives the JSON of its answer, or answers by itself. */
  const jobRoutes: Record<string, (job: ModelJob, request: JobRequest) => unknown> = {
    'GET /': publicJob,
    async 'DELETE /'(job) {
      await jobs.discardJob(job);
      return { ok: true };
    },
    'PUT /files/*': (job, { req, rest }) => receiveFile(job, decodeName(rest), bodyOf(req)),
    async 'POST /run'(job, { req }) {
      jobs.startJob(job, await readJson(req));
      return publicJob(job);
    },
    'POST /cancel'(job) {
      jobs.cancelJob(job);
      return publicJob(job);
    },
    'POST /save': (job, { dialog, getWin }) => saveJob(job, dialog, getWin()),
    'POST /reveal'({ saved }, { shell }) {
      if (!existsSync(saved)) throw new Refusal(404, '저장한 파일이 없습니다');
      shell.showItemInFolder(saved);
      return { ok: true };
    },
    'GET /out/*': ({ dir }, { serveStatic, rest, res }) => serveStatic(join(dir, 'out'), rest, res),
  };

  function answer(req: IncomingMessage, res: ServerResponse, url: URL, services: ShellServices): unknown {
    const path = url.pathname.replace(/\/+$/, '').slice('/desktop/3d'.length);
    const [, id, action = '', rest = ''] = /^\/jobs\/([^/]+)(?:\/([^/]*)(?:\/(.+))?)?$/.exec(path) ?? [];
    if (id === undefined) return (routes[`${req.method} ${path}`] ?? notFound)();
    const job = jobs.getJob(id);
    const route = jobRoutes[`${req.method} /${action}${rest && '/*'}`] ?? notFound;
    return route(job, { ...services, req, res, rest });
  }

  async function handle(req: IncomingMessage, res: ServerResponse, url: URL, services: ShellServices) {
    try {
      const body = await answer(req, res, url, services);
      if (!res.headersSent) services.json(res, 200, body);
    } catch (error) {
      // Nobody reads on in a body that was given up halfway.
      if (req.readableDidRead && !req.complete) res.shouldKeepAlive = false;
      replyFailure(res, error);
    }
  }

  return {
    handle,
    setOpsDir(folder: string): void {
      opsDir = folder;
    },
    cleanupOld: () => sweepOld(roots(machine).jobs),
    shutdown: jobs.shutdown,
  };
}

function notFound(): never {
  throw new Refusal(404, 'not found');
}

/** Giving it up leaves the connection open for the answer that says why. */
const bodyOf = (req: IncomingMessage) => req.iterator({ destroyOnReturn: false });

function decodeName(encoded: string): string {
  try {
    return decodeURIComponent(encoded);
  } catch {
    throw bad('파일 이름이 올바르지 않습니다');
  }
}

async function readJson(req: IncomingMessage): Promise<unknown> {
  let text = '';
  for await (const piece of bodyOf(req.setEncoding('utf8'))) {
    text += piece;
    if (text.length > LONGEST_SETTINGS) throw bad('요청이 너무 큽니다');
  }
  try {
    return JSON.parse(text || '{}');
  } catch {
    throw bad('JSON 형식이 아닙니다');
  }
}
