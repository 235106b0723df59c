import { type ChildProcess, spawn } from 'node:child_process';
import { createWriteStream, existsSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join, resolve, sep } from 'node:path';
import type { Readable } from 'node:stream';
import type { Installation } from './installation.ts';
import { ageOf, CANCELED, type ModelJob, pushLog } from './job.ts';
import { exePath, type Machine } from './machine.ts';
import { readLine } from './ops-messages.ts';

/** A large model's bake takes far less: a run that reaches it is stuck. */
const JOB_TIMEOUT_MS = 10_800_000;
const SCRIPT_FAILED = 3;

export interface RunnerParts {
  machine: Machine;
  checkExe: Installation['checkExe'];
  opsDir: string;
  /** The application is ending. */
  isShutDown(): boolean;
}

/** Takes a queued job to its end. What it throws is the job's failure. */
export async function runJob(job: ModelJob, { machine, checkExe, opsDir, isShutDown }: RunnerParts) {
  const { exe, source } = exePath(machine);
  const { ok, version } = await checkExe(exe);
  if (!ok) throw new Error('Blender 가 설치돼 있지 않습니다 — 3D 탭의 [엔진 설치]를 먼저 눌러 주세요');
  // From here to the start nothing is awaited: a cancel in between would find no process to kill.
  if (job.state === 'canceled' || isShutDown()) return;
  job.state = 'running';
  job.step = 'start';
  pushLog(job, 'info', `Blender ${version} (${source === 'env' ? 'TAVO_BLENDER_EXE' : '앱이 설치한 것'})`);

  const settings = join(job.dir, 'job.json');
  const folders = { in_dir: join(job.dir, 'in'), out_dir: join(job.dir, 'out') };
  writeFileSync(settings, JSON.stringify({ ...job.spec, ...folders }, null, 2));
  const script = join(opsDir, 'tavo_ops.py');
  if (!existsSync(script)) throw new Error(`작업 스크립트가 없습니다: ${script}`);

  job.proc = startBlender(machine, resolve(exe), script, settings);
  const limit = setTimeout(() => {
    pushLog(job, 'error', '3시간이 지나 작업을 멈췄습니다');
    killTree(machine, job.proc);
  }, JOB_TIMEOUT_MS);
  const exitCode = await follow(job, job.proc);
  clearTimeout(limit);
  conclude(job, exitCode);
}

function startBlender({ platform, env }: Machine, exe: string, script: string, settings: string) {
  const isWindows = platform === 'win32';
  // A system's own Blender takes the first Python on the path for its own, which may be one without its packages.
  const path = isWindows ? {} : { PATH: [dirname(exe), env.PATH].join(delimiter) };
  const args = ['-b', '--factory-startup', '--python-exit-code', String(SCRIPT_FAILED), '--python', script];
  return spawn(exe, [...args, '--', settings], {
    cwd: dirname(settings),
    env: { ...env, ...path, PYTHONHOME: '', PYTHONPATH: '', PYTHONUTF8: '1' },
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: true,
    // A process group of its own, to be killed as one.
    detached: !isWindows,
  });
}

/** Reads all that Blender prints, and gives its exit code: none after a signal. */
async function follow(job: ModelJob, blender: ChildProcess): Promise<number | null> {
  const logFile = createWriteStream(join(job.dir, 'blender.log'));
  const logClosed = new Promise<void>((closed) => logFile.on('close', closed));
  logFile.on('error', () => {}); // the job needs no log file
  for (const output of [blender.stdout, blender.stderr])
    eachLine(output, (line) => {
      logFile.write(`${line}\n`);
      readLine(job, line);
    });
  blender.on('error', ({ message }) => {
    job.error = `Blender 를 실행하지 못했습니다: ${message}`;
  });
  const exitCode = await new Promise<number | null>((ended) => blender.on('close', ended));
  logFile.end();
  await logClosed;
  return exitCode;
}

function eachLine(stream: Readable | null, onLine: (line: string) => void): void {
  let rest = '';
  stream?.setEncoding('utf8');
  stream?.on('data', (text: string) => {
    const lines = (rest + text).split(/\r?\n/);
    rest = lines.pop() ?? '';
    for (const line of lines) onLine(line);
  });
  stream?.on('end', () => rest && onLine(rest));
}

function conclude(job: ModelJob, exitCode: number | null): void {
  if (job.state === 'canceled') {
    pushLog(job, 'warn', CANCELED);
    return;
  }
  const out = join(job.dir, 'out');
  const isResult = (path: string) => path.startsWith(out + sep) && existsSync(path);
  const files = job.result?.files.filter((file) => isResult(resolve(out, file))) ?? [];
  if (exitCode === 0 && job.result && files.length > 0) {
    job.result.files = files;
    job.state = 'done';
    job.step = 'done';
    job.pct = 100;
    pushLog(job, 'info', `끝 — 결과 파일 ${files.length}개 · ${ageOf(job)}초`);
    return;
  }
  job.state = 'error';
  job.error ||=
    exitCode === SCRIPT_FAILED
      ? '작업 스크립트에서 오류가 났습니다 — 기록을 확인해 주세요'
      : `Blender 가 비정상 종료했습니다 (코드 ${exitCode})`;
  pushLog(job, 'error', `종료 코드 ${exitCode}`);
}

export function killTree({ platform, run }: Machine, blender: ChildProcess | null): void {
  if (!blender?.pid || blender.exitCode !== null || blender.signalCode !== null) return;
  if (platform === 'win32') {
    run('taskkill', ['/PID', String(blender.pid), '/T', '/F'], 0).catch(() => {});
    return;
  }
  try {
    process.kill(-blender.pid, 'SIGKILL');
  } catch {
    // It has just ended by itself.
  }
}
