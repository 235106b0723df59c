import { isVisualElement } from '../../model/elements/kinds.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import type { SceneTracks } from '../../model/project/types.ts';
import type { MediaTime } from '../../model/time/types.ts';

/** When the first picture of a scene appears; hidden clips don't count, clips on hidden tracks do. */
export function getFirstVisualStartTime({ tracks }: { tracks: SceneTracks }): MediaTime | null {
  const starts = [...tracks.overlay, tracks.main]
    .flatMap((track) => track.elements as readonly TrackElement[])
    .filter((element) => isVisualElement(element) && !element.hidden)
    .map(({ startTime }) => startTime);
  return starts.length > 0 ? starts.reduce((first, start) => Math.min(first, start)) : null;
}
