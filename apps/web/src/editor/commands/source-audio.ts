import { generateUUID } from '../../lib/uuid.ts';
import { isStillFrame } from '../../model/elements/kinds.ts';
import { findMediaAsset } from '../../model/elements/queries.ts';
import {
  buildSeparatedAudioElement,
  canExtractSourceAudio,
  findLinkedAudio,
  isSourceAudioSeparated,
  removeGroupFromTracks,
} from '../../model/elements/source-audio.ts';
import type { ElementRef, VideoElement } from '../../model/elements/types.ts';
import { findElementInSceneTracks, updateElementInSceneTracks } from '../../model/project/scene-tracks.ts';
import type { SceneTracks } from '../../model/project/types.ts';
import { placeElements } from '../../model/timeline/placement.ts';
import { TracksCommand } from '../command.ts';
import type { Editor } from '../editor.ts';

/** Gives a film's sound a clip of its own, gives it back, or ends the link between the two. */
export class ToggleSourceAudioSeparationCommand extends TracksCommand<ElementRef> {
  protected change(tracks: SceneTracks, { media }: Editor): SceneTracks {
    const element = findElementInSceneTracks({ tracks, ...this.input });
    if (element?.type !== 'video' || isStillFrame(element)) return tracks;
    if (element.groupId && findLinkedAudio({ tracks, element })) {
      return removeGroupFromTracks({ tracks, groupId: element.groupId });
    }
    if (isSourceAudioSeparated({ element })) return this.#enable(tracks, true);
    const asset = findMediaAsset({ element, mediaAssets: media.getAssets() });
    if (!canExtractSourceAudio(element, asset) || element.duration <= 0) return tracks;
    const extracted = extractAudio(tracks, element);
    return extracted ? this.#enable(extracted, false) : tracks;
  }

  #enable(tracks: SceneTracks, isSourceAudioEnabled: boolean): SceneTracks {
    return updateElementInSceneTracks<VideoElement>({
      tracks,
      ...this.input,
      update: (element) => ({ ...element, isSourceAudioEnabled }),
    });
  }
}

function extractAudio(tracks: SceneTracks, film: VideoElement): SceneTracks | undefined {
  const audio = { ...buildSeparatedAudioElement({ sourceElement: film }), id: generateUUID() };
  return placeElements({
    tracks,
    elements: [audio],
    trackType: 'audio',
    strategy: { type: 'firstAvailable' },
  })?.updatedTracks;
}
