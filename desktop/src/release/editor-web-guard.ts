/**
 * What an editor must be before anybody on the web may open it: it runs no script from outside, and it takes no
 * foreign page for its host.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join, relative } from 'node:path';

export const FIX_HINT = '편집기 소스에서 보안 보강 브랜치를 받아(fetch) 합친(merge) 뒤 다시 조립하세요.';

const RUNTIME_FOLDER = ['mediapipe', 'tasks-vision', 'wasm'];
const RUNTIME_FILES = ['vision_wasm_internal.js', 'vision_wasm_internal.wasm'];
/** Of the face-detection runtime, inside a build. */
export const LOADER = [...RUNTIME_FOLDER, RUNTIME_FILES[0]].join('/');
export const CHUNKS = '_next/static';
/** With the package's path: other libraries name the same host and never ask it. */
const CDN_MARKER = 'cdn.jsdelivr.net/npm/@mediapipe/tasks-vision';
const BRIDGE = 'apps/web/src/media/tavo-bridge.ts';

/** The regular files below a folder, as paths from it; none if it is missing. Links are not followed. */
export function filesBelow(folder: string): string[] {
  if (!existsSync(folder)) return [];
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    if (entry.isFile()) return entry.name;
    return entry.isDirectory()
      ? filesBelow(join(folder, entry.name)).map((path) => `${entry.name}/${path}`)
      : [];
  });
}

/** The first script of a build that loads the face-detection runtime from outside. */
export function findCdnScript(build: string): string | undefined {
  return filesBelow(join(build, CHUNKS))
    .map((path) => join(build, CHUNKS, path))
    .find((file) => /\.[cm]?js$/.test(file) && readFileSync(file).includes(CDN_MARKER));
}

/** What is wrong with a build; nothing, if it may be published. */
export function checkEditorBuild(build: string, sourceRoot?: string): string[] {
  const problems: string[] = [];
  if (!existsSync(join(build, 'index.html'))) problems.push(`빌드가 아니다: ${build}/index.html 없음`);
  for (const name of RUNTIME_FILES)
    if (!existsSync(join(build, ...RUNTIME_FOLDER, name)))
      problems.push(`MediaPipe 런타임이 같은 출처에 없다: ${join(...RUNTIME_FOLDER)}/${name}`);
  const script = findCdnScript(build);
  if (script) problems.push(`번들이 MediaPipe 를 CDN 에서 불러온다: ${relative(build, script)}`);
  return sourceRoot ? [...problems, ...checkBridge(join(sourceRoot, BRIDGE))] : problems;
}

function checkBridge(file: string): string[] {
  if (!existsSync(file)) return [];
  const [body] = /export function tavoParentOrigin\b.*?^\}/ms.exec(readFileSync(file, 'utf8')) ?? [];
  if (!body) return ['tavo-bridge 에서 tavoParentOrigin 을 못 찾았다'];
  return body.includes('document.referrer')
    ? ['tavoParentOrigin 이 document.referrer 를 믿는다(부모 출처 고정 전 코드)']
    : [];
}

export const listProblems = (heading: string, problems: readonly string[]): string =>
  [heading, ...problems.map((problem) => `  - ${problem}`), FIX_HINT].join('\n');
