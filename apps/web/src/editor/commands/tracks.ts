import { generateUUID } from '../../lib/uuid.ts';
import { updateTrackInSceneTracks } from '../../model/project/scene-tracks.ts';
import { buildEmptyTrack, canTrackBeHidden, canTrackHaveAudio } from '../../model/project/tracks.ts';
import type { SceneTracks, TrackType } from '../../model/project/types.ts';
import { getDefaultInsertIndexForTrack, insertTrack } from '../../model/timeline/placement.ts';
import { TracksCommand } from '../command.ts';

/** Adds an empty track. It lasts only if the same step puts a clip on it. */
export class AddTrackCommand extends TracksCommand<{ type: TrackType; index?: number }> {
  readonly #trackId = generateUUID();

  getTrackId(): string {
    return this.#trackId;
  }

  protected change(tracks: SceneTracks): SceneTracks {
    const { type, index = getDefaultInsertIndexForTrack({ tracks, trackType: type }) } = this.input;
    return insertTrack({ tracks, track: buildEmptyTrack({ id: this.#trackId, type }), index });
  }
}

/** Removes a track with its clips; the main track stays. */
export class RemoveTrackCommand extends TracksCommand<string> {
  protected change({ overlay, main, audio }: SceneTracks): SceneTracks {
    const isOther = ({ id }: { id: string }) => id !== this.input;
    return { overlay: overlay.filter(isOther), main, audio: audio.filter(isOther) };
  }
}

export class ToggleTrackMuteCommand extends TracksCommand<string> {
  protected change(tracks: SceneTracks): SceneTracks {
    return updateTrackInSceneTracks({
      tracks,
      trackId: this.input,
      update: (track) => (canTrackHaveAudio(track) ? { ...track, muted: !track.muted } : track),
    });
  }
}

export class ToggleTrackVisibilityCommand extends TracksCommand<string> {
  protected change(tracks: SceneTracks): SceneTracks {
    return updateTrackInSceneTracks({
      tracks,
      trackId: this.input,
      update: (track) => (canTrackBeHidden(track) ? { ...track, hidden: !track.hidden } : track),
    });
  }
}

/** Replaces all tracks of the scene: the end of a live preview. */
export class TracksSnapshotCommand extends TracksCommand<SceneTracks> {
  protected change(): SceneTracks {
    return this.input;
  }
}
