import {
  applyPreset,
  type PresetApplication,
  stripPresetKeyframes,
} from '../../model/animation/preset-keys.ts';
import type { PresetKind } from '../../model/animation/presets.ts';
import type { ElementRef, TrackElement } from '../../model/elements/types.ts';
import { withAnimations } from '../../model/elements/update.ts';
import { ElementCommand } from '../command.ts';

export class ApplyAnimationPresetCommand extends ElementCommand<ElementRef & PresetApplication> {
  protected update(element: TrackElement): TrackElement {
    return withAnimations(element, applyPreset({ ...this.input, element }));
  }
}

export class RemoveAnimationPresetCommand extends ElementCommand<ElementRef & { kind: PresetKind }> {
  protected update(element: TrackElement): TrackElement {
    const { animations } = element;
    return withAnimations(element, stripPresetKeyframes({ animations, kind: this.input.kind }));
  }
}
