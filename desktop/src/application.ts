import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { linkPath, PROTO } from './links.ts';
import { openMainWindow } from './main-window.ts';
import type { AppWindow, DesktopRuntime, Tray } from './runtime/types.ts';
import { LOCAL_ORIGIN, PORT } from './settings.ts';

export interface ApplicationParts {
  /** The folder that holds the tray icon. */
  resources: string;
  /** This start's command line. */
  argv: readonly string[];
  startServer(): Promise<number>;
  /** Takes a link's path where an open window need not load it, and tells whether it did. */
  takeReturn(path: string): boolean;
  cleanupOld(): void;
  shutdown(): void;
}

/** The application's life: one instance, one main window that outlives its close button, a tray, links, and the quit. */
export function createApplication(
  runtime: DesktopRuntime,
  { resources, argv, startServer, takeReturn, cleanupOld, shutdown }: ApplicationParts,
) {
  let mainWin: AppWindow | undefined;
  /** The window being made: whoever needs one meanwhile joins it. */
  let creation: Promise<void> | undefined;
  let serverStart: Promise<number> | undefined;
  /** Where the next window opens: for a second start, ahead of this start's own arguments; for the system's links, after them. */
  let secondStart = '';
  let pendingDeep = '';
  let quitting = false;
  let flushing = false;
  let flushed = false;
  let tray: Tray | undefined;
  let updatePrompted = false;

  const liveWindow = () => (mainWin?.isDestroyed() ? undefined : mainWin);

  /** Takes its place as the running instance and registers what may happen to it; else ends this start. */
  async function start(): Promise<void> {
    runtime.on('open-url', openUrl);
    runtime.handleScheme(PROTO);
    if (!(await runtime.requestSingleInstanceLock())) {
      runtime.quit();
      return;
    }
    runtime.on('second-instance', startedAgain);
    runtime.on('window-all-closed', () => {
      if (quitting) runtime.quit();
    });
    runtime.on('will-quit', shutdown);
    runtime.on('before-quit', beforeQuit);
    await runtime.whenReady();
    ready();
  }

  function ready(): void {
    if (process.platform !== 'darwin') runtime.removeApplicationMenu();
    cleanupOld();
    setupTray();
    createWindow().catch((error) => {
      if (!quitting) fatal('시작 중 오류', error?.stack ?? String(error));
    });
    lookForUpdate();
  }

  function createWindow(): Promise<void> {
    creation ??= makeWindow().finally(() => {
      creation = undefined;
    });
    return creation;
  }

  async function makeWindow(): Promise<void> {
    serverStart ??= startServer();
    try {
      await serverStart;
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException;
      if (code !== 'EADDRINUSE') return fatal('로컬 서버를 시작하지 못했습니다', message);
      return fatal(
        '이미 실행 중이거나 포트가 사용 중입니다',
        `포트 ${PORT} 를 다른 프로그램이 쓰고 있습니다. 작업 표시줄에 TAVO LABS 가 없는데도 이 메시지가 나오면 작업 관리자에서 'TAVO LABS' 프로세스를 끝낸 뒤 다시 실행해주세요.`,
      );
    }
    mainWin = await openMainWindow(runtime, {
      mayClose() {
        if (quitting || !mainWin) return true;
        mainWin.hide();
        notifyTrayOnce();
        return false;
      },
      closed() {
        mainWin = undefined;
        // A hidden sign-in pop-up would keep the application alive.
        runtime.destroyWindows();
      },
    });
    loadPath(secondStart || linkPath(argv) || pendingDeep || '/studio/');
    secondStart = '';
  }

  function loadPath(path: string): void {
    mainWin?.load(LOCAL_ORIGIN + path);
  }

  function showMain(): void {
    const window = liveWindow();
    if (!window) {
      createWindow().catch(() => {});
      return;
    }
    window.restore();
    window.show();
    window.focus();
  }

  function startedAgain(args: string[]): void {
    const path = linkPath(args);
    if (path && !liveWindow()) secondStart = path;
    else if (path && !takeReturn(path)) loadPath(path);
    showMain();
  }

  function openUrl(url: string): void {
    const path = linkPath([url]);
    const window = liveWindow();
    if (!window) {
      pendingDeep = path;
      return;
    }
    if (path && !takeReturn(path)) loadPath(path);
    window.show();
    window.focus();
  }

  function setupTray(): void {
    if (tray) return;
    try {
      tray = runtime.createTray({
        icon: join(resources, process.platform === 'darwin' ? 'icon.png' : 'icon.ico'),
        tooltip: 'TAVO LABS',
        menu: [
          { label: 'TAVO LABS 열기', click: showMain },
          'separator',
          { label: '완전 종료', click: quitForReal },
        ],
        click: showMain,
      });
    } catch {
      // Without a tray, a second start brings a hidden window back.
    }
  }

  function notifyTrayOnce(): void {
    const marker = join(runtime.userDataPath, 'tray-notice');
    if (existsSync(marker)) return;
    try {
      writeFileSync(marker, '1');
    } catch {
      // The note then comes again at the next hide.
    }
    try {
      tray?.showBalloon?.(
        'TAVO LABS 는 계속 켜져 있어요',
        '작업 표시줄 오른쪽 트레이에 있습니다. 완전히 끄려면 트레이 아이콘을 오른쪽 클릭해 [완전 종료]를 누르세요.',
      );
    } catch {
      // A note that cannot be shown changes nothing.
    }
  }

  function quitForReal(): void {
    quitting = true;
    runtime.quit();
  }

  /** Holds the first attempt until the cookies are on disk: without them the user would have to sign in again. */
  function beforeQuit(): boolean {
    quitting = true;
    if (flushed) return true;
    if (flushing) return false;
    const quitAgain = () => {
      flushed = true;
      runtime.quit();
    };
    try {
      runtime.cookies.flush().then(quitAgain, quitAgain);
      flushing = true;
    } catch {
      // No page has been shown yet.
    }
    return !flushing;
  }

  async function fatal(message: string, detail = ''): Promise<void> {
    process.exitCode = 1;
    try {
      await runtime.dialog.showError(`TAVO LABS — ${message}`, detail);
    } catch {
      // The quit goes ahead anyway.
    }
    runtime.quit();
  }

  function lookForUpdate(): void {
    const { updater } = runtime;
    updater?.onDownloaded(async (version) => {
      if (updatePrompted) return;
      updatePrompted = true;
      const answer = await runtime.dialog
        .showMessage(
          {
            type: 'info',
            title: 'TAVO LABS 업데이트 준비 완료',
            message: `새 버전이 준비됐어요${version ? ` (v${version})` : ''}`,
            detail:
              "지금 재시작하면 업데이트가 바로 적용됩니다. '나중에'를 누르면 다음에 앱을 켤 때 적용돼요.",
            buttons: ['지금 재시작', '나중에'],
            defaultButton: 0,
          },
          liveWindow(),
        )
        .catch(() => 1);
      if (answer === 0) setImmediate(() => updater.quitAndInstall());
    });
    updater?.check().catch(() => {});
  }

  return { start, showMain, quitForReal, getWin: liveWindow };
}
