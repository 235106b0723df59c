import { buildDefaultEffectInstance } from '../../model/effects/registry.ts';
import type { EffectInstance } from '../../model/effects/types.ts';
import { isVisualElement } from '../../model/elements/kinds.ts';
import type { ElementRef, VisualElement } from '../../model/elements/types.ts';
import type { ParamValue } from '../../model/params/types.ts';
import { ElementCommand } from '../command.ts';

type Effects = readonly EffectInstance[];

export interface ClipEffectRef extends ElementRef {
  readonly effectId: string;
}

/** An edit of the list of effects that a drawn clip carries; they apply in this order. */
abstract class ClipEffectsCommand<Input extends ElementRef> extends ElementCommand<Input, VisualElement> {
  protected override readonly accepts = isVisualElement;

  protected abstract edit(effects: Effects): Effects;

  protected update(element: VisualElement): VisualElement {
    return { ...element, effects: this.edit(element.effects ?? []) };
  }
}

export class AddClipEffectCommand extends ClipEffectsCommand<ElementRef & { effectType: string }> {
  #effectId: string | null = null;

  /** Null when there was no drawn clip to add it to. */
  getEffectId(): string | null {
    return this.#effectId;
  }

  protected edit(effects: Effects): Effects {
    const effect = buildDefaultEffectInstance(this.input);
    this.#effectId = effect.id;
    return [...effects, effect];
  }
}

/** Params without a value stay as they are. */
export class UpdateClipEffectParamsCommand extends ClipEffectsCommand<
  ClipEffectRef & { params: Readonly<Record<string, ParamValue | undefined>> }
> {
  protected edit(effects: Effects): Effects {
    const given = Object.entries(this.input.params).filter(
      (entry): entry is [string, ParamValue] => entry[1] !== undefined,
    );
    return effects.map((effect) =>
      effect.id === this.input.effectId
        ? { ...effect, params: { ...effect.params, ...Object.fromEntries(given) } }
        : effect,
    );
  }
}

export class RemoveClipEffectCommand extends ClipEffectsCommand<ClipEffectRef> {
  protected edit(effects: Effects): Effects {
    return effects.filter(({ id }) => id !== this.input.effectId);
  }
}

export class ToggleClipEffectCommand extends ClipEffectsCommand<ClipEffectRef> {
  protected edit(effects: Effects): Effects {
    return effects.map((effect) =>
      effect.id === this.input.effectId ? { ...effect, enabled: !effect.enabled } : effect,
    );
  }
}

export class ReorderClipEffectsCommand extends ClipEffectsCommand<
  ElementRef & { fromIndex: number; toIndex: number }
> {
  protected edit(effects: Effects): Effects {
    const effect = effects[this.input.fromIndex];
    return effect
      ? effects.filter((one) => one !== effect).toSpliced(this.input.toIndex, 0, effect)
      : effects;
  }
}
