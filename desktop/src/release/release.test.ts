import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, readlinkSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';
import { beforeAll, describe, expect, test } from 'vitest';
import { newFolder, runsScripts, writeTree } from '../testing.ts';
import { checkEditorBuild, filesBelow, LOADER } from './editor-web-guard.ts';
import { buildShell, openWorkshop } from './testing.ts';

const LEAST = { 'index.html': 'hi\n', 'projects/index.html': 'p\n', [LOADER]: 'x\n' };
const SOUND = {
  ...LEAST,
  [LOADER.replace(/js$/, 'wasm')]: 'w',
  '_next/static/a.js': 'a',
  '_next/static/a.js.map': '',
};
const FROM_OUTSIDE = {
  '_next/static/b/c.js': 'load("https://cdn.jsdelivr.net/npm/@mediapipe/tasks-vision@1/wasm")',
};
const BRIDGE = 'apps/web/src/media/tavo-bridge.ts';
const tree = (files: Record<string, string>) => writeTree(newFolder(), files);

describe('the check of a build', () => {
  const bridge = (body: string) =>
    tree({ [BRIDGE]: `export function tavoParentOrigin() {\r\n${body}\r\n}\r\n// document.referrer` });

  test.each([
    ['our own bridge', SOUND, '.', []],
    [
      'another library on the same host',
      { ...SOUND, '_next/static/o.js': 'cdn.jsdelivr.net/npm/other' },
      bridge(''),
      [],
    ],
    ['no runtime', { 'index.html': '' }, undefined, ['MediaPipe 런타임', 'MediaPipe 런타임']],
    ['a script from outside', { ...SOUND, ...FROM_OUTSIDE }, undefined, ['CDN']],
    ['a bridge that trusts the referrer', SOUND, bridge('return document.referrer;'), ['referrer']],
    ['a bridge without its function', SOUND, tree({ [BRIDGE]: '' }), ['못 찾았다']],
  ])('with %s', (_what, files, source, problems) => {
    expect(checkEditorBuild(tree(files), source)).toEqual(
      problems.map((word) => expect.stringContaining(word)),
    );
  });

  test('of a folder that is not there', () => {
    expect(checkEditorBuild(join(newFolder(), 'none'))[0]).toContain('index.html');
  });
});

describe.runIf(runsScripts)('the tools', () => {
  let built = '';
  beforeAll(() => {
    built = buildShell('');
  });

  /** An editor's source tree whose build copies these files. */
  function sourceOf(files: Record<string, string>, build = 'cp -R files out') {
    const FRAMORA_DIR = tree({ 'apps/web/package.json': JSON.stringify({ scripts: { build } }) });
    writeTree(join(FRAMORA_DIR, 'apps/web/files'), files);
    const git = "git init -qb 'fix;$(x)' && git add . && git -c user.name=t -c user.email=t@t commit -qm t";
    execFileSync('sh', ['-c', git], { cwd: FRAMORA_DIR });
    return { FRAMORA_DIR };
  }
  const packed = (files: Record<string, string>) => {
    const archive = join(newFolder(), 'a.tgz');
    execFileSync('tar', ['-czf', archive, '-C', tree(files), '.']);
    return archive;
  };
  const readJson = (...path: string[]) => JSON.parse(readFileSync(join(...path), 'utf8'));
  const HOST = ['--host', 'maker@server'];

  test('assemble an editor and publish it, without its source maps', async () => {
    const { tool, resources, root, site } = await openWorkshop(built);
    expect(await tool('assemble', [], sourceOf(SOUND))).toEqual({
      code: 0,
      said: expect.stringContaining('보강 있음'),
    });
    const { commit, ...stamp } = readJson(resources, 'editor-build.json');
    expect(stamp).toMatchObject({ branch: 'fix;$(x)', dirty: false, hardened: true, problems: [] });
    const id = commit.slice(0, 12);

    expect((await tool('publish-editor-web', ['--dry-run'])).said).toContain('--dry-run: 올리지 않음');
    expect((await tool('publish-editor-web', HOST, { DAMAGE: 'yes' })).code).toBe(1);
    expect(existsSync(root)).toBe(false);

    const { code, said } = await tool('publish-editor-web', HOST, { TAVO_EDITOR_PUBLISH_BY: "kim'; ls" });
    expect([code, said]).toEqual([
      0,
      expect.stringContaining(`✅ 웹 편집기 ${id} — ${site}/editor/ 에서 새 판 확인`),
    ]);
    expect(readJson(root, 'releases', `${id}.json`)).toMatchObject({
      commit,
      branch: 'fixx',
      installed_by: 'kimls',
    });
    expect(filesBelow(join(root, 'web/editor/_next'))).toEqual(['static/a.js']);
  });

  test('stop at an editor that is not hardened, and never publish it', async () => {
    const { tool, resources } = await openWorkshop(built);
    const assemble = (env: object) => tool('assemble', [], { ...sourceOf(LEAST), ...env });
    expect((await assemble({ TAVO_EDITOR_GUARD: 'WARN' })).code).toBe(1);
    expect((await assemble({ TAVO_EDITOR_GUARD: 'warn' })).code).toBe(0);
    expect((await assemble(sourceOf(SOUND, 'exit 1'))).code).toBe(1);
    expect(readJson(resources, 'editor-build.json').hardened).toBe(false);

    const { code, said } = await tool('publish-editor-web', ['--dry-run', '--editor', tree(SOUND)]);
    expect([code, said]).toEqual([
      1,
      expect.stringMatching(/^웹 편집기 반영 중단: 보강이 없는 편집기다:\n {2}- MediaPipe/),
    ]);
  });

  test('pack no shell that was built without a service address, whatever is set by then', async () => {
    const { tool } = await openWorkshop(built);
    await tool('assemble', [], sourceOf(SOUND));
    expect(
      await tool('package-application', ['--dir'], { TAVO_PUBLIC_SERVER: 'https://studio.example' }),
    ).toEqual({
      code: 1,
      said: expect.stringContaining('TAVO_PUBLIC_SERVER 를 지정하고'),
    });
  });

  test('leave no stamp beside an editor that it does not speak of', async () => {
    const { tool, resources } = await openWorkshop(built);
    await tool('assemble', [], sourceOf(SOUND));
    expect((await tool('assemble', [], sourceOf(SOUND, 'true'))).code).toBe(1);
    expect(readdirSync(resources)).toEqual(['editor']);
    expect(existsSync(join(resources, 'editor/index.html'))).toBe(true);
  });

  test('keep every release, and the scripts that open tabs still need', async () => {
    const { tool, root } = await openWorkshop(built);
    const install = (files: Record<string, string>) => tool('editor-web-install', [packed(files), 'one']);
    const served = () => basename(readlinkSync(join(root, 'web/editor')));
    expect((await install(LEAST)).code).toBe(0);
    expect(readJson(root, 'releases/one.json').tree_sha256).toMatch(/^f777c6c9c42408ad/);
    expect(statSync(join(root, 'releases/one')).mode & 0o777).toBe(0o755);
    expect((await install({ ...LEAST, _headers: '', 'a.map': '' })).said).toContain(
      '같은 내용의 판이 이미 있다: one',
    );

    await install({ ...LEAST, '_next/static/old.js': '', '_next/static/both.js': 'old' });
    expect(served()).toMatch(/^one-[0-9a-f]{8}$/);
    expect((await install({ ...LEAST, '_next/static/both.js': 'new' })).said).toContain(
      '조각 보존: 1 -> 2 파일',
    );
    expect(readFileSync(join(root, 'web/editor/_next/static/both.js'), 'utf8')).toBe('new');

    const elsewhere = await tool('editor-web-install', [packed(LEAST), 'two'], { NODE_EXTRA_CA_CERTS: '' });
    expect([elsewhere.code, served()]).toEqual([1, 'two']);
    expect(elsewhere.said).toContain('⚠ 확인 실패: projects 화면 일치=아니오');
  });

  test.each([
    ['a $b', LEAST, '판 id 가 이상하다: a $b'],
    ['one', { a: '' }, '편집기 빌드가 아니다(index.html 없음)'],
    ['one', { 'index.html': '' }, '보강 없음: MediaPipe 런타임이 같은 출처에 없다'],
    ['one', { ...LEAST, ...FROM_OUTSIDE }, '보강 없음: 번들이 CDN 의 MediaPipe 를 부른다'],
  ])('install nothing of a bad release (%#)', async (id, files, reason) => {
    const { tool, root } = await openWorkshop(built);
    expect(await tool('editor-web-install', [packed(files), id])).toEqual({
      code: 1,
      said: expect.stringContaining(reason),
    });
    expect(filesBelow(root)).toEqual([]);
  });
});
