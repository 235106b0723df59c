import { isMaskableElement } from '../../model/elements/kinds.ts';
import type { ElementRef, MaskableElement } from '../../model/elements/types.ts';
import type { MaskInstance } from '../../model/masks/types.ts';
import { ElementCommand } from '../command.ts';

export interface MaskRef extends ElementRef {
  readonly maskId: string;
}

/** An edit of the masks that a film, picture or graphic carries. */
abstract class MasksCommand extends ElementCommand<MaskRef, MaskableElement> {
  protected override readonly accepts = isMaskableElement;

  protected abstract edit(masks: readonly MaskInstance[]): readonly MaskInstance[];

  protected update(element: MaskableElement): MaskableElement {
    return { ...element, masks: this.edit(element.masks ?? []) };
  }
}

export class RemoveMaskCommand extends MasksCommand {
  protected edit(masks: readonly MaskInstance[]): readonly MaskInstance[] {
    return masks.filter(({ id }) => id !== this.input.maskId);
  }
}

export class ToggleMaskInvertedCommand extends MasksCommand {
  protected edit(masks: readonly MaskInstance[]): readonly MaskInstance[] {
    return masks.map((mask) =>
      mask.id === this.input.maskId
        ? { ...mask, params: { ...mask.params, inverted: mask.params.inverted !== true } }
        : mask,
    );
  }
}
