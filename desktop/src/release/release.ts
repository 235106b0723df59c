/** What the release tools share. */
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';

/** The record of an assembly, beside the editor's folder: inside it, it would be published. */
export interface BuildStamp {
  commit: string;
  branch: string;
  dirty: boolean;
  hardened: boolean;
  problems: string[];
  built_at: string;
}

/** The service's public origin. */
export const SITE = (process.env.TAVO_SITE || process.env.TAVO_PUBLIC_SERVER || '').replace(/\/+$/, '');
/** The page by which a release is known from outside. */
export const PROJECTS_PAGE = { path: '/editor/projects/', file: 'projects/index.html' };

export const sha256 = (bytes: Uint8Array | string): string =>
  createHash('sha256').update(bytes).digest('hex');

/** Runs a program with its output on the console, for as long as it takes. */
export function runInForeground(program: string, ...args: string[]): void {
  const { status, signal, error } = spawnSync(program, args, { stdio: 'inherit' });
  if (error) throw error;
  if (status !== 0) throw new Error(`${program} 실패 (종료 코드 ${status ?? signal})`);
}
