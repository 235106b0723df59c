import { getElementVolume } from '../../audio/gain.ts';
import { applyFade, type FadeSide, removeFade } from '../../model/animation/audio-fades.ts';
import type { ElementRef, TrackElement } from '../../model/elements/types.ts';
import { withAnimations } from '../../model/elements/update.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { ElementCommand } from '../command.ts';

/** Fades between silence and the volume that the clip has now. */
export class ApplyAudioFadeCommand extends ElementCommand<
  ElementRef & { side: FadeSide; duration: MediaTime }
> {
  protected update(element: TrackElement): TrackElement {
    return withAnimations(
      element,
      applyFade({ ...this.input, element, volume: getElementVolume({ element }) }),
    );
  }
}

export class RemoveAudioFadeCommand extends ElementCommand<ElementRef & { side: FadeSide }> {
  protected update(element: TrackElement): TrackElement {
    return withAnimations(element, removeFade({ ...this.input, element }));
  }
}
