/*
 * Checks how the three levels of a selection depend on one another: the order in which they are
 * given up, how long a keyframe anchor lasts, and which levels a new selection clears. Each test
 * works on a manager of its own and needs no editor.
 */
import { expect, it } from 'vitest';
import { SelectionManager } from './selection-manager.ts';

const element = { trackId: 't', elementId: 'e' };
const keyframe = { ...element, propertyPath: 'opacity', keyframeId: 'k' };
const points = { ...element, maskId: 'm', pointIds: ['p'] };

it('gives up one level at a time, the most specific first', () => {
  const selection = new SelectionManager();
  selection.applySelectionPatch({
    patch: { selectedElements: [element], selectedKeyframes: [keyframe], selectedMaskPoints: points },
  });
  // Four rounds for three levels: the last one shows that nothing is left and that clearing then
  // answers `false`.
  const kinds = Array.from({ length: 4 }, () => {
    const kind = selection.getActiveSelectionKind();
    return [kind, selection.clearMostSpecificSelection()];
  });
  expect(kinds).toEqual([
    ['mask-points', true],
    ['keyframes', true],
    ['elements', true],
    [null, false],
  ]);
});

it('keeps the anchor of a keyframe selection until it is empty or another one is given', () => {
  const selection = new SelectionManager();
  const anchorAfter = (input: Parameters<SelectionManager['setSelectedKeyframes']>[0]) => {
    selection.setSelectedKeyframes(input);
    return selection.getKeyframeSelectionAnchor();
  };
  expect(anchorAfter({ keyframes: [keyframe], anchorKeyframe: keyframe })).toBe(keyframe);
  expect(anchorAfter({ keyframes: [keyframe, keyframe] })).toBe(keyframe);
  expect(anchorAfter({ keyframes: [keyframe], anchorKeyframe: null })).toBeNull();
  // An anchor that is given is stored even with no keyframes; the next call gives none and so
  // loses it.
  expect(anchorAfter({ keyframes: [], anchorKeyframe: keyframe })).toBe(keyframe);
  expect(anchorAfter({ keyframes: [] })).toBeNull();
});

it('selects clips instead of their keyframes and mask points, and both beside the clips', () => {
  const selection = new SelectionManager();
  selection.setSelectedElements({ elements: [element] });
  selection.setSelectedKeyframes({ keyframes: [keyframe] });
  const snapshot = selection.getSnapshot();
  // A selection without points still clears the keyframes, but is itself stored as `null`.
  selection.setSelectedMaskPoints({ selection: { ...points, pointIds: [] } });
  expect(selection.getSnapshot()).toMatchObject({ selectedElements: [element], selectedKeyframes: [] });
  expect(selection.getSelectedMaskPointSelection()).toBeNull();
  selection.restoreSnapshot({ snapshot });
  expect(selection.getSnapshot()).toEqual(snapshot);
  // The restored snapshot holds a keyframe, which choosing clips has to drop.
  selection.setSelectedElements({ elements: [element] });
  expect(selection.getActiveSelectionKind()).toBe('elements');
});
