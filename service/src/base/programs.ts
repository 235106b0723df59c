import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { delimiter, join } from 'node:path';
import { Refusal, refuse } from './refusal.ts';
import { MINUTE } from './time.ts';

export type Program =
  'ffmpeg' | 'ffprobe' | 'qpdf' | 'pdfinfo' | 'pdftoppm' | 'pdftotext' | 'pdfimages' | 'heif-convert';

const TIME_LIMIT = 15 * MINUTE;
/** A tiny file can ask for a week of silence, or for one large picture on each of its many pages. */
const SPACE_LIMIT = 1024 ** 3;
const SPACE_CHECK_MS = 250;

/** A folder of its own for one piece of work, and the word to stop it. */
export interface Workplace {
  readonly folder: string;
  readonly signal: AbortSignal;
}

/** What a program wrote. One that succeeds can still complain. */
interface Said {
  readonly printed: string;
  readonly complaints: string;
}

/** The program ran and gave up; the message is what it said. */
export class ProgramFailure extends Error {}

export const isInstalled = (program: Program): boolean =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .some((folder) => existsSync(join(folder, process.platform === 'win32' ? `${program}.exe` : program)));

async function isOverfull(folder: string): Promise<boolean> {
  const entries = await Promise.all((await readdir(folder)).map((name) => stat(join(folder, name))));
  return entries.reduce((sum, { size }) => sum + size, 0) > SPACE_LIMIT;
}

/** Runs a program in the workplace. Arguments are ours, never a caller's text. */
export function runProgram(
  program: Program,
  args: readonly string[],
  { folder, signal }: Workplace,
): Promise<Said> {
  if (!isInstalled(program)) {
    const name = program.startsWith('pdf') ? `poppler(${program})` : program;
    refuse(503, `서버에 ${name} 프로그램이 없어 이 작업을 할 수 없어요.`);
  }
  return new Promise((resolve, reject) => {
    const options = {
      cwd: folder,
      signal,
      timeout: TIME_LIMIT,
      killSignal: 'SIGKILL',
      maxBuffer: 2 ** 25,
      windowsHide: true,
    } as const;
    let overfull = false;
    const watch = setInterval(async () => {
      if (await isOverfull(folder).catch(() => false)) {
        overfull = true;
        child.kill('SIGKILL');
      }
    }, SPACE_CHECK_MS);
    const child = execFile(program, args, options, (error, printed, complaints) => {
      clearInterval(watch);
      if (!error) resolve({ printed, complaints });
      else if (overfull) reject(new Refusal(413, '결과가 1GB를 넘어 작업을 멈췄어요.'));
      else if (signal.aborted) reject(new Refusal(503, '작업이 중단됐어요.'));
      else if (error.killed) reject(new Refusal(503, '시간이 너무 오래 걸려 작업을 멈췄어요.'));
      else reject(new ProgramFailure(complaints || error.message));
    });
  });
}
