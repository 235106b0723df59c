import type { TrackElement } from './types.ts';

/** The order of a track's clips in time; where they overlap, the later one is drawn above. */
export const byStartThenId = (a: TrackElement, b: TrackElement): number =>
  a.startTime - b.startTime || a.id.localeCompare(b.id);
