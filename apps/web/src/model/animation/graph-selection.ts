/** Which segments the selected keyframes stand for in the curve editor, or why there are none. */
import { groupBy } from '../../lib/group-by.ts';
import { isSameElement } from '../elements/queries.ts';
import type { ElementRef, TrackElement } from '../elements/types.ts';
import { findElementInSceneTracks } from '../project/scene-tracks.ts';
import type { SceneTracks } from '../project/types.ts';
import type { KeyframeRef } from '../timeline/types.ts';
import {
  getEditableScalarChannels,
  getNormalizedCubicBezierForScalarSegment,
  getReferenceSpanValue,
  getScalarKeyframeContext,
  LINEAR_CURVE,
  type NormalizedCubicBezier,
  type ScalarKeyframeContext,
} from './curves.ts';
import type { ElementAnimations, PropertyPath } from './types.ts';

const MESSAGES = {
  'no-keyframe-selected': 'Select a keyframe to edit its curve.',
  'selected-element-missing': 'The selected keyframe could not be resolved.',
  'selected-keyframes-span-multiple-elements': 'Selected keyframes must be on the same element.',
  'multiple-keyframes-selected': 'Select at most two adjacent keyframes per property.',
  'selected-element-has-no-animations': 'The selected keyframe has no editable graph.',
  'selected-keyframe-has-no-scalar-channel': 'The selected keyframe has no editable graph channel.',
  'selected-keyframe-missing-on-channel': 'The selected keyframe is not editable as a graph segment.',
  'selected-properties-have-no-shared-component':
    'Selected properties do not share a graph-editable channel.',
  'selected-keyframe-has-no-next-segment': 'Select a keyframe that has an outgoing segment.',
  'selected-keyframes-are-not-adjacent': 'Selected keyframes must be adjacent on each property.',
  'selected-segment-is-hold': 'Hold segments have a fixed value - easing has no effect here.',
  'selected-segment-is-flat': 'Cannot edit a segment where both keyframes are at the same time.',
} as const;

type Reason = keyof typeof MESSAGES;

export interface ComponentOption {
  readonly key: string;
  readonly label: string;
}

/** The way from one key of a property to the next. */
export interface GraphEditorSegment {
  /** One for each channel that is shaped: a colour has four. */
  readonly allContexts: readonly ScalarKeyframeContext[];
  readonly cubicBezier: NormalizedCubicBezier;
  readonly referenceSpanValue: number;
}

interface Components {
  readonly componentOptions: readonly ComponentOption[];
  readonly activeComponentKey: string | null;
}

export interface ReadyGraph extends Components, ElementRef {
  readonly status: 'ready';
  readonly element: TrackElement;
  readonly segments: readonly GraphEditorSegment[];
  /** That of the first segment. */
  readonly cubicBezier: NormalizedCubicBezier;
}

export type GraphEditorSelectionState =
  | ReadyGraph
  | (Components & { readonly status: 'unavailable'; readonly reason: Reason; readonly message: string });

const NO_COMPONENTS: Components = { componentOptions: [], activeComponentKey: null };

const unavailable = (reason: Reason, components = NO_COMPONENTS): GraphEditorSelectionState => ({
  status: 'unavailable',
  reason,
  message: MESSAGES[reason],
  ...components,
});

/** What is selected of one property. */
interface Property {
  readonly options: readonly (ComponentOption & { readonly contexts: readonly ScalarKeyframeContext[] })[];
  /** Of the later key, when two are selected. */
  readonly secondId: string | undefined;
}

function readProperty(
  animations: ElementAnimations | undefined,
  propertyPath: PropertyPath,
  ids: readonly string[],
): Property | Reason {
  if (ids.length > 2) return 'multiple-keyframes-selected';
  if (!animations) return 'selected-element-has-no-animations';
  const editable = getEditableScalarChannels({ animations, propertyPath });
  if (!editable?.channels.length) return 'selected-keyframe-has-no-scalar-channel';
  const keys = editable.channels.flatMap(({ channel }) => channel.keys);
  const timeOf = (id: string) => keys.find((key) => key.id === id)?.time ?? Number.MAX_SAFE_INTEGER;
  const [keyframeId = '', secondId] = ids.toSorted((a, b) => timeOf(a) - timeOf(b));
  const contexts = editable.channels.flatMap(
    ({ componentKey }) =>
      getScalarKeyframeContext({ animations, propertyPath, componentKey, keyframeId }) ?? [],
  );
  if (contexts.length === 0) return 'selected-keyframe-missing-on-channel';
  if (editable.easingMode === 'shared')
    return { options: [{ key: 'value', label: 'Curve', contexts }], secondId };
  const options = contexts.map((context) => {
    const key = context.componentKey;
    return { key, label: key === 'value' ? 'Value' : key.toUpperCase(), contexts: [context] };
  });
  return { options, secondId };
}

function readSegment({ options, secondId }: Property, componentKey: string): GraphEditorSegment | Reason {
  const allContexts = options.find(({ key }) => key === componentKey)?.contexts ?? [];
  const [context] = allContexts;
  if (!context) return 'selected-properties-have-no-shared-component';
  const { keyframe: leftKey, nextKey: rightKey } = context;
  if (!rightKey) return 'selected-keyframe-has-no-next-segment';
  if (secondId !== undefined && secondId !== rightKey.id) return 'selected-keyframes-are-not-adjacent';
  if (leftKey.segmentToNext === 'step') return 'selected-segment-is-hold';
  const referenceSpanValue = getReferenceSpanValue(context);
  const cubicBezier =
    leftKey.segmentToNext === 'linear'
      ? LINEAR_CURVE
      : getNormalizedCubicBezierForScalarSegment({ leftKey, rightKey, referenceSpanValue });
  return cubicBezier ? { allContexts, cubicBezier, referenceSpanValue } : 'selected-segment-is-flat';
}

/** All of them, or the first reason among them. */
const allOrReason = <Found extends object>(results: readonly (Found | Reason)[]): readonly Found[] | Reason =>
  results.find((one): one is Reason => typeof one === 'string') ?? (results as readonly Found[]);

export function resolveGraphEditorSelectionState(input: {
  tracks: SceneTracks | null;
  selectedKeyframes: readonly KeyframeRef[];
  preferredComponentKey?: string | null;
}): GraphEditorSelectionState {
  const { tracks, selectedKeyframes, preferredComponentKey } = input;
  const [first] = selectedKeyframes;
  if (!first) return unavailable('no-keyframe-selected');
  const clip = { trackId: first.trackId, elementId: first.elementId };
  const element = tracks && findElementInSceneTracks({ tracks, ...clip });
  if (!element) return unavailable('selected-element-missing');
  if (!selectedKeyframes.every((one) => isSameElement(one, clip))) {
    return unavailable('selected-keyframes-span-multiple-elements');
  }
  const properties = allOrReason(
    [...groupBy(selectedKeyframes, ({ propertyPath }) => propertyPath)].map(([path, refs]) =>
      readProperty(
        element.animations,
        path,
        refs.map(({ keyframeId }) => keyframeId),
      ),
    ),
  );
  if (typeof properties === 'string') return unavailable(properties);

  const componentOptions = (properties[0]?.options ?? [])
    .filter(({ key }) => properties.every(({ options }) => options.some((one) => one.key === key)))
    .map(({ key, label }) => ({ key, label }));
  const isPreferred = ({ key }: ComponentOption) => Number(key === preferredComponentKey);
  let state = unavailable('selected-properties-have-no-shared-component');
  for (const { key } of componentOptions.toSorted((a, b) => isPreferred(b) - isPreferred(a))) {
    const components = { componentOptions, activeComponentKey: key };
    const segments = allOrReason(properties.map((property) => readSegment(property, key)));
    if (typeof segments !== 'string') {
      const cubicBezier = segments[0]?.cubicBezier ?? LINEAR_CURVE;
      return { status: 'ready', ...components, ...clip, element, segments, cubicBezier };
    }
    state = unavailable(segments, components);
  }
  return state;
}
