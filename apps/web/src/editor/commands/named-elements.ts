import { groupBy } from '../../lib/group-by.ts';
import type { ElementRef } from '../../model/elements/types.ts';

/** Which clips of which track the references name. */
export const getElementIdsByTrack = (
  elements: readonly ElementRef[],
): ReadonlyMap<string, ReadonlySet<string>> =>
  new Map(
    [...groupBy(elements, ({ trackId }) => trackId)].map(([trackId, refs]) => [
      trackId,
      new Set(refs.map(({ elementId }) => elementId)),
    ]),
  );
