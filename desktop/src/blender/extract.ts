import { mkdtemp, rmdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Run } from '../system/programs.ts';
import type { BlenderPackage } from './machine.ts';

const MINUTE_MS = 60_000;

/** PowerShell also ends a text at the typographic single quotes. */
const quoted = (text: string) => `'${text.replace(/['\u2018-\u201b]/g, '$&$&')}'`;

const UNPACKERS: Record<string, (run: Run, file: string, target: string) => Promise<void>> = {
  async zip(run, file, target) {
    try {
      // Many times as fast as PowerShell on thousands of files.
      await run('tar', ['-xf', file, '-C', target], 20 * MINUTE_MS);
    } catch {
      const command = `Expand-Archive -LiteralPath ${quoted(file)} -DestinationPath ${quoted(target)} -Force`;
      await run('powershell.exe', ['-NoProfile', '-Command', command], 30 * MINUTE_MS);
    }
  },

  async dmg(run, file, target) {
    const mount = await mkdtemp(join(tmpdir(), 'tavo-blender-'));
    try {
      await run('hdiutil', ['attach', '-nobrowse', '-readonly', '-mountpoint', mount, file], 5 * MINUTE_MS);
      await run('cp', ['-R', join(mount, 'Blender.app'), target], 20 * MINUTE_MS);
    } finally {
      await run('hdiutil', ['detach', mount, '-force'], MINUTE_MS).catch(() => {});
      await rmdir(mount).catch(() => {});
    }
  },
};

export async function extract(
  run: Run,
  { kind }: BlenderPackage,
  file: string,
  target: string,
): Promise<void> {
  const unpack = UNPACKERS[kind];
  if (!unpack) throw new Error('알 수 없는 설치 파일 형식');
  await unpack(run, file, target);
}
