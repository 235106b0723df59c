import { generateUUID } from '../../lib/uuid.ts';
import { removeGroupFromTracks } from '../../model/elements/source-audio.ts';
import type { ElementRef } from '../../model/elements/types.ts';
import { findElementInSceneTracks, mapSceneElements } from '../../model/project/scene-tracks.ts';
import type { SceneTracks } from '../../model/project/types.ts';
import { TracksCommand } from '../command.ts';

interface Refs {
  readonly refs: readonly ElementRef[];
}

/** Binds clips together; each leaves the group it belonged to. */
export class GroupElementsCommand extends TracksCommand<Refs> {
  protected change(tracks: SceneTracks): SceneTracks {
    const ids = new Set(this.input.refs.map(({ elementId }) => elementId));
    if (ids.size < 2) return tracks;
    const groupId = generateUUID();
    return mapSceneElements({
      tracks,
      update: (element) => (ids.has(element.id) ? { ...element, groupId } : element),
    });
  }
}

/** Dissolves the whole group of each clip. */
export class UngroupElementsCommand extends TracksCommand<Refs> {
  protected change(tracks: SceneTracks): SceneTracks {
    return this.input.refs
      .flatMap((ref) => findElementInSceneTracks({ tracks, ...ref })?.groupId ?? [])
      .reduce((current, groupId) => removeGroupFromTracks({ tracks: current, groupId }), tracks);
  }
}
