import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { createApplication } from './application.ts';
import { createEngine } from './blender/engine.ts';
import { THIS_MACHINE } from './blender/machine.ts';
import { copyFileToClipboard } from './file-copy/file-copy.ts';
import { loadRuntime } from './runtime/load.ts';
import { replyFreeSpace } from './server/free-space.ts';
import { json } from './server/reply.ts';
import { startServer } from './server/server.ts';
import { serveStatic } from './server/static-files.ts';
import { createSignIn } from './sign-in.ts';
import { goAsBrowser } from './system/network.ts';
import { run } from './system/programs.ts';

const runtime = await loadRuntime();

/** What the application brings along lies beside its script; an installed one may have it in a folder of its own. */
const beside = join(import.meta.dirname, '../resources');
const holderOf = (name: string) =>
  runtime.isPackaged && existsSync(join(runtime.resourcesPath, name)) ? runtime.resourcesPath : beside;
const RES = holderOf('editor');
const blender = createEngine(THIS_MACHINE);
blender.setOpsDir(join(holderOf('blender-ops'), 'blender-ops'));

// By these names Google's sign-in takes the window for an embedded browser, and refuses another account. The
// application's own may be that of its package or, without its blank, that of the product.
runtime.userAgent = runtime.userAgent.replace(/ (tavo-labs-desktop|tavolabs|electron)\/[\d.]+/gi, '');

const { authStart, authReturn, authFinish, takeReturn } = createSignIn(runtime);
const { dialog, shell, clipboard, fetch } = runtime;
goAsBrowser(runtime.findProxies);

const application = createApplication(runtime, {
  resources: beside,
  argv: process.argv,
  startServer: () =>
    startServer(RES, {
      authStart,
      authReturn,
      authFinish,
      copyFile: (url, res) =>
        copyFileToClipboard({ fetch, clipboard, platform: process.platform, run }, url, res),
      freeSpace: (res) => replyFreeSpace(runtime.userDataPath, res),
      models: (req, res, url) =>
        blender.handle(req, res, url, { json, serveStatic, dialog, shell, getWin: application.getWin }),
    }),
  takeReturn,
  cleanupOld: blender.cleanupOld,
  shutdown: blender.shutdown,
});
void application.start();
