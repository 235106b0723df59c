/*
 * Holds the selection in one object and swaps it for a new one with every change, then tells the
 * subscribers. The setters differ in what they clear: choosing clips drops keyframes and mask
 * points, while choosing one of these two drops the other and leaves the clips.
 * `getActiveSelectionKind` ranks the levels, and `clearMostSpecificSelection` follows that rank.
 */
import type { ElementRef } from '../../model/elements/types.ts';
import type { KeyframeRef, MaskPointSelection, SelectionSnapshot } from '../../model/timeline/types.ts';
import { Observable } from '../observable.ts';

export type SelectionKind = 'mask-points' | 'keyframes' | 'elements';

/**
 * Every manager starts with this same object, so it must be spread into a new one and not altered.
 */
const NOTHING: SelectionSnapshot = {
  selectedElements: [],
  selectedKeyframes: [],
  keyframeSelectionAnchor: null,
  selectedMaskPoints: null,
};

/** What the user has selected: clips, keyframes of them, points of a drawn mask. */
export class SelectionManager extends Observable {
  /** Replaced as a whole with every change, so it is its own snapshot. */
  #selected = NOTHING;

  getSelectedElements(): readonly ElementRef[] {
    return this.#selected.selectedElements;
  }

  getSelectedKeyframes(): readonly KeyframeRef[] {
    return this.#selected.selectedKeyframes;
  }

  getKeyframeSelectionAnchor(): KeyframeRef | null {
    return this.#selected.keyframeSelectionAnchor;
  }

  getSelectedMaskPointSelection(): MaskPointSelection | null {
    return this.#selected.selectedMaskPoints;
  }

  /** The most specific kind of which something is selected. */
  getActiveSelectionKind(): SelectionKind | null {
    const { selectedElements, selectedKeyframes, selectedMaskPoints } = this.#selected;
    // A mask selection with an empty `pointIds`, which a patch can bring in, counts as none and
    // falls through.
    if (selectedMaskPoints?.pointIds.length) return 'mask-points';
    if (selectedKeyframes.length) return 'keyframes';
    return selectedElements.length ? 'elements' : null;
  }

  getSnapshot(): SelectionSnapshot {
    return this.#selected;
  }

  setSelectedElements({ elements }: { elements: readonly ElementRef[] }): void {
    this.#select({ ...NOTHING, selectedElements: elements });
  }

  /** Without an anchor the present one stays, unless no keyframe is left selected. */
  setSelectedKeyframes(input: {
    keyframes: readonly KeyframeRef[];
    anchorKeyframe?: KeyframeRef | null;
  }): void {
    const { keyframes, anchorKeyframe } = input;
    // `undefined` and `null` differ here: the first keeps the present anchor, the second takes it
    // away.
    const kept = keyframes.length ? this.#selected.keyframeSelectionAnchor : null;
    this.#select({
      selectedKeyframes: keyframes,
      keyframeSelectionAnchor: anchorKeyframe === undefined ? kept : anchorKeyframe,
      selectedMaskPoints: null,
    });
  }

  setSelectedMaskPoints({ selection }: { selection: MaskPointSelection | null }): void {
    // The clips are not in the patch and therefore stay selected.
    this.#select({
      selectedKeyframes: [],
      keyframeSelectionAnchor: null,
      selectedMaskPoints: selection?.pointIds.length ? selection : null,
    });
  }

  clearSelection(): void {
    this.#select(NOTHING);
  }

  clearKeyframeSelection(): void {
    this.#select({ selectedKeyframes: [], keyframeSelectionAnchor: null });
  }

  clearMaskPointSelection(): void {
    // Without this check the subscribers would be told of a change that is none.
    if (this.#selected.selectedMaskPoints) this.#select({ selectedMaskPoints: null });
  }

  /** Takes away one level at a time; says whether there was one. */
  clearMostSpecificSelection(): boolean {
    const kind = this.getActiveSelectionKind();
    if (kind === 'mask-points') this.clearMaskPointSelection();
    else if (kind === 'keyframes') this.clearKeyframeSelection();
    else if (kind === 'elements') this.clearSelection();
    return kind !== null;
  }

  applySelectionPatch({ patch }: { patch: Partial<SelectionSnapshot> }): SelectionSnapshot {
    // The patch is laid over as it is, without the exclusions of the setters, so all three levels
    // can be present at once.
    this.#select(patch);
    return this.#selected;
  }

  restoreSnapshot({ snapshot }: { snapshot: SelectionSnapshot }): void {
    this.#select(snapshot);
  }

  #select(patch: Partial<SelectionSnapshot>): void {
    // A new object is made even for equal values, which leaves earlier snapshots as they were.
    this.#selected = { ...this.#selected, ...patch };
    this.notify();
  }
}
