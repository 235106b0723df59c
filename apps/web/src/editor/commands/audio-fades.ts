import { applyFade, type FadeSide, removeFade } from '../../model/animation/audio-fades.ts';
import type { ElementRef, TrackElement } from '../../model/elements/types.ts';
import { withAnimations } from '../../model/elements/update.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { ElementCommand } from '../command.ts';

export class ApplyAudioFadeCommand extends ElementCommand<
  ElementRef & { side: FadeSide; duration: MediaTime }
> {
  protected update(element: TrackElement): TrackElement {
    return withAnimations(element, applyFade({ ...this.input, element }));
  }
}

export class RemoveAudioFadeCommand extends ElementCommand<ElementRef & { side: FadeSide }> {
  protected update(element: TrackElement): TrackElement {
    return withAnimations(element, removeFade({ ...this.input, element }));
  }
}
