import type { ElementRef, TrackElement } from '../../model/elements/types.ts';
import { getDisplayTracks, mapSceneTracks, withElements } from '../../model/project/scene-tracks.ts';
import { buildEmptyTrack, validateElementTrackCompatibility } from '../../model/project/tracks.ts';
import type { SceneTracks, TrackType } from '../../model/project/types.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { insertTrack } from '../../model/timeline/placement.ts';
import { takeSoundsAlong } from '../../model/timeline/separated-sounds.ts';
import { createElementSelectionResult, TracksCommand } from '../command.ts';

export interface ElementMove {
  readonly elementId: string;
  readonly sourceTrackId: string;
  readonly targetTrackId: string;
  readonly newStartTime: MediaTime;
}

export interface MoveElementsInput {
  readonly moves: readonly ElementMove[];
  /** Tracks that the moves lead to and that are not there yet; `index` counts in display order. */
  readonly createTracks?: readonly {
    readonly id: string;
    readonly type: TrackType;
    readonly index: number;
  }[];
  /** What is selected then; all that moved when absent. */
  readonly targetSelection?: readonly ElementRef[];
}

/** Puts clips elsewhere as asked: it neither tests for overlaps nor makes room. */
export class MoveElementCommand extends TracksCommand<MoveElementsInput> {
  override settle(edit: Record<'before' | 'after', SceneTracks>): SceneTracks {
    const { moves, targetSelection = moves } = this.input;
    const dragged = new Set(targetSelection.map(({ elementId }) => elementId));
    return takeSoundsAlong({ ...edit, dragged, isInserted: moves.length > dragged.size });
  }

  protected change(tracks: SceneTracks): SceneTracks {
    const { moves, createTracks = [], targetSelection } = this.input;
    const extended = createTracks
      .toSorted((a, b) => a.index - b.index)
      .reduce(
        (current, { id, type, index }) =>
          insertTrack({ tracks: current, track: buildEmptyTrack({ id, type }), index }),
        tracks,
      );
    const tracksById = new Map(getDisplayTracks({ tracks: extended }).map((track) => [track.id, track]));
    // A later move of the same clip replaces an earlier one.
    const moved = new Map<string, { element: TrackElement; targetTrackId: string }>();
    for (const { elementId, sourceTrackId, targetTrackId, newStartTime } of moves) {
      const element = tracksById.get(sourceTrackId)?.elements.find(({ id }) => id === elementId);
      if (!element) throw new Error('Source track or element not found');
      const track = tracksById.get(targetTrackId);
      if (!track) throw new Error('Target track not found');
      const fit = validateElementTrackCompatibility({ element, track });
      if (!fit.isValid) throw new Error(fit.errorMessage);
      moved.set(elementId, { element: { ...element, startTime: newStartTime }, targetTrackId });
    }
    this.result = createElementSelectionResult(
      targetSelection ??
        [...moved].map(([elementId, { targetTrackId }]) => ({ trackId: targetTrackId, elementId })),
    );
    const arriving = [...moved.values()];
    return mapSceneTracks({
      tracks: extended,
      update: (track) => {
        const staying = track.elements.filter(({ id }) => !moved.has(id));
        const arrived = arriving.flatMap(({ element, targetTrackId }) =>
          targetTrackId === track.id ? [element] : [],
        );
        if (staying.length === track.elements.length && arrived.length === 0) return track;
        return withElements(track, [...staying, ...arrived]);
      },
    });
  }
}
