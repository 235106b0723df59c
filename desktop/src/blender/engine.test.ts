import { once } from 'node:events';
import { existsSync, readdirSync, readFileSync, utimesSync } from 'node:fs';
import { request } from 'node:http';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { describe, expect, test, vi } from 'vitest';
import { newFolder, runsScripts, writeTree } from '../testing.ts';
import { createJobs } from './jobs.ts';
import { type Machine, THIS_MACHINE } from './machine.ts';
import { startEngine } from './testing.ts';
import { receiveFile } from './upload.ts';

/** Stands in for Blender: the "model" is a shell script that it runs in the job's folder. */
const exe = join(
  writeTree(newFolder(), {
    blender:
      '#!/bin/sh\n[ "$3" = --version ] && exec echo Blender 5.2.2\nsay() { echo "TAVO:$1"; }\n. in/a.obj',
  }),
  'blender',
);
const fakeEngine = (machine?: Partial<Machine>) =>
  startEngine({ env: { TAVO_BLENDER_EXE: exe }, ...machine });
const model = (script: string) => ({ 'a.obj': script });
const makes = (...files: string[]) =>
  `mkdir out/t; for f in ${files.join(' ')}; do echo $f > out/$f; done; say '${JSON.stringify({ t: 'result', files })}'`;
/** With a child that holds the output open: the job ends only if the whole tree is killed. */
const HANGS = `say '{"t":"progress","step":"hangs"}'; sleep 600 & wait`;

describe.runIf(runsScripts)('a job', () => {
  test('shows its progress and what sounds like an error, and ends with the files that exist', async () => {
    const { run, home } = await fakeEngine();
    const job = await run(
      model(`
        say '{"t":"progress","step":"bake","pct":140,"msg":"\\\\uad7d\\\\ub294 \\\\uc911"}'; say '{broken'
        printf '  Error: \\355\\225'; sleep 0.1; printf '\\234\\r\\n'
        echo 'Warning: an error'; echo 'x | WARNING error'; echo plain
        echo model > out/a.glb
        printf %s 'TAVO:{"t":"result","files":["../job.json","a.glb","none.png"]}'`),
    );
    expect(job).toMatchObject({
      state: 'done',
      pct: 100,
      result: { files: ['a.glb'], stats: {}, warnings: [] },
    });
    expect(job.lines.slice(2, -1)).toEqual([
      'info: Blender 5.2.2 (TAVO_BLENDER_EXE)',
      'info: 굽는 중',
      'raw: Error: 한',
    ]);
    expect(String(await job.out())).toBe('model\n');
    expect(String(await job.out('..%2fjob.json'))).toBe('');
    expect(readFileSync(join(home, '3d-jobs', job.id, 'blender.log'), 'utf8')).toContain('TAVO:{broken\n');
  });

  test.each([
    [`say '{"t":"error","msg":"why"}'; exit 3`, 'why'],
    ['exit 3', '작업 스크립트에서 오류가 났습니다 — 기록을 확인해 주세요'],
    [`say '{"t":"result","files":["../job.json"]}'`, 'Blender 가 비정상 종료했습니다 (코드 0)'],
    [`${makes('a.glb')}; kill -9 $$`, 'Blender 가 비정상 종료했습니다 (코드 null)'],
  ])('that does `%s` fails', async (script, error) => {
    expect(await (await fakeEngine()).run(model(script))).toMatchObject({ state: 'error', error });
  });

  test('fails without Blender, and without its script', async () => {
    const without = await startEngine({ env: { TAVO_BLENDER_EXE: `${exe}-gone` } });
    expect((await without.run(model(''))).error).toContain('Blender 가 설치돼 있지 않습니다');
    const { engine, run, home } = await fakeEngine();
    engine.setOpsDir(home);
    expect((await run(model(''))).error).toBe(`작업 스크립트가 없습니다: ${join(home, 'tavo_ops.py')}`);
  });

  test('waits for its turn, is passed over when canceled, and is killed with its children', async () => {
    const { start, call, read, ended } = await fakeEngine();
    const first = await start(model(HANGS));
    const [second, third] = [await start(model(makes('a.glb'))), await start(model(makes('a.glb')))];
    await expect.poll(async () => (await read(first)).step).toBe('hangs');
    expect((await call('GET', 'status')).body.jobs).toEqual({ active: first, queued: 2 });
    expect((await call('POST', `jobs/${second}/run`)).body.detail).toBe('이미 시작한 작업입니다');

    for (const id of [second, first]) await call('POST', `jobs/${id}/cancel`);
    expect((await ended(third)).state).toBe('done');
    for (const id of [first, second]) {
      const { state, result, lines } = await ended(id);
      expect([state, result, lines.at(-1)]).toEqual(['canceled', null, 'warn: 사용자가 취소했습니다']);
    }
  });

  test('is killed by the system on Windows', async () => {
    const killed: string[][] = [];
    const { start, read, engine, ended } = await fakeEngine({
      platform: 'win32',
      async run(command, args) {
        if (command !== 'taskkill') return 'Blender 5.2.2';
        killed.push(args);
        return String(process.kill(Number(args[1])));
      },
    });
    const id = await start(model(`say '{"t":"progress","step":"hangs"}'; exec sleep 600`));
    await expect.poll(async () => (await read(id)).step).toBe('hangs');
    engine.shutdown();
    await ended(id);
    expect(killed).toEqual([['/PID', expect.stringMatching(/^\d+$/), '/T', '/F']]);
  });

  test('never starts once the application ends', async () => {
    const { start, read, call, engine } = await fakeEngine();
    const [first, second] = [await start(model(HANGS)), await start(model(makes('a.glb')))];
    await expect.poll(async () => (await read(first)).step).toBe('hangs');
    engine.shutdown();
    await expect.poll(async () => (await call('GET', 'status')).body.jobs.active).toBeNull();
    expect((await read(second)).state).toBe('queued');
  });

  test('is saved as one file, or in a folder that is new, and can then be shown', async () => {
    const { run, call, dialog, shell } = await fakeEngine();
    const place = writeTree(newFolder(), { 'a/mine.txt': '' });
    const reveal = vi.spyOn(shell, 'showItemInFolder');
    const one = (await run(model(makes('a.glb')))).id;
    expect((await call('POST', `jobs/${one}/save`)).body).toEqual({ canceled: true });
    expect((await call('POST', `jobs/${one}/reveal`)).status).toBe(404);
    dialog.showSave = async ({ filters }) => join(place, `${filters[0]?.name}.glb`);
    await call('POST', `jobs/${one}/save`);
    expect(readFileSync(join(place, 'GLB.glb'), 'utf8')).toBe('a.glb\n');

    dialog.chooseFolder = async () => place;
    const several = (await run(model(makes('t/x.png', 'a.obj')))).id;
    expect((await call('POST', `jobs/${several}/save`)).body).toEqual({ saved: join(place, 'a (2)/a.obj') });
    expect(existsSync(join(place, 'a (2)/t/x.png'))).toBe(true);
    await call('POST', `jobs/${several}/reveal`);
    expect(reveal).toHaveBeenCalledWith(join(place, 'a (2)/a.obj'));
  });

  test('leaves no folder when it is discarded, or a day later', async () => {
    const { create, call, engine, home } = await fakeEngine();
    const [discarded, old, fresh] = [await create({}), await create({}), await create({})];
    await call('DELETE', `jobs/${discarded}`);
    expect((await call('GET', `jobs/${discarded}`)).status).toBe(404);
    const yesterday = new Date(Date.now() - 86_401_000);
    utimesSync(join(home, '3d-jobs', old), yesterday, yesterday);
    engine.cleanupOld();
    expect(readdirSync(join(home, '3d-jobs'))).toEqual([fresh]);
  });
});

describe('requests', () => {
  test.each([
    ['GET', 'jobs', undefined, 404, 'not found'],
    ['GET', 'jobs/ID/run', undefined, 404, 'not found'],
    ['PATCH', 'jobs/0123/x', undefined, 404, '작업을 찾을 수 없습니다'],
    ['PUT', 'jobs/ID/files/%E0%A4%A', '', 400, '파일 이름이 올바르지 않습니다'],
    ['PUT', 'jobs/ID/files/..%2Fa.glb', '', 400, '올릴 수 없는 파일입니다: ../a.glb'],
    ['PUT', 'jobs/ID/files/a.py', '', 400, '올릴 수 없는 파일입니다: a.py'],
    ['POST', 'jobs/ID/run', '{', 400, 'JSON 형식이 아닙니다'],
    ['POST', 'jobs/ID/run', `"${'한'.repeat(65_534)}"`, 400, '작업 설정이 없습니다'],
    ['POST', 'jobs/ID/run', `"${'a'.repeat(65_535)}"`, 400, '요청이 너무 큽니다'],
    ['POST', 'jobs/ID/save', undefined, 409, '완료된 작업만 저장할 수 있습니다'],
  ])('%s %s is refused (%#)', async (method, path, body, status, detail) => {
    const { call, create } = await fakeEngine();
    const answer = await call(method, path.replace('ID', await create({})), body);
    expect(answer).toEqual({ status, body: { detail: expect.stringContaining(detail) } });
  });

  test('a full job still takes a file anew under a name that it has', async () => {
    const { call, create, read } = await fakeEngine();
    const id = await create(Object.fromEntries(Array.from({ length: 64 }, (_, n) => [`${n}.png`, ''])));
    expect((await call('PUT', `jobs/${id}/files/64.png`, 'x')).body.detail).toBe('파일은 64개까지입니다');
    expect((await call('PUT', `jobs/${id}/files/0.png`, 'new')).body).toEqual({ name: '0.png', size: 3 });
    expect((await read(id)).files.slice(-2)).toEqual(['63.png', '0.png']);
  });

  test.each(['is cut', 'ends after the job was canceled'])(
    'an upload that %s leaves the good file',
    async (how) => {
      const { call, create, home, port } = await fakeEngine();
      const id = await create(model('good'));
      const dir = join(home, '3d-jobs', id);
      const upload = request({
        port,
        host: '127.0.0.1',
        method: 'PUT',
        path: `/desktop/3d/jobs/${id}/files/a.obj`,
      });
      upload.on('error', () => {}).write('bad');
      await expect.poll(() => readdirSync(dir)).toHaveLength(3);
      if (how === 'is cut') upload.destroy();
      else {
        await call('POST', `jobs/${id}/cancel`);
        expect((await once(upload.end(), 'response'))[0].statusCode).toBe(400);
      }
      await expect.poll(() => readdirSync(dir)).toEqual(['in', 'out']);
      expect(readFileSync(join(dir, 'in/a.obj'), 'utf8')).toBe('good');
    },
  );

  test('a file may be as large as the limit, and no byte more', async () => {
    const env = { TAVO_3D_HOME: newFolder(), TAVO_BLENDER_EXE: exe };
    const job = createJobs({ ...THIS_MACHINE, env }, async () => {}).createJob();
    const upload = (name: string, size: number) =>
      receiveFile(job, name, Readable.from([Buffer.alloc(size)]), 10);
    await upload('a.obj', 10);
    await expect(upload('b.obj', 11)).rejects.toThrow('파일이 너무 큽니다');
    expect(readdirSync(job.dir, { recursive: true }).sort()).toEqual(['in', join('in', 'a.obj'), 'out']);
  });
});
