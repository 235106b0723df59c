import type { ChannelLayout } from '../animation/types.ts';

export type ParamValue = number | boolean | string;

/** Flat map from a dotted key ("transform.positionX") to its value; the dots are part of the key. */
export type ElementParams = Readonly<Record<string, ParamValue>>;

export type ParamType = 'number' | 'boolean' | 'color' | 'select' | 'text' | 'font';

/** A clip, an effect instance, a mask: whatever keeps its values in `params`. */
export interface ParamHolder {
  readonly params?: ElementParams;
}

/** Describes one adjustable value; panels, keyframes and defaults all read it. */
export interface ParamDefinition {
  readonly key: string;
  readonly label: string;
  readonly type: ParamType;
  readonly default: ParamValue;
  /** Range and granularity, in shown units when there is a displayMultiplier. */
  readonly min?: number;
  readonly max?: number;
  readonly step?: number;
  /** Only false keeps a parameter out of keyframing. */
  readonly keyframable?: boolean;
  readonly options?: readonly { readonly value: string; readonly label: string }[];
  /** Shown only while each named parameter has exactly this value. */
  readonly dependencies?: readonly { readonly param: string; readonly equals: ParamValue }[];
  readonly group?: string;
  readonly displayMultiplier?: number;
  readonly unit?: 'percent';
  /** For a value that is kept elsewhere than under its key in `params`. */
  readonly read?: (input: { element: ParamHolder }) => ParamValue | null;
  readonly write?: <Element extends ParamHolder>(input: { element: Element; value: ParamValue }) => Element;
  /** For a value that is keyframed otherwise than others of its type. */
  readonly channels?: ChannelLayout;
}
