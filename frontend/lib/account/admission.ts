import { isFinal, reasonOf, statusOf, type User } from '../api/index.ts';
import { wait } from '../api/request.ts';
import { SIGNED_OUT } from '../host/editor.ts';
import { tellHost } from '../host/messages.ts';
import { isPutAway } from '../host/sending.ts';
import { sayDialog } from '../ui/dialogs.ts';
import { askOwner } from './owner.ts';

/** For a page that belongs in the host's frame. */
export const isEmbedded = (): boolean => Boolean(new URLSearchParams(location.search).get('embed'));

/**
 * Nobody when the service says so: in the host's frame, the host then has the user sign in. While the service says
 * nothing, it is asked again as often as the user wants.
 */
export async function findUser(): Promise<User | undefined> {
  try {
    return await askOwner();
  } catch (error) {
    const isAwaited = statusOf(error) === 401 && isEmbedded() && tellHost({ type: SIGNED_OUT });
    if (isFinal(error) && !isAwaited) return undefined;
    // Nobody would read it while another tool is shown.
    if (isAwaited || isPutAway()) await wait(1000);
    else await sayDialog(`페이지를 불러오지 못했어요 — ${reasonOf(error)}`, { okLabel: '다시 시도' });
    return findUser();
  }
}
