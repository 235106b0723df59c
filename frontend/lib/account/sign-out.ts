import { reasonOf, ServiceError, studioApi } from '../api/index.ts';
import { sayDialog } from '../ui/dialogs.ts';
import { setOwner } from './owner.ts';

/** Signed out is what the service says, not what we hope: only then may a page forget the user. */
export async function signOut(onSignedOut: () => void): Promise<void> {
  try {
    await studioApi.logout();
  } catch (error) {
    if (!(error instanceof ServiceError) || (error.status !== 401 && error.status !== 403)) {
      await sayDialog(`로그아웃하지 못했어요 — ${reasonOf(error)}`);
      return;
    }
  }
  setOwner('');
  onSignedOut();
}
