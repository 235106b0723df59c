/** What a page in a tool frame tells the host. */
import type { SIGNED_OUT } from './editor.ts';
import type { OpenRequest } from './open-request.ts';

type HostMessage =
  | OpenRequest
  | { type: 'qd:credit' | 'qd:focus' | 'qd:close' | 'qd:passed' | typeof SIGNED_OUT }
  | { type: 'qd:title'; title: string }
  | { type: 'qd:dirty'; dirty: boolean; words?: string }
  | ({ type: 'qd:place' } & Pick<OpenRequest, 'rsid' | 'reuse' | 'wf' | 'runId' | 'step' | 'model'> & {
        app?: string;
      })
  | { type: 'qd:unseen'; text: string }
  | { type: 'qd:cycle'; back: boolean };

/** As the host was last told: the browser asks before it drops the page, too. */
let isDirty = false;
addEventListener('beforeunload', (event) => {
  if (isDirty) event.preventDefault();
});

/** Whether the message went out: it doesn't when no host frames the page. */
export function tellHost(message: HostMessage): boolean {
  if (message.type === 'qd:dirty') isDirty = message.dirty;
  if (window.parent === window) return false;
  try {
    window.parent.postMessage(message, location.origin);
    return true;
  } catch {
    return false;
  }
}

export const openTool = (request: Omit<OpenRequest, 'type'>): boolean =>
  tellHost({ type: 'qd:open', ...request });
