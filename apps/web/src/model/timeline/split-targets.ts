import { isSameElement } from '../elements/queries.ts';
import type { ElementRef } from '../elements/types.ts';

/** What a cut at the playhead divides: the selected clips under it, else the main track's, else all under it. */
export function resolveSplitTargets(input: {
  selected: readonly ElementRef[];
  atPlayhead: readonly ElementRef[];
  mainTrackId?: string;
}): readonly ElementRef[] {
  const { selected, atPlayhead, mainTrackId } = input;
  const targets = selected.filter((ref) => atPlayhead.some((one) => isSameElement(one, ref)));
  if (targets.length > 0) return targets;
  return mainTrackId ? atPlayhead.filter(({ trackId }) => trackId === mainTrackId) : atPlayhead;
}
