import type { PropertyPath } from '../animation/types.ts';
import type { ElementRef } from '../elements/types.ts';
import type { MediaTime } from '../time/types.ts';

/** A marker of a scene; its time is its identity. */
export interface Bookmark {
  readonly time: MediaTime;
  readonly note?: string;
  readonly color?: string;
  readonly duration?: MediaTime;
}

export interface KeyframeRef extends ElementRef {
  readonly propertyPath: PropertyPath;
  readonly keyframeId: string;
}

export interface MaskPointSelection extends ElementRef {
  readonly maskId: string;
  readonly pointIds: readonly string[];
}

export interface SelectionSnapshot {
  readonly selectedElements: readonly ElementRef[];
  readonly selectedKeyframes: readonly KeyframeRef[];
  readonly keyframeSelectionAnchor: KeyframeRef | null;
  readonly selectedMaskPoints: MaskPointSelection | null;
}
