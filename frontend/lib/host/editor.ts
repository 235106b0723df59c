/** All that the Studio takes of the editor's source. */
export {
  LEAVE_EVENT,
  mayFetch,
  SIGNED_OUT,
  UNFINISHED_LOCK,
} from '../../../apps/web/src/lib/host-contract.ts';
