import { byStartThenId } from '../../model/elements/order.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import type { OverlayTrack, SceneTracks } from '../../model/project/types.ts';

/** The tracks that are drawn, from bottom to top: the main track, then the overlay tracks from the last to the first. */
export const listDrawnTracks = ({ main, overlay }: SceneTracks): OverlayTrack[] =>
  [...overlay, main].filter((track) => !track.hidden).reverse();

/** A track's clips that are drawn, from bottom to top. */
export const listDrawnElements = (track: OverlayTrack): TrackElement[] =>
  (track.elements as readonly TrackElement[])
    .filter((element) => !('hidden' in element && element.hidden))
    .sort(byStartThenId);
