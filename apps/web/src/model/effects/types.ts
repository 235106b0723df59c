/*
 * Describes an effect at three stages: a definition states its parameters and how it renders, an
 * instance holds the values chosen for one element, and the pass input joins such values with a
 * pixel size, from which the renderer's functions work out uniforms or whole passes.
 */
import type { EffectPass } from '../../core/frame.ts';
import type { ElementParams, ParamDefinition } from '../params/types.ts';

/** One clip effect on an element. */
export interface EffectInstance {
  readonly id: string;
  readonly type: string;
  readonly params: ElementParams;
  readonly enabled: boolean;
}

export type { EffectPass };

export interface EffectPassInput {
  readonly effectParams: ElementParams;
  readonly width: number;
  readonly height: number;
}

export interface EffectDefinition {
  readonly type: string;
  readonly name: string;
  readonly keywords: readonly string[];
  readonly params: readonly ParamDefinition[];
  readonly renderer: {
    readonly passes: readonly {
      readonly shader: string;
      readonly uniforms: (input: EffectPassInput) => EffectPass['uniforms'];
    }[];
    /** Replaces the static passes when their number depends on the values. */
    readonly buildPasses?: (input: EffectPassInput) => readonly EffectPass[];
  };
}
