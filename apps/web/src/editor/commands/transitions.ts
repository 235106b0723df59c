import { mapShared } from '../../lib/map-shared.ts';
import { stripPresetKeyframes } from '../../model/animation/preset-keys.ts';
import type { PresetKind } from '../../model/animation/presets.ts';
import type { ElementRef, TrackElement } from '../../model/elements/types.ts';
import { withAnimations, withoutTransition } from '../../model/elements/update.ts';
import { updateTrackInSceneTracks, withElements } from '../../model/project/scene-tracks.ts';
import { getElementEnd } from '../../model/project/tracks.ts';
import type { SceneTracks } from '../../model/project/types.ts';
import { takesTransitions } from '../../model/transitions/targets.ts';
import type { ElementTransition } from '../../model/transitions/types.ts';
import { TracksCommand } from '../command.ts';

const withoutPreset = (element: TrackElement, kind: PresetKind) =>
  withAnimations(element, stripPresetKeyframes({ animations: element.animations, kind }));

/** Sets the way from a clip into the next, in place of the one's exit and the other's entrance; null removes it. */
export class SetClipTransitionCommand extends TracksCommand<
  ElementRef & { transition: ElementTransition | null }
> {
  protected change(tracks: SceneTracks): SceneTracks {
    const { trackId } = this.input;
    return updateTrackInSceneTracks({
      tracks,
      trackId,
      update: (track) => withElements(track, this.#edit(track.elements)),
    });
  }

  #edit(elements: readonly TrackElement[]): readonly TrackElement[] {
    const { elementId, transition } = this.input;
    const outgoing = elements.filter(takesTransitions).find(({ id }) => id === elementId);
    if (!outgoing) return elements;
    if (!transition) return mapShared(elements, (one) => (one === outgoing ? withoutTransition(one) : one));
    const incoming = elements.find((one) => one !== outgoing && one.startTime === getElementEnd(outgoing));
    return mapShared(elements, (one) => {
      if (one === outgoing) return withoutPreset({ ...outgoing, transitionOut: transition }, 'out');
      return one === incoming ? withoutPreset(one, 'in') : one;
    });
  }
}
