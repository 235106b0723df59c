/** What the editor and the Studio that frames it must agree on. It goes into both builds, so it imports nothing. */

/** Held during work that would be lost with the editor's page: the Studio keeps it, and asks before it signs out. */
export const UNFINISHED_LOCK = 'tavo-unfinished';

/** Sent to the editor's window when the Studio puts it out of sight. The list in `detail` takes what is worth waiting for. */
export const LEAVE_EVENT = 'tavo-leave';

/** The type of the message that tells the Studio's page that the service knows of no session any more. */
export const SIGNED_OUT = 'qd:signed-out';

/** This machine and its neighbours. The parsed host counts: 2130706433 is 127.0.0.1. */
const PRIVATE_HOST = /^(localhost$|127\.|10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.|\[)/;

/** Whether an address that came from outside may be fetched: one of our own, or a public one over https. */
export const mayFetch = (url: URL, ownOrigin: string): boolean =>
  url.origin === ownOrigin || (url.protocol === 'https:' && !PRIVATE_HOST.test(url.hostname));
