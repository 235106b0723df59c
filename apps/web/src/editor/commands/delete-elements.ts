import type { ElementRef } from '../../model/elements/types.ts';
import { mapSceneTracks, withElements } from '../../model/project/scene-tracks.ts';
import type { SceneTracks } from '../../model/project/types.ts';
import { createElementSelectionResult, TracksCommand } from '../command.ts';
import { getElementIdsByTrack } from './named-elements.ts';

export class DeleteElementsCommand extends TracksCommand<{ elements: readonly ElementRef[] }> {
  protected change(tracks: SceneTracks): SceneTracks {
    this.result = createElementSelectionResult([]);
    const named = getElementIdsByTrack(this.input.elements);
    return mapSceneTracks({
      tracks,
      update: (track) => {
        const ids = named.get(track.id);
        return ids
          ? withElements(
              track,
              track.elements.filter(({ id }) => !ids.has(id)),
            )
          : track;
      },
    });
  }
}
