import { isReversibleElement } from '../../model/elements/kinds.ts';
import { getCellParams, type SplitLayout } from '../../model/elements/split-layouts.ts';
import type { ElementRef, RetimableElement, TrackElement } from '../../model/elements/types.ts';
import { applyElementUpdate } from '../../model/elements/update.ts';
import {
  updateElementInSceneTracks,
  updateTrackInSceneTracks,
  withElements,
} from '../../model/project/scene-tracks.ts';
import type { SceneTracks } from '../../model/project/types.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { freezeFrame } from '../../model/timeline/freeze.ts';
import { ElementCommand, TracksCommand } from '../command.ts';

export class ToggleReverseCommand extends ElementCommand<ElementRef, RetimableElement> {
  protected override readonly accepts = isReversibleElement;

  protected update({ reversed, ...element }: RetimableElement): TrackElement {
    return reversed ? element : { ...element, reversed: true };
  }
}

/** Each clip takes the next cell, as long as there is one. Keyframes set by hand stay as they are. */
export class ApplySplitLayoutCommand extends TracksCommand<{
  refs: readonly ElementRef[];
  layout: SplitLayout;
  canvasWidth: number;
  canvasHeight: number;
}> {
  protected change(tracks: SceneTracks): SceneTracks {
    return this.input.refs.reduce((placed, ref, index) => {
      const cell = this.input.layout.cells[index];
      if (!cell) return placed;
      const patch = { params: getCellParams({ ...this.input, cell }) };
      const update = (element: TrackElement) => applyElementUpdate({ element, patch });
      return updateElementInSceneTracks({ tracks: placed, ...ref, update });
    }, tracks);
  }
}

export class FreezeFrameCommand extends TracksCommand<ElementRef & { playheadTime: MediaTime }> {
  protected change(tracks: SceneTracks): SceneTracks {
    return updateTrackInSceneTracks({
      tracks,
      trackId: this.input.trackId,
      update: (track) => withElements(track, freezeFrame({ ...this.input, elements: track.elements })),
    });
  }
}
