/** `npm run assemble` builds the editor, lays it into the application's resources, checks it and stamps it. */
import { spawnSync } from 'node:child_process';
import { existsSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { layEditor, STAMP } from '../../../tools/lay-editor.mjs';
import { checkEditorBuild, listProblems } from './editor-web-guard.ts';
import type { BuildStamp } from './release.ts';

const BUILD_COMMAND = 'npm run build';

// From the built tool, in desktop/out.
const resources = join(import.meta.dirname, '../resources');
const sourceRoot = resolve(process.env.FRAMORA_DIR || join(import.meta.dirname, '../..'));
const project = join(sourceRoot, 'apps/web');

if (!existsSync(project)) {
  console.error(`편집기 포크가 없습니다: ${project} — FRAMORA_DIR 를 지정하세요.`);
  process.exit(1);
}

console.log(`\n$ ${BUILD_COMMAND}  (cwd: ${project})`);
// Without a service of its own the editor asks the origin that serves it: the application's, or the web's.
const env = { ...process.env, TAVO_PUBLIC_SERVER: '' };
if (spawnSync(BUILD_COMMAND, { cwd: project, env, shell: true, stdio: 'inherit' }).status !== 0)
  process.exit(1);

await layEditor(join(project, 'out'), resources);
const problems = checkEditorBuild(join(resources, 'editor'), sourceRoot);
const stamp: BuildStamp = {
  commit: git('rev-parse', 'HEAD'),
  branch: git('rev-parse', '--abbrev-ref', 'HEAD'),
  dirty: git('status', '--porcelain', '--untracked-files=no') !== '',
  hardened: problems.length === 0,
  problems,
  built_at: new Date().toISOString(),
};
writeFileSync(join(resources, STAMP), JSON.stringify(stamp, null, 1));

if (!stamp.hardened) {
  console.error(listProblems('\n편집기 빌드에 웹 공개 보안 보강이 없습니다:', problems));
  if (process.env.TAVO_EDITOR_GUARD !== 'warn') process.exit(1);
  console.error('TAVO_EDITOR_GUARD=warn — exe 조립만 계속합니다(웹 편집기에는 올라가지 않습니다).');
}
const changes = stamp.dirty ? ' (+ 커밋 안 한 변경)' : '';
console.log(
  `편집기 ${stamp.commit.slice(0, 12)}${changes} · ${stamp.branch} · 보강 ${stamp.hardened ? '있음' : '없음'}`,
);
console.log('조립 완료(편집기만). 다음: npm run package -- --win 으로 Windows 설치 파일을 만드세요.');
console.log('프론트는 서버 라이브라 번들하지 않습니다 — UI 수정은 서버 배포로 반영됩니다.');

function git(...args: string[]): string {
  const { status, stdout } = spawnSync('git', args, { cwd: sourceRoot, encoding: 'utf8' });
  return status === 0 ? stdout.trim() : '';
}
