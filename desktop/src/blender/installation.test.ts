import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { type Run, run } from '../system/programs.ts';
import { fakeService, newFolder, runsScripts, writeTree } from '../testing.ts';
import { downloadVerify } from './download.ts';
import { extract } from './extract.ts';
import { type BlenderPackage, type Machine, roots, THIS_MACHINE } from './machine.ts';
import { startEngine } from './testing.ts';

/** How often a virus scanner will still hold what is to be renamed. */
const scanner = vi.hoisted(() => ({ holds: 0 }));
vi.mock('node:fs/promises', async (original) => {
  const files = await original<typeof import('node:fs/promises')>();
  async function rename(from: string, to: string): Promise<void> {
    if (scanner.holds-- > 0) throw Object.assign(new Error('held'), { code: 'EPERM' });
    await files.rename(from, to);
  }
  return { ...files, rename };
});

const source = writeTree(newFolder(), { 'b/blender.exe': '#!/bin/sh\necho Blender 5.2.2 LTS' });
const bytes = execFileSync('tar', ['-cf', '-', '-C', source, 'b']);
const publisher = await fakeService();
const pkg: BlenderPackage = {
  url: `${publisher.origin}/5`,
  sha256: createHash('sha256').update(bytes).digest('hex'),
  kind: 'zip',
  size: 404_453_484,
  exe: 'b/blender.exe',
};

/** `/N` redirects N times. */
beforeEach(() => {
  publisher.answer = (req, res) => {
    const hops = Number(req.url?.slice(1));
    if (hops > 0) res.writeHead(302, { Location: String(hops - 1) }).end();
    else res.writeHead(hops === 0 ? 200 : 404).end(bytes);
  };
});

async function windows(row: Partial<BlenderPackage> = {}, machine: Partial<Machine> = {}) {
  const packages = { 'win32-x64': { ...pkg, ...row } };
  const freeBytes = async () => 1e12;
  const { call, home } = await startEngine({
    platform: 'win32',
    arch: 'x64',
    packages,
    freeBytes,
    ...machine,
  });
  const status = async () => (await call('GET', 'status')).body;
  const outcome = async () => {
    await expect.poll(async () => (await status()).install.running).toBe(false);
    return { ...(await status()).install, left: readdirSync(join(home, 'Blender')) };
  };
  return { status, outcome, install: () => call('POST', 'install') };
}

describe.runIf(runsScripts)('installing as Windows', () => {
  test('downloads, checks, unpacks and probes, once', async () => {
    scanner.holds = 2;
    const runs = vi.fn(run);
    const { status, install, outcome } = await windows({}, { run: runs });
    expect(await status()).toMatchObject({
      supported: true,
      ready: false,
      source: 'managed',
      version: '5.2.2',
    });
    const { answer } = publisher;
    const held = new Promise<Parameters<typeof answer>>((resolve) => {
      publisher.answer = (...request) => resolve(request);
    });

    expect((await install()).body).toEqual({ started: true });
    expect(await install()).toEqual({ status: 409, body: { detail: '설치가 이미 진행 중입니다' } });
    const request = await held;
    publisher.answer = answer;
    answer(...request);
    expect(await outcome()).toMatchObject({ phase: 'done', received: bytes.length, left: ['5.2.2'] });

    runs.mockClear();
    expect((await install()).body).toEqual({ already: true });
    expect((await status()).ready).toBe(true);
    expect(runs).not.toHaveBeenCalled();
  });

  test.each<[string, Partial<BlenderPackage>, Partial<Machine>?]>([
    ['리다이렉트가 너무 많습니다', { url: `${publisher.origin}/6` }],
    ['Blender 를 받지 못했습니다 (HTTP 404)', { url: `${publisher.origin}/gone` }],
    [
      `받은 파일의 체크섬이 다릅니다 — 다운로드가 손상됐어요 (${pkg.sha256.slice(0, 12)}…)`,
      { sha256: '0'.repeat(64) },
    ],
    ['디스크 공간이 부족합니다 — 약 2GB 필요, 남은 공간 1.5GB', {}, { freeBytes: async () => 1_617_813_935 }],
  ])('"%s" leaves no file', async (error, row, machine) => {
    const { install, outcome } = await windows(row, machine);
    await install();
    expect(await outcome()).toMatchObject({ phase: 'error', error, left: [] });
  });

  test('a Blender that does not start is no success, and one without a digest is not fetched', async () => {
    const blocked = await windows({ exe: 'b/none.exe' });
    await blocked.install();
    expect((await blocked.outcome()).error).toContain('백신이 막았는지');
    expect((await (await windows({ sha256: '' })).install()).status).toBe(409);
  });
});

test.each([
  ['darwin', 'arm64', 346_286_611, 'Mac 은 준비 중이에요 — 지금은 Windows 데스크톱 앱에서 쓸 수 있어요'],
  ['darwin', 'x64', 0, '인텔 Mac 은 Blender 5 가 지원하지 않아요'],
  ['linux', 'x64', 0, '이 OS 는 아직 지원하지 않아요'],
] as const)('%s on %s is not offered', async (platform, arch, download_bytes, reason) => {
  const { call } = await startEngine({ platform, arch });
  expect((await call('GET', 'status/')).body).toMatchObject({ supported: false, reason, download_bytes });
  for (const path of ['install', 'jobs'])
    expect(await call('POST', path)).toEqual({ status: 409, body: { detail: reason } });
});

test.each([
  ['linux', { XDG_DATA_HOME: '/data' }, '/data/tavo-labs/3d-jobs'],
  ['win32', { LOCALAPPDATA: '/local' }, '/local/TAVO/3d-jobs'],
  ['linux', { XDG_DATA_HOME: '/data', TAVO_3D_HOME: '/named' }, '/named/3d-jobs'],
] as const)('on %s with %j, jobs lie in %s', (platform, env, folder) => {
  expect(roots({ ...THIS_MACHINE, platform, env }).jobs).toBe(resolve(folder));
});

test('a download that stalls is given up, and its half deleted', async () => {
  publisher.answer = (_req, res) => res.write('half');
  const file = join(newFolder(), 'download.zip');
  await expect(downloadVerify(pkg.url, file, pkg.sha256, () => {}, 500)).rejects.toThrow(
    '60초 동안 멈췄습니다',
  );
  expect(() => readFileSync(file)).toThrow('ENOENT');
});

describe('unpacking', () => {
  const failing = (program: string) =>
    vi.fn<Run>(async (command) => (command === program ? Promise.reject(new Error('no')) : ''));

  test('falls back on PowerShell, where no quote of a path ends its text', async () => {
    const runs = failing('tar');
    await extract(runs, pkg, "C:\\Kim's\\a.zip", 'C:\\Lee’s');
    expect(runs.mock.lastCall?.[1].at(-1)).toBe(
      "Expand-Archive -LiteralPath 'C:\\Kim''s\\a.zip' -DestinationPath 'C:\\Lee’’s' -Force",
    );
  });

  test('detaches a disk image also when the copy fails', async () => {
    const runs = failing('cp');
    await expect(extract(runs, { ...pkg, kind: 'dmg' }, 'a.dmg', 'target')).rejects.toThrow('no');
    expect(runs.mock.calls.map(([command, [first]]) => `${command} ${first}`)).toEqual([
      'hdiutil attach',
      'cp -R',
      'hdiutil detach',
    ]);
  });
});
