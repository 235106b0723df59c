/** Replies are the very records that the pages read. */
export type * from '../../../frontend/lib/api/records.ts';
