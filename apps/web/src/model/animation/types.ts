import type { ParamValue } from '../params/types.ts';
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

export interface LinearRgba {
  readonly r: number;
  readonly g: number;
  readonly b: number;
  readonly a: number;
}

/** One channel of a parameter's value. */
export interface ChannelComponent {
  readonly key: string;
  readonly valueKind: 'scalar' | 'discrete';
  readonly defaultInterpolation: KeyframeInterpolation;
}

/** How a parameter's value is spread over channels: a number over one, a colour over four. */
export type ChannelLayout =
  | { readonly kind: 'leaf'; readonly component: ChannelComponent }
  | {
      readonly kind: 'composite';
      readonly components: readonly ChannelComponent[];
      /** Null when the value cannot be taken apart. */
      readonly decompose: (value: string) => Readonly<Record<string, number>> | null;
    };

/** What is absent stays; a handle given as null is removed. */
export interface KeyframeCurvePatch {
  readonly leftHandle?: KeyframeHandle | null;
  readonly rightHandle?: KeyframeHandle | null;
  readonly segmentToNext?: KeyframeSegment;
  readonly tangentMode?: string;
}

/** One keyframe as the timeline lists it. */
export interface ElementKeyframe {
  readonly propertyPath: PropertyPath;
  readonly id: string;
  readonly time: MediaTime;
  /** What the path shows at the key: for a colour its hex text. */
  readonly value: ParamValue;
  /** How the value runs on from here. */
  readonly interpolation: KeyframeInterpolation;
}
