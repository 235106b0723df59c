import { openExternalSafe } from './links.ts';
import type { AppWindow, DesktopRuntime, MessageBox, WindowHooks } from './runtime/types.ts';
import { offlineHtml } from './server/offline-page.ts';
import { LOCAL_ORIGIN } from './settings.ts';

const GOOGLE_SIGN_IN = 'https://accounts.google.com';
const STUDIO = `${LOCAL_ORIGIN}/studio/`;
/** A page that never paints still gets its window. */
const SHOW_AFTER_MS = 10_000;
const ERR_ABORTED = -3;
/** Of the media that a tool of the Studio takes by their address. */
const LONGEST_SOURCE = 1500;

const closeConfirmDialog: MessageBox = {
  type: 'question',
  title: 'TAVO LABS',
  message: '저장하지 않은 작업이나 대기 중인 생성이 있습니다.',
  detail:
    '지금 닫으면 편집기의 저장 안 한 변경과 아직 시작하지 않은 생성 대기열은 사라집니다. 진행 중인 생성은 서버에서 계속되어 라이브러리에 남습니다.',
  buttons: ['닫기', '취소'],
  defaultButton: 0,
};

const rendererGoneDialog = (reason: string): MessageBox => ({
  type: 'error',
  title: 'TAVO LABS',
  message: '화면이 예기치 않게 종료됐습니다.',
  detail: `원인: ${reason}`,
  buttons: ['다시 열기', '종료'],
  defaultButton: 0,
});

const unresponsiveDialog: MessageBox = {
  type: 'warning',
  title: 'TAVO LABS',
  message: '화면이 응답하지 않습니다.',
  detail:
    '무거운 작업이 끝나길 기다리거나, 강제 종료할 수 있습니다. 강제 종료하면 저장 안 한 변경은 사라집니다.',
  buttons: ['강제 종료', '기다리기'],
  defaultButton: 1,
};

export interface MainWindowHooks {
  /** The user closes the window: whether it goes, rather than hides. */
  mayClose(): boolean;
  closed(): void;
}

/** Makes the main window, hidden and still empty: it shows itself once its first page has painted. */
export async function openMainWindow(
  runtime: DesktopRuntime,
  { mayClose, closed }: MainWindowHooks,
): Promise<AppWindow> {
  let shown = false;
  const showNow = () => {
    if (shown || window.isDestroyed()) return;
    shown = true;
    window.maximize();
    window.show();
  };
  const orOutside = (allowed: boolean, url: string) => {
    if (!allowed) openExternalSafe(runtime.shell, url);
    return allowed;
  };

  const hooks: WindowHooks = {
    readyToShow: showNow,
    loadFailed({ code, description, isMainFrame }) {
      if (!isMainFrame || code === ERR_ABORTED) return;
      showNow();
      const page = offlineHtml(description || code, STUDIO);
      window.load(`data:text/html;charset=utf-8,${encodeURIComponent(page)}`);
    },
    async rendererGone(reason) {
      if (reason === 'clean-exit' || window.isDestroyed()) return;
      const answer = await runtime.dialog.showMessage(rendererGoneDialog(reason), window);
      if (window.isDestroyed()) return;
      if (answer === 0) window.load(STUDIO);
      else window.destroy();
    },
    async unresponsive() {
      if (window.isDestroyed()) return;
      const answer = await runtime.dialog.showMessage(unresponsiveDialog, window);
      if (answer === 0 && !window.isDestroyed()) window.destroy();
    },
    mayOpen(url) {
      // The local origin knows the user in the application's own windows only.
      if (originOf(url) !== LOCAL_ORIGIN) return orOutside(originOf(url) === GOOGLE_SIGN_IN, url);
      const tool = editorTool(new URL(url));
      if (tool) window.load(tool);
      return !tool;
    },
    mayNavigate: (url) => orOutside([LOCAL_ORIGIN, GOOGLE_SIGN_IN].includes(originOf(url)), url),
    unloadQuestion: closeConfirmDialog,
    mayClose,
    closed,
  };
  const window = await runtime.createWindow({ width: 1440, height: 900 }, hooks);
  setTimeout(showNow, SHOW_AFTER_MS).unref();
  return window;
}

/** The editor in the Studio's frame, for the address by which it imports a medium; empty for any other. */
function editorTool({ pathname, searchParams }: URL): string {
  const medium = searchParams.get('url') ?? '';
  if (!/^\/editor\/import\/?$/.test(pathname) || !URL.canParse(medium, LOCAL_ORIGIN)) return '';
  const src = new URL(medium, LOCAL_ORIGIN).href;
  const query = new URLSearchParams({ src, prompt: searchParams.get('name') ?? '' });
  return src.length > LONGEST_SOURCE ? '' : `${STUDIO}edit/?${query}`;
}

const originOf = (url: string) => (URL.canParse(url) ? new URL(url).origin : '');
