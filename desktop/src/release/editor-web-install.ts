/**
 * Runs on the web server, with nothing but Node and tar: `editor-web-install ARCHIVE ID [COMMIT BRANCH DIRTY WHO]`.
 *
 *   releases/ID/        one folder for each release, never deleted
 *   releases/ID.json    its record
 *   web/editor          the link that the web server serves as /editor/
 */
import * as fs from 'node:fs';
import https from 'node:https';
import { basename, dirname, join, resolve } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { CHUNKS, filesBelow, findCdnScript, LOADER } from './editor-web-guard.ts';
import { PROJECTS_PAGE, runInForeground, SITE, sha256 } from './release.ts';

const ROOT = resolve(process.env.TAVO_EDITOR_ROOT || '/opt/tavo-editor');
const RELEASES = join(ROOT, 'releases');
const LINK = join(ROOT, 'web/editor');
const MERGE_HINT = '편집기 소스에 보안 보강 브랜치를 합친 뒤 다시 해 보세요';
const CHECK_LIMIT_MS = 20_000;

const [archive = '', wantedId = '', commit = '', branch = '', dirty = 'false', by] = process.argv.slice(2);
const who = by || 'manual';

try {
  if (!/^[\w.-]+$/.test(wantedId)) throw new Error(`판 id 가 이상하다: ${wantedId}`);
  if (!fs.statSync(archive, { throwIfNoEntry: false })?.isFile()) throw new Error(`묶음이 없다: ${archive}`);
  const release = addRelease();
  const previous = fs.existsSync(LINK) ? fs.realpathSync(LINK) : '';
  if (previous && previous !== fs.realpathSync(release)) carryChunks(previous, release);
  switchTo(release);
  console.log(`웹 편집기: ${basename(release)} (이전 ${basename(previous)}) ${now()}Z by ${who}`);
  await checkServed(release);
} catch (error) {
  console.log((error as Error).message);
  process.exitCode = 1;
}

function now(): string {
  return new Date().toISOString().slice(0, 19);
}

/** Gives the folder that holds the archive's content: a new one, or the one that did already. */
function addRelease(): string {
  for (const folder of [RELEASES, dirname(LINK)]) fs.mkdirSync(folder, { recursive: true });
  const incoming = fs.mkdtempSync(join(RELEASES, '.incoming-'));
  try {
    unpack(incoming);
    const digest = treeDigest(incoming);
    const isTaken = fs.existsSync(join(RELEASES, wantedId)) && recordedDigest(wantedId) !== digest;
    const id = isTaken ? `${wantedId}-${digest.slice(0, 8)}` : wantedId;
    const folder = join(RELEASES, id);
    if (fs.existsSync(folder)) console.log(`같은 내용의 판이 이미 있다: ${id} — 다시 풀지 않는다`);
    else {
      fs.renameSync(incoming, folder);
      writeRecord(id, digest);
    }
    return folder;
  } finally {
    fs.rmSync(incoming, { recursive: true, force: true });
  }
}

function unpack(folder: string): void {
  runInForeground('tar', '-xzf', resolve(archive), '--no-same-owner', '-C', folder);
  makeReadable(folder);
  for (const path of filesBelow(folder))
    if (path.endsWith('.map') || path === '_headers') fs.rmSync(join(folder, path));
  if (!fs.existsSync(join(folder, 'index.html'))) throw new Error('편집기 빌드가 아니다(index.html 없음)');
  if (!fs.existsSync(join(folder, LOADER)))
    throw new Error(`보강 없음: MediaPipe 런타임이 같은 출처에 없다 — ${MERGE_HINT}`);
  if (findCdnScript(folder)) throw new Error(`보강 없음: 번들이 CDN 의 MediaPipe 를 부른다 — ${MERGE_HINT}`);
}

/** For the web server, which runs as another user. */
function makeReadable(path: string): void {
  const entry = fs.lstatSync(path);
  if (entry.isSymbolicLink()) return;
  const mayRun = entry.isDirectory() || (entry.mode & 0o111) !== 0;
  fs.chmodSync(path, entry.mode | (mayRun ? 0o755 : 0o644));
  if (entry.isDirectory()) for (const name of fs.readdirSync(path)) makeReadable(join(path, name));
}

function treeDigest(folder: string): string {
  const lineOf = (path: string) => `${sha256(fs.readFileSync(join(folder, path)))}  ./${path}\n`;
  return sha256(filesBelow(folder).sort().map(lineOf).join(''));
}

function recordedDigest(id: string): string {
  try {
    return JSON.parse(fs.readFileSync(join(RELEASES, `${id}.json`), 'utf8')).tree_sha256;
  } catch {
    return '';
  }
}

function writeRecord(id: string, digest: string): void {
  const record = {
    id,
    commit,
    branch,
    dirty: dirty === 'true',
    tgz_sha256: sha256(fs.readFileSync(archive)),
    tree_sha256: digest,
    installed_by: who,
    installed_at: `${now()}+00:00`,
    excluded: ['*.map', '_headers'],
  };
  fs.writeFileSync(join(RELEASES, `${id}.json`), JSON.stringify(record, null, 1));
}

/** Tabs that were opened on the previous release still ask for its scripts. */
function carryChunks(previous: string, release: string): void {
  const [from, to] = [join(previous, CHUNKS), join(release, CHUNKS)];
  if (!fs.existsSync(from)) return;
  const before = filesBelow(to).length;
  fs.cpSync(from, to, { recursive: true, force: false });
  makeReadable(dirname(to));
  console.log(`이전 판(${basename(previous)}) 조각 보존: ${before} -> ${filesBelow(to).length} 파일`);
}

/** By one rename, so that the link names a whole release at every moment. */
function switchTo(release: string): void {
  const prepared = `${LINK}.new`;
  fs.rmSync(prepared, { recursive: true, force: true });
  fs.symlinkSync(release, prepared);
  fs.renameSync(prepared, LINK);
}

async function checkServed(release: string): Promise<void> {
  const [page, loader] = await Promise.all([
    askWebServer(PROJECTS_PAGE.path),
    askWebServer(`/editor/${LOADER}`),
  ]);
  const expected = join(release, PROJECTS_PAGE.file);
  const isSame = fs.existsSync(expected) && page.body?.equals(fs.readFileSync(expected));
  if (!isSame || loader.status !== 200)
    throw new Error(
      `⚠ 확인 실패: projects 화면 일치=${isSame ? '예' : '아니오'}, MediaPipe 로더=${loader.status}`,
    );
  console.log('확인: /editor/projects/ = 새 판, MediaPipe 로더 200');
}

/** Asks this machine under the service's public name, for which its certificate must hold. No answer is status 0. */
async function askWebServer(path: string): Promise<{ status?: number; body?: Buffer }> {
  try {
    const { host, port } = new URL(SITE);
    const signal = AbortSignal.timeout(CHECK_LIMIT_MS);
    return await new Promise((answered, failed) => {
      const question = {
        host: '127.0.0.1',
        port: port || 443,
        path,
        headers: { host },
        signal,
        agent: false,
      };
      https
        .get(question, (answer) =>
          buffer(answer).then((body) => answered({ status: answer.statusCode, body }), failed),
        )
        .on('error', failed);
    });
  } catch (error) {
    console.log(`${SITE || 'TAVO_SITE'}${path}: ${(error as Error).message}`);
    return { status: 0 };
  }
}
