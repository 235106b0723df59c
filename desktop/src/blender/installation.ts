import { existsSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { renamePatiently } from '../../../tools/rename.mjs';
import { messageOf, Refusal } from '../server/reply.ts';
import { downloadVerify } from './download.ts';
import { extract } from './extract.ts';
import {
  BLENDER_VERSION,
  type BlenderPackage,
  exePath,
  type Machine,
  pkgInfo,
  platformKey,
  roots,
  unsupportedReason,
} from './machine.ts';

const GIB = 1024 ** 3;
const PROBE_LIMIT_MS = 60_000;
/** The package and what it unpacks to, in packages. */
const ROOM_NEEDED = 4;

/** On Windows, a virus scanner holds fresh files for some seconds. */
const PATIENTLY = { recursive: true, force: true, maxRetries: 10, retryDelay: 100 };

interface Probe {
  exe: string;
  ok: boolean;
  version: string;
}

/** "" → download → extract → check → done; from each of the three in the middle → error. */
interface InstallState {
  running: boolean;
  phase: '' | 'download' | 'extract' | 'check' | 'done' | 'error';
  received: number;
  total: number;
  error: string;
}

export type Installation = ReturnType<typeof createInstallation>;

/** Whether Blender is on this machine, and getting it there. */
export function createInstallation(machine: Machine) {
  let state: InstallState = { running: false, phase: '', received: 0, total: 0, error: '' };
  /** A request to install is still finding out whether it needs to. */
  let isDeciding = false;
  let readyCache: Probe | undefined;

  async function checkExe(exe: string): Promise<Probe> {
    if (readyCache?.exe === exe) return readyCache;
    const output = existsSync(exe)
      ? await machine.run(exe, ['-b', '--factory-startup', '--version'], PROBE_LIMIT_MS).catch(() => '')
      : '';
    const version = /Blender\s+(\d+\.\d+(?:\.\d+)?)/.exec(output)?.[1] ?? '';
    const probe = { exe, ok: version !== '', version };
    if (probe.ok) readyCache = probe;
    return probe;
  }

  async function startInstall(): Promise<{ already: true } | { started: true }> {
    const { pkg, reason } = pkgInfo(machine);
    if (!pkg || reason) throw new Refusal(409, reason);
    if (state.running || isDeciding) throw new Refusal(409, '설치가 이미 진행 중입니다');
    isDeciding = true;
    const { ok } = await checkExe(exePath(machine).exe);
    isDeciding = false;
    if (ok) return { already: true };
    if (!pkg.sha256) throw new Refusal(409, '설치 파일의 체크섬을 몰라 설치할 수 없어요');

    state = { running: true, phase: 'download', received: 0, total: pkg.size, error: '' };
    install(pkg).then(
      () => Object.assign(state, { running: false, phase: 'done' }),
      (error) => Object.assign(state, { running: false, phase: 'error', error: messageOf(error) }),
    );
    return { started: true };
  }

  async function install(pkg: BlenderPackage): Promise<void> {
    const root = roots(machine).blender;
    const file = join(root, `download-${BLENDER_VERSION}.${pkg.kind}`);
    const folder = join(root, BLENDER_VERSION);
    const partial = `${folder}.partial`;

    await mkdir(root, { recursive: true });
    await demandRoom(root, ROOM_NEEDED * pkg.size);
    await downloadVerify(pkg.url, file, pkg.sha256, (received) => {
      state.received = received;
    });

    state.phase = 'extract';
    await rm(partial, PATIENTLY);
    await mkdir(partial);
    await extract(machine.run, pkg, file, partial);
    await rm(folder, PATIENTLY);
    await renamePatiently(partial, folder);
    await rm(file, PATIENTLY);

    state.phase = 'check';
    readyCache = undefined;
    if (!(await checkExe(join(folder, pkg.exe))).ok)
      throw new Error('설치는 끝났지만 Blender 가 실행되지 않습니다 — 백신이 막았는지 확인해 주세요');
  }

  async function demandRoom(folder: string, needed: number): Promise<void> {
    const free = await machine.freeBytes(folder).catch(() => needed);
    if (free >= needed) return;
    throw new Error(
      `디스크 공간이 부족합니다 — 약 ${Math.ceil(needed / GIB)}GB 필요, 남은 공간 ${(free / GIB).toFixed(1)}GB`,
    );
  }

  async function status() {
    const reason = unsupportedReason(machine);
    const { exe, source } = exePath(machine);
    const probe = reason ? undefined : await checkExe(exe);
    return {
      platform: platformKey(machine),
      supported: !reason,
      reason,
      version: probe?.version || BLENDER_VERSION,
      ready: probe?.ok ?? false,
      source,
      download_bytes: pkgInfo(machine).pkg?.size ?? 0,
      install: { ...state },
    };
  }

  return { checkExe, startInstall, status };
}
