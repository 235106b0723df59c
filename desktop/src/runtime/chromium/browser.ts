import { spawn } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import { noteDownload } from '../downloads.ts';
import { type Session, startChromium } from './pipe.ts';

/** What a window shows before its first load. Its address is short, since the title bar shows it for a moment. */
const EMPTY_PAGE = 'data:text/html,<title>TAVO LABS</title>';
const PERMISSIONS: Protocol.Browser.PermissionType[] = [
  'audioCapture',
  'videoCapture',
  'clipboardReadWrite',
  'clipboardSanitizedWrite',
  'durableStorage', // without it, Chromium may clear the user's projects when the disk is full
  'localFonts',
  'notifications',
];
const HAND_OVER_MS = 5000;
/** A page that has to go begins to store its last edits; the end of Chromium would cut that off. */
export const STORING_MS = 2000;
const FIRST_REQUEST_MS = 1000;

export interface BrowserOptions {
  program: string;
  flags: string[];
  /** Whose pages have their permissions without being asked. */
  origin: string;
  /** Without a display, pages run but nobody sees them. */
  hasDisplay: boolean;
  /** Whether a page may open this address in a window of its own. */
  mayOpen(url: string): boolean;
}

/** One page of Chromium. Its session takes commands at once, but replies only when the page has been let run. */
export interface Target {
  readonly id: string;
  readonly session: Session;
  /** Closes the page without asking it. */
  close(): void;
  /** Set by whoever has ordered the page. */
  gone(): void;
  crashed(reason: string): void;
}

/** A running Chromium: it shows the windows that we order, the pop-ups that we allow, and none besides. */
export function startBrowser({ program, flags, origin, hasDisplay, mayOpen }: BrowserOptions) {
  const chromium = startChromium(program, [
    '--remote-debugging-pipe',
    '--no-startup-window', // keeps Chromium, and with it the user's session, when the last window closes
    ...(hasDisplay ? [] : ['--headless=new']),
    ...flags,
  ]);
  const { browser } = chromium;
  const targets = new Map<string, Target>();
  const popUps = new Set<Target>();
  /** The addresses of those under way. */
  const downloads = new Map<string, string>();
  let ordered: ((target: Target) => void) | undefined;

  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const { targetId: id, openerId } = targetInfo;
    if (targets.has(id)) return; // a test tool attaches too
    const target: Target = {
      id,
      session: chromium.page(sessionId),
      close: () => closeTarget(id),
      gone() {},
      crashed() {},
    };
    targets.set(id, target);
    if (openerId) admitPopUp(target);
    else if (ordered) {
      ordered(target);
      ordered = undefined;
    } else target.close(); // opened by a browser shortcut
  });
  /** With a download under way, Chromium would keep its last window and ask a question of its own. */
  function closeTarget(targetId: string): void {
    for (const guid of downloads.keys()) browser.tell('Browser.cancelDownload', { guid });
    browser.tell('Target.closeTarget', { targetId });
  }
  browser.on('Browser.downloadWillBegin', ({ guid, url, frameId: targetId }) => {
    downloads.set(guid, url);
    noteDownload(url, 'running');
    void closeIfEmpty(targetId).catch(() => {});
  });
  /** A file that can't be shown is downloaded, and leaves the window that was opened for it empty. */
  async function closeIfEmpty(targetId: string): Promise<void> {
    const { targetInfo } = await browser.send('Target.getTargetInfo', { targetId });
    if (targetInfo.openerId && !targetInfo.url) browser.tell('Target.closeTarget', { targetId });
  }
  browser.on('Browser.downloadProgress', ({ guid, state }) => {
    const url = downloads.get(guid);
    if (!url || state === 'inProgress') return;
    downloads.delete(guid);
    noteDownload(url, state === 'completed' ? 'arrived' : 'failed');
  });
  const forget = (id: string) => {
    const target = targets.get(id);
    if (!target) return;
    targets.delete(id);
    popUps.delete(target);
    target.gone();
  };
  browser.on('Target.targetDestroyed', ({ targetId }) => forget(targetId));
  browser.on('Target.targetCrashed', ({ targetId, status }) => targets.get(targetId)?.crashed(status));
  void chromium.ended.then(() => [...targets.keys()].forEach(forget));

  /** The address of a pop-up is known by its first request; one that asks for none is closed as well. */
  function admitPopUp(popUp: Target): void {
    const { id: targetId, session } = popUp;
    const refuse = () => browser.tell('Target.closeTarget', { targetId });
    let isDecided = false;
    session.on('Fetch.requestPaused', ({ requestId, request }) => {
      isDecided = true;
      if (mayOpen(request.url)) {
        popUps.add(popUp);
        session.tell('Fetch.continueRequest', { requestId });
        session.tell('Fetch.disable');
      } else {
        session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
        refuse();
      }
    });
    session.tell('Fetch.enable', {});
    // Closed while it still waits, it would freeze the page that opened it.
    session.tell('Runtime.runIfWaitingForDebugger');
    setTimeout(() => {
      if (!isDecided) refuse();
    }, FIRST_REQUEST_MS);
  }

  const pagesOnly: Protocol.Target.TargetFilter = [{ type: 'page' }, { exclude: true }];
  browser.tell('Browser.grantPermissions', { permissions: PERMISSIONS, origin });
  browser.tell('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true });
  const ready = Promise.all([
    browser.send('Target.setDiscoverTargets', { discover: true, filter: pagesOnly }),
    browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: pagesOnly,
    }),
  ]);
  ready.catch(() => {}); // told when a window is wanted

  /** Opens a window without tabs and address bar. Only one may be on its way. */
  async function openWindow(): Promise<Target> {
    await ready;
    return new Promise((resolve, reject) => {
      ordered = resolve;
      void chromium.ended.then(() => reject(new Error('Chromium has ended.')));
      if (!hasDisplay) {
        browser.send('Target.createTarget', { url: EMPTY_PAGE, newWindow: true }).catch(reject);
        return;
      }
      // This start hands over to the running Chromium and ends. Were that one gone, it would become another: hence the limit.
      const handOver = spawn(program, [...flags, `--app=${EMPTY_PAGE}`], {
        stdio: 'ignore',
        timeout: HAND_OVER_MS,
      });
      handOver.on('error', reject);
      handOver.on('exit', (code) => {
        if (code !== 0) reject(new Error(`Chromium did not open a window (${code}).`));
      });
    });
  }

  return {
    session: browser,
    ended: chromium.ended,
    openWindow,
    closePopUps(): void {
      for (const popUp of popUps) popUp.close();
    },
    /** Ends Chromium in order: cookies and the pages' storage are written. */
    async close(): Promise<void> {
      if (popUps.size > 0) await wait(STORING_MS);
      browser.tell('Browser.close');
      await chromium.ended;
    },
  };
}

export type Browser = ReturnType<typeof startBrowser>;
