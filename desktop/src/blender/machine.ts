import { statfs } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { type Run, run } from '../system/programs.ts';

export const BLENDER_VERSION = '5.2.2';

export interface BlenderPackage {
  url: string;
  /** As its publisher gives it. Without one, the package is not installed. */
  sha256: string;
  kind: 'zip' | 'dmg';
  size: number;
  /** Inside the installation's folder. */
  exe: string;
  enabled?: false;
}

const RELEASE = `https://download.blender.org/release/Blender5.2/blender-${BLENDER_VERSION}`;

const PACKAGES: Record<string, BlenderPackage> = {
  'win32-x64': {
    url: `${RELEASE}-windows-x64.zip`,
    sha256: '3849d17a682cba006075aaa3f3597ecb5c9c30ec31035b2e092c53e40679b535',
    kind: 'zip',
    size: 404_453_484,
    exe: `blender-${BLENDER_VERSION}-windows-x64/blender.exe`,
  },
  'darwin-arm64': {
    url: `${RELEASE}-macos-arm64.dmg`,
    sha256: '',
    kind: 'dmg',
    size: 346_286_611,
    exe: 'Blender.app/Contents/MacOS/Blender',
    enabled: false,
  },
};

/** All that the engine knows of the computer it runs on, so that each system's ways can be tried on any. */
export interface Machine {
  platform: NodeJS.Platform;
  arch: string;
  env: NodeJS.ProcessEnv;
  packages: Record<string, BlenderPackage>;
  run: Run;
  freeBytes(folder: string): Promise<number>;
}

export const THIS_MACHINE: Machine = {
  platform: process.platform,
  arch: process.arch,
  env: process.env,
  packages: PACKAGES,
  run,
  async freeBytes(folder) {
    const { bavail, bsize } = await statfs(folder);
    return bavail * bsize;
  },
};

export const platformKey = ({ platform, arch }: Machine): string => `${platform}-${arch}`;

/** This machine's package, and why it is not offered, if it is not. */
export function pkgInfo(machine: Machine): { pkg?: BlenderPackage; reason: string } {
  const pkg = machine.packages[platformKey(machine)];
  if (!pkg) {
    const isMac = machine.platform === 'darwin';
    return { reason: isMac ? '인텔 Mac 은 Blender 5 가 지원하지 않아요' : '이 OS 는 아직 지원하지 않아요' };
  }
  const reason =
    pkg.enabled === false ? 'Mac 은 준비 중이에요 — 지금은 Windows 데스크톱 앱에서 쓸 수 있어요' : '';
  return { pkg, reason };
}

/** Why no job can run here; empty where one can. */
export const unsupportedReason = (machine: Machine): string =>
  machine.env.TAVO_BLENDER_EXE ? '' : pkgInfo(machine).reason;

function engineHome({ platform, env }: Machine): string {
  if (env.TAVO_3D_HOME) return env.TAVO_3D_HOME;
  if (platform === 'win32') return join(env.LOCALAPPDATA || join(homedir(), 'AppData/Local'), 'TAVO');
  if (platform === 'darwin') return join(homedir(), 'Library/Application Support/TAVO');
  return join(env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'tavo-labs');
}

export function roots(machine: Machine): { blender: string; jobs: string } {
  // Blender runs in its job's folder, where a relative path would lead elsewhere.
  const home = resolve(engineHome(machine));
  return { blender: join(home, 'Blender'), jobs: join(home, '3d-jobs') };
}

export function exePath(machine: Machine): { exe: string; source: 'env' | 'managed' | '' } {
  const named = machine.env.TAVO_BLENDER_EXE;
  if (named) return { exe: named, source: 'env' };
  const { pkg } = pkgInfo(machine);
  if (!pkg) return { exe: '', source: '' };
  return { exe: join(roots(machine).blender, BLENDER_VERSION, pkg.exe), source: 'managed' };
}
