import type { MediaTime } from '../time/types.ts';

/** Address of one animatable value: "opacity", "params.fill", "effects.ID.params.intensity". */
export type PropertyPath = string;

/** Bezier handle relative to its key: `dt` whole ticks, `dv` in the value's own unit. */
export interface KeyframeHandle {
  readonly dt: MediaTime;
  readonly dv: number;
}

export type KeyframeSegment = 'step' | 'linear' | 'bezier';
/** What callers call a segment: "hold" is stored as "step". */
export type KeyframeInterpolation = 'linear' | 'hold' | 'bezier';
export type Extrapolation = 'hold' | 'linear';

/** Key times count from the element's start. */
export interface ScalarKeyframe {
  readonly id: string;
  readonly time: MediaTime;
  readonly value: number;
  readonly leftHandle?: KeyframeHandle;
  readonly rightHandle?: KeyframeHandle;
  readonly segmentToNext: KeyframeSegment;
  readonly tangentMode: string;
}

export interface ScalarChannel {
  readonly keys: readonly ScalarKeyframe[];
  readonly extrapolation?: { readonly before: Extrapolation; readonly after: Extrapolation };
}

export interface DiscreteKeyframe {
  readonly id: string;
  readonly time: MediaTime;
  readonly value: string | boolean;
}

export interface DiscreteChannel {
  readonly keys: readonly DiscreteKeyframe[];
}

export type LeafChannel = ScalarChannel | DiscreteChannel;
/** A colour has four channels: linear-light "r", "g", "b", and "a". */
export type CompositeChannel = { readonly [component: string]: LeafChannel };
export type ChannelData = LeafChannel | CompositeChannel;
export type ElementAnimations = Readonly<Record<PropertyPath, ChannelData>>;
