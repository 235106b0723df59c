import { groupBy } from '../../lib/group-by.ts';
import { generateUUID } from '../../lib/uuid.ts';
import { cloneAnimations } from '../../model/animation/keyframes.ts';
import type { ElementRef, TrackElement } from '../../model/elements/types.ts';
import { getDisplayTracks } from '../../model/project/scene-tracks.ts';
import type { SceneTracks } from '../../model/project/types.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { placeElements } from '../../model/timeline/placement.ts';
import type { CopiedElement } from '../clipboard/types.ts';
import { createElementSelectionResult, TracksCommand } from '../command.ts';
import { remapGroupId } from './remap-group.ts';

export interface PasteInput {
  readonly time: MediaTime;
  readonly clipboardItems: readonly CopiedElement[];
}

/** Pastes clips with their distances, those of one track together: above that track if there is room. */
export class PasteCommand extends TracksCommand<PasteInput> {
  protected change(tracks: SceneTracks): SceneTracks {
    const { time, clipboardItems } = this.input;
    const firstStart = clipboardItems.reduce(
      (first, { element }) => Math.min(first, element.startTime),
      Number.POSITIVE_INFINITY,
    );
    const pasted: ElementRef[] = [];
    let changed = tracks;
    for (const [sourceTrackId, items] of groupBy(clipboardItems, ({ trackId }) => trackId)) {
      const trackType = items[0]?.trackType;
      if (!trackType) continue;
      const copies = copyItems(items, time - firstStart);
      const sourceTrackIndex = getDisplayTracks({ tracks: changed }).findIndex(
        ({ id }) => id === sourceTrackId,
      );
      const placed = placeElements({
        tracks: changed,
        elements: copies,
        trackType,
        strategy: { type: 'aboveSource', sourceTrackIndex },
      });
      if (!placed) continue;
      changed = placed.updatedTracks;
      pasted.push(...copies.map(({ id }) => ({ trackId: placed.targetTrackId, elementId: id })));
    }
    if (pasted.length) this.result = createElementSelectionResult(pasted);
    return changed;
  }
}

function copyItems(items: readonly CopiedElement[], delay: MediaTime): TrackElement[] {
  const groups = new Map<string, string>();
  return items.map(({ element }) => ({
    ...remapGroupId({ element, remap: groups, nextId: generateUUID }),
    id: generateUUID(),
    startTime: Math.max(0, element.startTime + delay),
    animations: cloneAnimations({ animations: element.animations, shouldRegenerateKeyframeIds: true }),
  }));
}
