import { groupBy } from '../../lib/group-by.ts';
import { mapShared } from '../../lib/map-shared.ts';
import type { ElementRef, ElementUpdates, TrackElement } from '../../model/elements/types.ts';
import { applyElementUpdate } from '../../model/elements/update.ts';
import { mapSceneTracks, withElements } from '../../model/project/scene-tracks.ts';
import type { SceneTracks } from '../../model/project/types.ts';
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
        if (!updates) return track;
        const byElement = groupBy(updates, ({ elementId }) => elementId);
        const apply = (element: TrackElement, { patch }: ElementUpdate) =>
          applyElementUpdate({ element, patch });
        return withElements(
          track,
          mapShared<TrackElement>(track.elements, (element) =>
            (byElement.get(element.id) ?? []).reduce(apply, element),
          ),
        );
      },
    });
  }
}
