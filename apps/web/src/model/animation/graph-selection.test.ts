import { expect, it } from 'vitest';
import { key } from '../../../testing/keyframes.ts';
import { film, row, scene } from '../../../testing/timeline.ts';
import { resolveGraphEditorSelectionState } from './graph-selection.ts';
import type { ElementAnimations } from './types.ts';

const channel = (...values: number[]) => ({ keys: values.map((value, index) => key(index * 10, value)) });

const animations: ElementAnimations = {
  opacity: channel(0, 0.5, 0.5, 1),
  color: { r: channel(0, 1), g: channel(1, 0), b: channel(0, 0), a: channel(1, 1) },
  pair: { x: channel(0), y: channel(0, 1) },
  held: { keys: [key(0, 0, { segmentToNext: 'step' }), key(10, 1)] },
  instant: { keys: [key(0, 0, { segmentToNext: 'bezier' }), key(0, 1, { id: 'twin' })] },
  flag: { keys: [{ id: '0', time: 0, value: true }] },
};
const tracks = scene(row('main', film('A', 0, 1, { animations }), film('B', 1, 2)));

/** Each as "clip path key". */
const resolve = (...selected: string[]) =>
  resolveGraphEditorSelectionState({
    tracks,
    selectedKeyframes: selected.map((text) => {
      const [elementId = '', propertyPath = '', keyframeId = ''] = text.split(' ');
      return { trackId: 'main', elementId, propertyPath, keyframeId };
    }),
  });

it.each([
  ['no-keyframe-selected', []],
  ['selected-element-missing', ['Z opacity 0']],
  ['selected-keyframes-span-multiple-elements', ['A opacity 0', 'B opacity 0']],
  ['multiple-keyframes-selected', ['A opacity 0', 'A opacity 10', 'A opacity 20']],
  ['selected-element-has-no-animations', ['B opacity 0']],
  ['selected-keyframe-has-no-scalar-channel', ['A flag 0']],
  ['selected-keyframe-missing-on-channel', ['A opacity gone']],
  ['selected-properties-have-no-shared-component', ['A opacity 0', 'A pair 0']],
  ['selected-keyframe-has-no-next-segment', ['A opacity 30']],
  ['selected-keyframes-are-not-adjacent', ['A opacity 0', 'A opacity 20']],
  ['selected-segment-is-hold', ['A opacity 0', 'A held 0']],
  ['selected-segment-is-flat', ['A instant 0']],
])('says %s', (reason, selected) => {
  expect(resolve(...selected)).toMatchObject({ status: 'unavailable', reason });
});

it('takes the segment between two keys in either order; a flat one has the span of the one before', () => {
  expect(resolve('A opacity 20', 'A opacity 10')).toMatchObject({
    cubicBezier: [0, 0, 1, 1],
    segments: [{ allContexts: [{ keyframe: { id: '10' } }], referenceSpanValue: 0.5 }],
  });
});

it('shapes the channels of a colour together, and of others the first that has a segment', () => {
  expect(resolve('A color 0')).toMatchObject({
    componentOptions: [{ key: 'value', label: 'Curve' }],
    segments: [{ allContexts: { length: 4 } }],
  });
  expect(resolve('A pair 0')).toMatchObject({ status: 'ready', activeComponentKey: 'y' });
});
