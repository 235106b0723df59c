import { generateUUID } from '../../lib/uuid.ts';
import { cloneAnimations } from '../../model/animation/keyframes.ts';
import type { ElementRef, TrackElement } from '../../model/elements/types.ts';
import { getDisplayTracks } from '../../model/project/scene-tracks.ts';
import type { SceneTracks } from '../../model/project/types.ts';
import { placeElements } from '../../model/timeline/placement.ts';
import { createElementSelectionResult, TracksCommand } from '../command.ts';
import { getElementIdsByTrack } from './named-elements.ts';
import { remapGroupId } from './remap-group.ts';

/** Copies clips where they stand, each track's copies onto a new track on top. */
export class DuplicateElementsCommand extends TracksCommand<{ elements: readonly ElementRef[] }> {
  #duplicated: readonly ElementRef[] = [];

  getDuplicatedElements(): readonly ElementRef[] {
    return this.#duplicated;
  }

  protected change(tracks: SceneTracks): SceneTracks {
    const named = getElementIdsByTrack(this.input.elements);
    const groups = new Map<string, string>();
    const copy = (element: TrackElement): TrackElement => ({
      ...remapGroupId({ element, remap: groups, nextId: generateUUID }),
      id: generateUUID(),
      name: `${element.name} (copy)`,
      animations: cloneAnimations({ animations: element.animations, shouldRegenerateKeyframeIds: true }),
    });
    const duplicated: ElementRef[] = [];
    let changed = tracks;
    for (const track of getDisplayTracks({ tracks })) {
      const copies = track.elements.filter(({ id }) => named.get(track.id)?.has(id)).map(copy);
      if (copies.length === 0) continue;
      const placed = placeElements({
        tracks: changed,
        elements: copies,
        trackType: track.type,
        strategy: { type: 'alwaysNew', position: 'highest' },
      });
      if (!placed) continue;
      changed = placed.updatedTracks;
      duplicated.push(...copies.map(({ id }) => ({ trackId: placed.targetTrackId, elementId: id })));
    }
    this.#duplicated = duplicated;
    if (duplicated.length) this.result = createElementSelectionResult(duplicated);
    return changed;
  }
}
