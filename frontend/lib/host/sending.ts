/**
 * What only one page knows of, such as a run whose order doesn't stand yet: the host keeps the page for it when another
 * tool takes its place, and the browser asks before it drops it.
 */
import { reasonOf } from '../api/index.ts';

const SENDING_EVENT = 'st:sending';

/** Each gives why it could not be sent, else nothing. */
const sending = new Set<Promise<string>>();

addEventListener(SENDING_EVENT, ({ detail }: CustomEventInit<Promise<string>[]>) => detail?.push(...sending));
addEventListener('beforeunload', (event) => {
  if (sending.size > 0) event.preventDefault();
});

/** Gives what ends it, which has to come: the page may be kept until then. */
export function beginSending(): (failure?: string) => void {
  const { promise, resolve } = Promise.withResolvers<string>();
  sending.add(promise);
  return (failure = '') => {
    sending.delete(promise);
    resolve(failure);
  };
}

/** Whatever the task throws is why it could not be sent. It may end the sending earlier. */
export async function whileSending<Result>(
  task: (end: ReturnType<typeof beginSending>) => Promise<Result>,
): Promise<Result> {
  const end = beginSending();
  try {
    return await task(end);
  } catch (error) {
    end(reasonOf(error));
    throw error;
  } finally {
    end();
  }
}

/** Whether this page is kept only for what it sends. */
export const isPutAway = () => (frameElement as HTMLElement | null)?.hidden === true;

/** For the host: what the pages in these frames are sending. One that asks something doesn't go on by itself. */
export function sendingIn(frames: Iterable<HTMLIFrameElement>): Promise<string>[] {
  const detail: Promise<string>[] = [];
  for (const { contentWindow, contentDocument: page } of frames)
    if (page && !page.querySelector('.dlg'))
      contentWindow?.dispatchEvent(new CustomEvent(SENDING_EVENT, { detail }));
  return detail;
}
