/** `npm run publish-editor -- OPTIONS` puts the assembled editor on the service's web server. */
import { randomBytes } from 'node:crypto';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { STAMP } from '../../../tools/lay-editor.mjs';
import { checkEditorBuild, listProblems } from './editor-web-guard.ts';
import { type BuildStamp, PROJECTS_PAGE, runInForeground, SITE, sha256 } from './release.ts';

const ARCHIVE = 'editor.tgz';
/** On the server no package description says that it is a module. */
const INSTALLER = 'editor-web-install.mjs';
/** Another tar on the path may take a drive letter for a remote host. */
const TAR =
  process.platform === 'win32' ? join(process.env.SystemRoot ?? 'C:\\Windows', 'System32/tar.exe') : 'tar';

// From the built tool, in desktop/out.
const resources = join(import.meta.dirname, '../resources');

interface Release extends Pick<BuildStamp, 'commit' | 'branch' | 'dirty'> {
  id: string;
}

/** All that enters the remote command line passes this. */
const safe = (value: string) => value.replace(/[^\w./-]/g, '');

try {
  await publish();
} catch (error) {
  console.error(`웹 편집기 반영 중단: ${(error as Error).message}`);
  process.exitCode = 1;
}

async function publish(): Promise<void> {
  const { values: options } = parseArgs({
    options: {
      host: { type: 'string', default: '' },
      key: { type: 'string' },
      editor: { type: 'string', default: join(resources, 'editor') },
      stamp: { type: 'string', default: join(resources, STAMP) },
      'dry-run': { type: 'boolean' },
    },
  });
  const { host, key, editor, 'dry-run': isDryRun } = options;
  if (!host && !isDryRun)
    throw new Error('--host 가 없다 (예: npm run publish-editor -- --host 사용자@서버)');
  const release = readRelease(editor, options.stamp);
  if (!SITE && !isDryRun) throw new Error('서비스 주소가 없다 — TAVO_SITE 를 지정하세요');

  const work = mkdtempSync(join(tmpdir(), 'tavo-editor-web-'));
  try {
    const digest = pack(editor, work, release);
    if (!isDryRun) upload({ host, key, work, digest, release });
  } finally {
    rmSync(work, { recursive: true, force: true });
  }
  if (isDryRun) {
    console.log('--dry-run: 올리지 않음');
    return;
  }
  await checkFromOutside(editor);
  console.log(`✅ 웹 편집기 ${release.id} — ${SITE}/editor/ 에서 새 판 확인`);
}

function readRelease(editor: string, stampFile: string): Release {
  if (!existsSync(join(editor, 'index.html')))
    throw new Error(`편집기 빌드가 없다: ${editor} — 먼저 npm run assemble 로 조립하세요`);
  if (!existsSync(stampFile))
    throw new Error(`조립 기록이 없다: ${stampFile} — desktop/assemble 로 조립한 편집기만 올린다`);
  const stamp: Partial<BuildStamp> = JSON.parse(readFileSync(stampFile, 'utf8'));

  const atAssembly = stamp.problems?.length ? stamp.problems : ['조립 때 보강 검사 실패'];
  const problems = [...(stamp.hardened ? [] : atAssembly), ...checkEditorBuild(editor)];
  if (problems.length > 0) throw new Error(listProblems('보강이 없는 편집기다:', problems));

  const commit = String(stamp.commit ?? '');
  if (!/^[0-9a-f]{40}$/.test(commit)) throw new Error(`조립 기록의 편집기 커밋이 이상하다: ${commit}`);
  const dirty = stamp.dirty === true;
  return {
    id: commit.slice(0, 12) + (dirty ? '-local' : ''),
    commit,
    branch: String(stamp.branch ?? ''),
    dirty,
  };
}

/** Without source maps, which would show the editor's source to everybody. Gives the archive's digest. */
function pack(editor: string, work: string, { id, branch, dirty }: Release): string {
  runInForeground(
    TAR,
    '-czf',
    join(work, ARCHIVE),
    '--exclude=*.map',
    '--exclude=./_headers',
    '-C',
    editor,
    '.',
  );
  const archive = readFileSync(join(work, ARCHIVE));
  const digest = sha256(archive);
  const source = branch + (dirty ? ', 커밋 안 한 변경 포함' : '');
  const size = (archive.length / 1024 ** 2).toFixed(1);
  console.log(`웹 편집기 ${id} (${source}) — 묶음 ${size}MB sha256 ${digest.slice(0, 16)}`);
  return digest;
}

function upload(what: { host: string; key?: string; work: string; digest: string; release: Release }): void {
  const { host, key, work, digest, release } = what;
  const installer = readFileSync(join(import.meta.dirname, 'editor-web-install.js'), 'utf8');
  writeFileSync(join(work, INSTALLER), installer.replaceAll('\r', ''));

  const options = ['-o', 'BatchMode=yes', ...(key ? ['-i', key] : [])];
  const remote = `/var/tmp/tavo-editor-web-${randomBytes(4).toString('hex')}`;
  const who = process.env.TAVO_EDITOR_PUBLISH_BY || 'publish-editor-web';
  const values = [release.id, release.commit, release.branch, String(release.dirty), who];
  const args = values.map((value) => `'${safe(value)}'`).join(' ');
  const command = [
    'set -e',
    `trap 'rm -rf ${remote}' EXIT`,
    `echo '${digest}  ${remote}/${ARCHIVE}' | sha256sum -c -`,
    `TAVO_SITE=${SITE.split(':').map(safe).join(':')} node ${remote}/${INSTALLER} ${remote}/${ARCHIVE} ${args}`,
  ];
  runInForeground('ssh', ...options, host, `mkdir -m 700 ${remote}`);
  runInForeground('scp', ...options, '-q', join(work, ARCHIVE), join(work, INSTALLER), `${host}:${remote}/`);
  runInForeground('ssh', ...options, host, command.join('; '));
}

async function checkFromOutside(editor: string): Promise<void> {
  const answer = await fetch(SITE + PROJECTS_PAGE.path);
  const served = sha256(new Uint8Array(await answer.arrayBuffer()));
  const isSame = served === sha256(readFileSync(join(editor, PROJECTS_PAGE.file)));
  if (answer.status !== 200 || !isSame)
    throw new Error(`바깥 확인 실패: HTTP ${answer.status}, 화면 일치 ${isSame}`);
}
