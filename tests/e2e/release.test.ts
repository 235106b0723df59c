import { createServer } from 'node:http';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from 'vitest';
import { BOX_OBJ, jobsAt } from '../../desktop/src/blender/testing.ts';
import { filesBelow } from '../../desktop/src/release/editor-web-guard.ts';
import { buildShell, openWorkshop, startPacked } from '../../desktop/src/release/testing.ts';
import { listen, runsScripts } from '../../desktop/src/testing.ts';
import { findProgram } from '../../tools/chromium.mjs';

const service = createServer((_req, res) => res.end('live')).unref();
let workshop: Awaited<ReturnType<typeof openWorkshop>>;

describe.runIf(runsScripts)('our own editor', () => {
  beforeAll(async () => {
    const shell = buildShell(`http://127.0.0.1:${await listen(service)}`);
    workshop = await openWorkshop(shell);
    const assembled = await workshop.tool('assemble', [], { FRAMORA_DIR: '.' });
    expect(assembled).toEqual({ code: 0, said: expect.stringContaining('보강 있음') });
  });
  afterAll(() => {
    service.close();
  });

  test('is published and served', async () => {
    const published = await workshop.tool('publish-editor-web', ['--host', 'maker@server']);
    expect(published).toEqual({ code: 0, said: expect.stringContaining('에서 새 판 확인') });
    expect(filesBelow(join(workshop.root, 'releases')).filter((path) => path.endsWith('.map'))).toEqual([]);
  });

  test.runIf(process.platform === 'linux')('is packed into an application that starts', async () => {
    const { code, said, resources } = await workshop.pack({
      TAVO_UPDATE_URL: 'https://updates.example/tavo/',
    });
    expect(code, said).toBe(0);
    const beside = filesBelow(resources);
    expect(beside).toEqual(
      expect.arrayContaining(['editor/index.html', 'blender-ops/tavo_ops.py', 'editor-build.json']),
    );
    expect(beside.filter((path) => /\.(map|tsx?)$/.test(path))).toEqual([]);

    const application = await startPacked(resources);
    onTestFinished(application.end);
    const own = filesBelow(application.unpacked).filter((path) => !path.startsWith('node_modules/'));
    expect(own.map((path) => path.replace(/-[\w-]+\.js$/, '.js')).sort()).toEqual([
      'out/assets/downloads.js',
      'out/assets/electron.js',
      'out/main.js',
      'package.json',
      'resources/icon.ico',
      'resources/icon.png',
    ]);
    const { origin } = application;
    await expect
      .poll(() => application.said)
      .toEqual(
        expect.arrayContaining([
          // As an ordinary browser gives itself.
          { url: `${origin}/studio/`, userAgent: 'Mozilla/5.0 Chrome/1.0 Safari/1' },
          { update: expect.stringMatching(/^https:\/\/updates\.example\/tavo\/latest-linux\.yml/) },
        ]),
      );
    const read = async (path: string) => (await fetch(origin + path)).text();
    expect(await read('/studio/')).toBe('live');
    expect(await read('/editor/projects/')).toContain('<!doctype html>');
    if (findProgram('blender'))
      expect(await jobsAt(origin).run({ 'box.obj': BOX_OBJ }, {})).toMatchObject({ state: 'done' });
  });
});
