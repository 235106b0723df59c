/** What needs a browser of its own: a process killed in the middle of its work, a full disk, two windows. */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright';
import { build, type Rolldown } from 'vite';
import { afterAll, afterEach, beforeAll, expect, test as testAnywhere } from 'vitest';
import { assembly } from '../../../../tools/assembly.ts';
import { CHROMIUM_FLAGS, findChromium } from '../../../../tools/chromium.mjs';
import { version1, version1Timeline } from '../../testing/old-projects.ts';
import { buildNewProject } from '../model/project/project.ts';
import { CURRENT_PROJECT_VERSION } from './migrations/index.ts';

type Modules = typeof import('./storage-service.ts') &
  typeof import('./indexed-db.ts') &
  typeof import('./film-file.ts');
declare const tavo: Modules;

/** Windows has no process groups, by which the browser is killed. */
const test = testAnywhere.skipIf(process.platform === 'win32');

const PAGE = `<input type="file" /><script type="module">
  import * as service from '/storage-service.js';
  import * as adapter from '/indexed-db.js';
  import * as films from '/film-file.js';
  globalThis.tavo = { ...service, ...adapter, ...films };
</script>`;

const profile = mkdtempSync(join(tmpdir(), 'profile-'));
const scripts = new Map<string, string>();
const server = createServer(({ url = '' }, response) => {
  const script = scripts.get(url.slice(1));
  response.setHeader('content-type', script ? 'text/javascript' : 'text/html');
  response.end(script ?? PAGE);
});

beforeAll(async () => {
  const { output } = (await build({
    configFile: false,
    logLevel: 'error',
    plugins: [assembly()],
    build: {
      write: false,
      minify: false,
      rolldownOptions: {
        input: ['storage-service.ts', 'indexed-db.ts', 'film-file.ts'].map((name) =>
          join(import.meta.dirname, name),
        ),
        preserveEntrySignatures: 'strict',
        output: { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
      },
    },
  })) as Rolldown.RolldownOutput;
  for (const chunk of output) if (chunk.type === 'chunk') scripts.set(chunk.fileName, chunk.code);
  await once(server.listen(0, '127.0.0.1'), 'listening');
});

afterAll(() => {
  server.close();
  server.closeAllConnections();
  rmSync(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
});

let chromiumProcess: ChildProcess | undefined;

async function start(): Promise<Browser> {
  const portFile = join(profile, 'DevToolsActivePort');
  rmSync(portFile, { force: true });
  const flags = [
    '--headless=new',
    '--no-first-run',
    '--remote-debugging-port=0',
    `--user-data-dir=${profile}`,
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...CHROMIUM_FLAGS,
    'about:blank', // its own first page changes processes, and who connects just then waits for ever
  ];
  // A group of its own, so that all its processes can be killed at once.
  chromiumProcess = spawn(findChromium() ?? '', flags, { detached: true, stdio: 'ignore' });
  while (!existsSync(portFile) || !readFileSync(portFile, 'utf8').includes('/')) await setTimeout(20);
  const [port, path] = readFileSync(portFile, 'utf8').split('\n');
  return chromium.connectOverCDP(`ws://127.0.0.1:${port}${path}`);
}

async function kill(): Promise<void> {
  if (!chromiumProcess?.pid) return;
  const isGone = once(chromiumProcess, 'exit');
  process.kill(-chromiumProcess.pid, 'SIGKILL');
  chromiumProcess = undefined;
  await isGone;
}
afterEach(kill);

async function openPage(browser: Browser): Promise<Page> {
  const page = await (browser.contexts()[0] ?? (await browser.newContext())).newPage();
  await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  await page.waitForFunction(() => 'tavo' in globalThis);
  return page;
}

test('a browser killed in the middle of saves keeps the last project whole, and no half file', async () => {
  const project = buildNewProject({ name: '', version: CURRENT_PROJECT_VERSION });
  const { id } = project.metadata;
  let saved = 0;
  for (let round = 0; round < 6; round++) {
    const browser = await start();
    const page = await openPage(browser);
    const found = await page.evaluate(async (id) => {
      const { storageService } = tavo;
      await storageService.deleteForgottenMedia({ projectId: id });
      const assets = await storageService.loadAllMediaAssets({ projectId: id });
      const { mediaAssetsAdapter } = storageService.getProjectMediaAdapters({ projectId: id });
      return {
        project: (await storageService.loadProject({ id }))?.project,
        files: (await mediaAssetsAdapter.list()).length,
        contents: await Promise.all(
          assets.map(async ({ file }) => {
            const bytes = new Uint8Array(await file.arrayBuffer());
            return { size: bytes.length, isWhole: bytes.every((byte) => byte === bytes[0]) };
          }),
        ),
      };
    }, id);
    if (round > 0) {
      const names = new Set(found.project?.scenes[0]?.bookmarks.map(({ note }) => note));
      expect([...names]).toEqual([found.project?.metadata.name]);
      const number = Number(found.project?.metadata.name);
      expect([saved, saved + 1, saved + 2]).toContain(number); // a report or two may die with the browser
      saved = number;
    }
    expect(found.contents).toEqual(Array(found.files).fill({ size: 2_000_000, isWhole: true }));

    page.on('console', (message) => {
      saved = Number(message.text());
    });
    await page.evaluate(
      ({ project, saved }) => {
        const { storageService } = tavo;
        const saveProjects = async () => {
          for (let number = saved + 1; ; number++) {
            const name = String(number);
            const bookmarks = Array.from({ length: 5000 }, (_, time) => ({ time, note: name }));
            const scenes = project.scenes.map((scene) => ({ ...scene, bookmarks }));
            const metadata = { ...project.metadata, name };
            await storageService.saveProject({ project: { ...project, metadata, scenes } });
            console.log(number);
          }
        };
        const saveMedia = async () => {
          for (let number = 0; ; number++) {
            const file = new File([new Uint8Array(2_000_000).fill(number)], 'film');
            const mediaAsset = {
              id: String(number % 4),
              name: 'film',
              type: 'video',
              file,
              url: '',
            } as const;
            await storageService.saveMediaAsset({ projectId: project.metadata.id, mediaAsset });
          }
        };
        void saveProjects();
        void saveMedia();
      },
      { project, saved },
    );
    const before = saved;
    await expect.poll(() => saved).toBeGreaterThan(before);
    await setTimeout(Math.random() * 300);
    await kill();
  }
});

test('an export that was killed leaves nothing behind, and takes nothing from another window', async () => {
  const page = await openPage(await start());
  await page.evaluate(async () => {
    const { writable } = await tavo.createFilmFile('mp4');
    await writable.write(new Uint8Array(2_000_000));
    await (await tavo.createFilmFile('mp4')).writable.close();
  });
  const listFilms = (on: Page) =>
    on.evaluate(async () => {
      await tavo.removeAbandonedFilms();
      const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('films');
      return Array.fromAsync(folder.keys());
    });
  expect(await listFilms(await openPage(page.context().browser() as Browser))).toHaveLength(3);
  await kill();
  expect(await listFilms(await openPage(await start()))).toEqual([]);
});

test('a film that does not fit leaves nothing behind, and projects can still be saved', async () => {
  const page = await openPage(await start());
  const devTools = await page.context().newCDPSession(page);
  const { usage = 0 } = await page.evaluate(() => navigator.storage.estimate());
  const origin = new URL(page.url()).origin;
  await devTools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: usage + 3_000_000 });
  const project = buildNewProject({ name: 'Full', version: CURRENT_PROJECT_VERSION });
  const film = join(profile, 'film');
  writeFileSync(film, Buffer.alloc(8_000_000));
  // By its path: the tool would send every byte over the wire.
  const { result } = await devTools.send('Runtime.evaluate', {
    expression: `document.querySelector('input')`,
  });
  await devTools.send('DOM.setFileInputFiles', { objectId: result.objectId, files: [film] });
  const outcome = await page.evaluate(async (project) => {
    const { storageService } = tavo;
    const projectId = project.metadata.id;
    const file = document.querySelector('input')?.files?.[0] as File;
    const mediaAsset = { id: 'film', name: 'film', type: 'video', file, url: '' } as const;
    const message = await storageService.saveMediaAsset({ projectId, mediaAsset }).catch(String);
    await storageService.saveProject({ project });
    const { mediaAssetsAdapter } = storageService.getProjectMediaAdapters({ projectId });
    return { message, files: await mediaAssetsAdapter.list() };
  }, project);
  expect(outcome).toEqual({
    message: 'StorageQuotaExceededError: Not enough browser storage to save a 7.6 MB file.',
    files: [],
  });
});

test('two windows share one migration, and one never takes what the other can still undo', async () => {
  const browser = await start();
  const [first, second] = [await openPage(browser), await openPage(browser)];
  await first.evaluate(
    async ({ project, timeline }) => {
      const { IndexedDBAdapter } = tavo;
      const projects = { dbName: 'video-editor-projects', storeName: 'projects' };
      const timelines = { dbName: 'video-editor-timelines-v1', storeName: 'timeline' };
      await new IndexedDBAdapter(timelines).set({ key: 'timeline', value: timeline });
      await new IndexedDBAdapter(projects).set({ key: 'v1', value: project });
    },
    { project: version1, timeline: version1Timeline },
  );
  const load = (page: Page) =>
    page.evaluate(async () => {
      const loaded = await tavo.storageService.loadProject({ id: 'v1' });
      return loaded?.project.scenes[0]?.tracks.main.elements.map(({ id }) => id);
    });
  expect(await Promise.all([load(first), load(second)])).toEqual([
    ['e1', 'e2'],
    ['e1', 'e2'],
  ]);

  await first.evaluate(async () => {
    const mediaAsset = {
      id: 'a',
      name: 'a',
      type: 'video',
      file: new File(['film'], 'a'),
      url: '',
    } as const;
    await tavo.storageService.saveMediaAsset({ projectId: 'v1', mediaAsset });
    await tavo.storageService.forgetMediaAsset({ projectId: 'v1', id: 'a' });
  });
  const countFiles = (page: Page) =>
    page.evaluate(async () => {
      await tavo.storageService.deleteForgottenMedia({ projectId: 'v1' });
      const { mediaAssetsAdapter } = tavo.storageService.getProjectMediaAdapters({ projectId: 'v1' });
      return (await mediaAssetsAdapter.list()).length;
    });
  expect(await countFiles(second)).toBe(1);
  await first.close();
  await expect.poll(() => countFiles(second)).toBe(0);
});
