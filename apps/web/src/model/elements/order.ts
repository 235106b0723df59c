import type { TrackElement } from './types.ts';

/** The order in which the clips of a track are drawn: a later one lies above. */
export const byStartThenId = (a: TrackElement, b: TrackElement): number =>
  a.startTime - b.startTime || a.id.localeCompare(b.id);
