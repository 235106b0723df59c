import type { KeyframeCurvePatch, KeyframeInterpolation, PropertyPath } from '../../model/animation/types.ts';
import type { ElementRef, NewElement } from '../../model/elements/types.ts';
import type { ParamValue } from '../../model/params/types.ts';
import type { MediaAsset, TrackType } from '../../model/project/types.ts';
import type { MediaTime } from '../../model/time/types.ts';
import type { KeyframeRef } from '../../model/timeline/types.ts';
import type { Command } from '../command.ts';
import type { Editor } from '../editor.ts';

export interface CopiedElement {
  /** Where it was copied from. */
  readonly trackId: string;
  readonly trackType: TrackType;
  readonly element: NewElement;
}

export interface CopiedKeyframe {
  readonly propertyPath: PropertyPath;
  /** After the earliest copied keyframe. */
  readonly timeOffset: MediaTime;
  readonly value: ParamValue;
  readonly interpolation: KeyframeInterpolation;
  /** The curve at the key, for each channel of the value. */
  readonly curvePatches: readonly { readonly componentKey: string; readonly patch: KeyframeCurvePatch }[];
}

export type ClipboardEntry =
  | {
      readonly type: 'elements';
      readonly items: readonly CopiedElement[];
      /** The files that the clips show, which another project doesn't have. */
      readonly assets: readonly MediaAsset[];
    }
  | {
      readonly type: 'keyframes';
      readonly sourceElement: ElementRef;
      readonly items: readonly CopiedKeyframe[];
    };

export interface CopyContext {
  readonly editor: Editor;
  readonly selectedElements: readonly ElementRef[];
  readonly selectedKeyframes: readonly KeyframeRef[];
}

export interface PasteContext extends CopyContext {
  /** Where to paste on the timeline. */
  readonly time: MediaTime;
}

/** One kind of thing that can be copied. */
export interface ClipboardHandler<Entry extends ClipboardEntry = ClipboardEntry> {
  readonly type: Entry['type'];
  canCopy(context: CopyContext): boolean;
  copy(context: CopyContext): Entry | null;
  paste(input: { entry: Entry; context: PasteContext }): Command | null;
}

export type EntryOf<Type extends ClipboardEntry['type']> = Extract<ClipboardEntry, { type: Type }>;
