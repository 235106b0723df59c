import { spawn } from 'node:child_process';
import type { Protocol } from 'devtools-protocol';
import { type Session, startChromium } from './pipe.ts';

/** What a window shows before its first load: seen for a moment, so it already looks like the application. */
const EMPTY_PAGE = `data:text/html;charset=utf-8,${encodeURIComponent(
  '<title>TAVO LABS</title><style>:root{background:#f4f4f7}@media(prefers-color-scheme:dark){:root{background:#111116}}</style>',
)}`;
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
const FIRST_REQUEST_MS = 500;

export interface BrowserOptions {
  program: string;
  flags: string[];
  /** Without a display, pages run but nobody sees them. */
  hasDisplay: boolean;
  /** Whether a page may open this address in a window of its own. */
  mayOpen(url: string): boolean;
}

/** One page of Chromium. Its session takes commands at once, but replies only when the page has been let run. */
export interface Target {
  id: string;
  session: Session;
  onGone(listener: () => void): void;
  onCrash(listener: (reason: string) => void): void;
}

/** A running Chromium: it shows the windows that we order, the pop-ups that we allow, and none besides. */
export function startBrowser({ program, flags, hasDisplay, mayOpen }: BrowserOptions) {
  const chromium = startChromium(program, [
    '--remote-debugging-pipe',
    '--no-startup-window', // keeps Chromium, and with it the user's session, when the last window closes
    ...(hasDisplay ? [] : ['--headless=new']),
    ...flags,
  ]);
  const { browser } = chromium;
  const targets = new Map<string, { sessionId: string; gone(): void; crashed(reason: string): void }>();
  const popUps = new Set<string>();
  let ordered: ((target: Target) => void) | undefined;

  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const { targetId: id, openerId } = targetInfo;
    if (targets.has(id)) return; // a test tool attaches too
    const session = chromium.page(sessionId);
    const events = { gone: () => {}, crashed: (_reason: string) => {} };
    targets.set(id, { sessionId, gone: () => events.gone(), crashed: (reason) => events.crashed(reason) });
    if (openerId) admitPopUp(id, session);
    else if (ordered) {
      ordered({
        id,
        session,
        onGone: (listener) => {
          events.gone = listener;
        },
        onCrash: (listener) => {
          events.crashed = listener;
        },
      });
      ordered = undefined;
    } else browser.tell('Target.closeTarget', { targetId: id }); // by a browser shortcut
  });
  const forget = (id: string) => {
    popUps.delete(id);
    const target = targets.get(id);
    targets.delete(id);
    target?.gone();
  };
  browser.on('Target.targetDestroyed', ({ targetId }) => forget(targetId));
  browser.on('Target.targetCrashed', ({ targetId, status }) => targets.get(targetId)?.crashed(status));
  void chromium.ended.then(() => [...targets.keys()].forEach(forget));

  /** The address of a pop-up is known by its first request; one that asks for none is closed as well. */
  function admitPopUp(targetId: string, session: Session): void {
    const refuse = () => browser.tell('Target.closeTarget', { targetId });
    const timer = setTimeout(refuse, FIRST_REQUEST_MS);
    session.on('Fetch.requestPaused', ({ requestId, request }) => {
      clearTimeout(timer);
      if (mayOpen(request.url)) {
        popUps.add(targetId);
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
  }

  const pagesOnly: Protocol.Target.TargetFilter = [{ type: 'page' }, { exclude: true }];
  // An application asks for no permissions: its pages have them.
  browser.tell('Browser.grantPermissions', { permissions: PERMISSIONS });
  const ready = Promise.all([
    browser.send('Target.setDiscoverTargets', { discover: true, filter: pagesOnly }),
    browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: pagesOnly,
    }),
  ]);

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
      for (const targetId of popUps) browser.tell('Target.closeTarget', { targetId });
    },
    /** Ends Chromium in order: cookies and the pages' storage are written. */
    async close(): Promise<void> {
      browser.tell('Browser.close');
      await chromium.ended;
    },
  };
}

export type Browser = ReturnType<typeof startBrowser>;
