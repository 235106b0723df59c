import { groupBy } from '../../lib/group-by.ts';
import { mapShared } from '../../lib/map-shared.ts';
import type { ElementRef, ElementUpdates, TrackElement } from '../../model/elements/types.ts';
import { applyElementUpdate } from '../../model/elements/update.ts';
import { mapSceneTracks, withElements } from '../../model/project/scene-tracks.ts';
import type { SceneTracks } from '../../model/project/types.ts';
import { pushFollowers } from '../../model/timeline/room.ts';
import { TracksCommand } from '../command.ts';

export interface ElementUpdate extends ElementRef {
  /** Fields to replace; of `params` only the given keys. */
  readonly patch: ElementUpdates;
}

export class UpdateElementsCommand extends TracksCommand<{ updates: readonly ElementUpdate[] }> {
  protected change(tracks: SceneTracks): SceneTracks {
    const byTrack = groupBy(this.input.updates, ({ trackId }) => trackId);
    return mapSceneTracks({
      tracks,
      update: (track) => {
        const updates = byTrack.get(track.id);
        return updates ? withElements(track, updateElements(track.elements, updates)) : track;
      },
    });
  }
}

function updateElements(
  elements: readonly TrackElement[],
  updates: readonly ElementUpdate[],
): readonly TrackElement[] {
  const byElement = groupBy(updates, ({ elementId }) => elementId);
  const slowed = new Set<TrackElement>();
  const updated = mapShared(elements, (element) => {
    const own = byElement.get(element.id) ?? [];
    const apply = (current: TrackElement, { patch }: ElementUpdate) =>
      applyElementUpdate({ element: current, patch });
    const changed = own.reduce(apply, element);
    if (changed.duration > element.duration && own.some(({ patch }) => 'retime' in patch))
      slowed.add(changed);
    return changed;
  });
  return slowed.size ? pushFollowers(updated, slowed) : updated;
}
