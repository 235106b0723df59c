import {
  removeElementKeyframe,
  retimeElementKeyframe,
  updateScalarKeyframeCurve,
  upsertPathKeyframe,
} from '../../model/animation/keyframes.ts';
import { buildEffectParamPath } from '../../model/animation/paths.ts';
import { type AnimationTarget, resolveAnimationTarget } from '../../model/animation/targets.ts';
import type { KeyframeCurvePatch, KeyframeInterpolation, PropertyPath } from '../../model/animation/types.ts';
import { hasKeyframesForPath } from '../../model/animation/values.ts';
import type { ElementRef, TrackElement } from '../../model/elements/types.ts';
import type { ParamValue } from '../../model/params/types.ts';
import { clampMediaTime } from '../../model/time/media-time.ts';
import type { MediaTime } from '../../model/time/types.ts';
import type { KeyframeRef } from '../../model/timeline/types.ts';
import { ElementCommand } from '../command.ts';

interface PathRef extends ElementRef {
  readonly propertyPath: PropertyPath;
}

/** An edit of one animated value. A path that the clip doesn't have changes nothing. */
abstract class PathCommand<Input extends PathRef> extends ElementCommand<Input> {
  protected abstract edit(element: TrackElement, target: AnimationTarget): TrackElement;

  protected update(element: TrackElement): TrackElement {
    const target = resolveAnimationTarget({ element, path: this.input.propertyPath });
    return target ? this.edit(element, target) : element;
  }
}

const withinElement = (time: MediaTime, { duration }: TrackElement) =>
  clampMediaTime({ time, min: 0, max: duration });

interface KeyframeValue {
  /** From the clip's start; held within the clip. */
  readonly time: MediaTime;
  readonly value: ParamValue;
  /** Without one a key keeps its way to the next. */
  readonly interpolation?: KeyframeInterpolation;
  /** The key to change, or the id of the new one. */
  readonly keyframeId?: string;
}

export type UpsertKeyframeInput = PathRef & KeyframeValue;

export class UpsertKeyframeCommand extends PathCommand<UpsertKeyframeInput> {
  protected edit(element: TrackElement, target: AnimationTarget): TrackElement {
    const { animations } = element;
    const time = withinElement(this.input.time, element);
    return { ...element, animations: upsertPathKeyframe({ ...this.input, ...target, animations, time }) };
  }
}

export interface RemoveKeyframeInput extends KeyframeRef {
  /** Becomes the clip's own value when no key is left, so that the picture stays as the user sees it. */
  readonly valueAtPlayhead: ParamValue | null;
}

export class RemoveKeyframeCommand extends PathCommand<RemoveKeyframeInput> {
  protected edit(element: TrackElement, target: AnimationTarget): TrackElement {
    const { propertyPath, valueAtPlayhead } = this.input;
    const animations = removeElementKeyframe({ ...this.input, animations: element.animations });
    const isStill = valueAtPlayhead !== null && !hasKeyframesForPath({ animations, propertyPath });
    return { ...(isStill ? target.setBaseValue({ value: valueAtPlayhead }) : element), animations };
  }
}

export class RetimeKeyframeCommand extends PathCommand<KeyframeRef & { nextTime: MediaTime }> {
  protected edit(element: TrackElement): TrackElement {
    const { animations } = element;
    const time = withinElement(this.input.nextTime, element);
    return { ...element, animations: retimeElementKeyframe({ ...this.input, animations, time }) };
  }
}

export interface KeyframeCurveInput extends KeyframeRef {
  /** "value", or the component of a colour. */
  readonly componentKey: string;
  readonly patch: KeyframeCurvePatch;
}

export class UpdateScalarKeyframeCurveCommand extends PathCommand<KeyframeCurveInput> {
  protected edit(element: TrackElement): TrackElement {
    const { animations } = element;
    return { ...element, animations: updateScalarKeyframeCurve({ ...this.input, animations }) };
  }
}

interface EffectParamRef extends ElementRef {
  readonly effectId: string;
  readonly paramKey: string;
}

export type UpsertEffectParamKeyframeInput = EffectParamRef & KeyframeValue;

export class UpsertEffectParamKeyframeCommand extends UpsertKeyframeCommand {
  constructor(input: UpsertEffectParamKeyframeInput) {
    super({ ...input, propertyPath: buildEffectParamPath(input) });
  }
}

export type EffectParamKeyframeRef = EffectParamRef & { readonly keyframeId: string };

/** Also for keys whose effect is gone. */
export class RemoveEffectParamKeyframeCommand extends ElementCommand<EffectParamKeyframeRef> {
  protected update(element: TrackElement): TrackElement {
    const { animations } = element;
    const propertyPath = buildEffectParamPath(this.input);
    return { ...element, animations: removeElementKeyframe({ ...this.input, animations, propertyPath }) };
  }
}
