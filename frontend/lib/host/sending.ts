/**
 * What only one page knows of, such as a run whose order doesn't stand yet: the host keeps the page for it, and the
 * browser asks before it drops it.
 */
import { reasonOf } from '../api/index.ts';
import { tellHost } from './messages.ts';

const sending = new Set<unknown>();

/** For the host. */
const mark = () => document.documentElement.toggleAttribute('data-sending', sending.size > 0);

addEventListener('beforeunload', (event) => {
  if (sending.size > 0) event.preventDefault();
});

/** Whether another tool is shown in this one's place. */
export const isPutAway = () => (frameElement as HTMLElement | null)?.inert === true;

/** For what the user should know of while the page is out of sight. */
export function tellUnseen(text: string): void {
  if (text && isPutAway()) tellHost({ type: 'qd:unseen', text });
}

/**
 * Whatever the task throws is why it could not be sent. It may end the sending earlier, and say later what went wrong
 * after all.
 */
export async function whileSending<Result>(
  task: (end: (failure?: string) => void) => Promise<Result>,
): Promise<Result> {
  const end = (failure = '') => {
    sending.delete(end);
    mark();
    tellUnseen(failure);
  };
  sending.add(end);
  mark();
  try {
    return await task(end);
  } catch (error) {
    end(reasonOf(error));
    throw error;
  } finally {
    end();
  }
}
