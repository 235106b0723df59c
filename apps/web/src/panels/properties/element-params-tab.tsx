import type { ReactNode } from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import { getGoverningKeys } from '../../model/animation/own-values.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import { getElementParams, readElementParamValue } from '../../model/params/element-params.ts';
import type { ParamDefinition } from '../../model/params/types.ts';
import { KeyframeControls, KeyframeNav } from './fields/keyframe-controls.tsx';
import { NumberParamValue, PropertyParamField } from './fields/param-field.tsx';
import { PropRow, PropSection } from './fields/prop-row.tsx';
import { groupParamRows } from './param-rows.ts';
import { useKeyframedParamProperty } from './use-keyframed-param.ts';
import { readParam, updatesFor } from './write-param.ts';

interface ElementParamsTabProps {
  element: TrackElement;
  trackId: string;
  /** Which values, in this order; without them, all. */
  paramKeys?: readonly string[];
  sectionKey: string;
  title?: string;
  before?: ReactNode;
  /** In the header. */
  trailing?: ReactNode;
}

/** One section with the clip's own values. */
export function ElementParamsTab(props: ElementParamsTabProps) {
  const { element, trackId, paramKeys, sectionKey, title, before, trailing } = props;
  const reset = useReset(element);
  const params = listShownParams(element, paramKeys);
  return (
    <PropSection
      sectionKey={`${element.id}:${sectionKey}`}
      title={title}
      trailing={trailing}
      onReset={title ? () => reset(params) : undefined}
    >
      {before}
      {groupParamRows({ params }).map((row) =>
        row.kind === 'single' ? (
          <ParamRow key={row.param.key} {...{ element, trackId }} param={row.param} />
        ) : (
          <PairRow key={row.x.key} {...{ element, trackId }} {...row} />
        ),
      )}
    </PropSection>
  );
}

function listShownParams(element: TrackElement, keys?: readonly string[]): ParamDefinition[] {
  const all = getElementParams({ element });
  const wanted = keys ? keys.flatMap((key) => all.find((param) => param.key === key) ?? []) : all;
  const holds = ({ param: key, equals }: { param: string; equals: unknown }) => {
    const param = all.find((one) => one.key === key);
    return param !== undefined && readElementParamValue({ element, param }) === equals;
  };
  return wanted.filter(({ dependencies = [] }) => dependencies.every(holds));
}

interface ParamOf {
  element: TrackElement;
  trackId: string;
  param: ParamDefinition;
}

function useElementParam({ element, trackId, param }: ParamOf) {
  const { timeline } = useEditor();
  // A font may arrive when this row is gone and the clip has changed.
  const getCurrent = () => timeline.getElementToEdit({ trackId, elementId: element.id }) ?? element;
  return useKeyframedParamProperty({
    element,
    trackId,
    param,
    propertyPath: param.key,
    baseValue: readParam(element, param),
    buildBaseUpdates: ({ value }) => updatesFor(getCurrent(), [[param, value]]),
  });
}

function ParamRow({ element, trackId, param }: ParamOf) {
  const property = useElementParam({ element, trackId, param });
  const { value, onPreview, onCommit } = property;
  const keyframe = property.isKeyframable
    ? {
        nav: <KeyframeNav element={element} propertyPath={param.key} />,
        isActive: property.isKeyframedAtTime,
        isDisabled: !property.isPlayheadWithinElementRange,
        onToggle: property.toggleKeyframe,
      }
    : undefined;
  return <PropertyParamField {...{ param, value, onPreview, onCommit, keyframe }} />;
}

interface PairRowProps {
  element: TrackElement;
  trackId: string;
  label: string;
  x: ParamDefinition;
  y: ParamDefinition;
}

function PairRow({ element, trackId, label, x, y }: PairRowProps) {
  const pair = [
    { axis: 'X', param: x, property: useElementParam({ element, trackId, param: x }) },
    { axis: 'Y', param: y, property: useElementParam({ element, trackId, param: y }) },
  ];
  const missing = pair.filter(({ property }) => !property.isKeyframedAtTime);
  const keyframe = {
    nav: <KeyframeNav element={element} propertyPath={x.key} />,
    isActive: missing.length === 0,
    isDisabled: pair.some(({ property }) => !property.isPlayheadWithinElementRange),
    onToggle: () => {
      for (const { property } of missing.length ? missing : pair) property.toggleKeyframe();
    },
  };
  const isKeyframable = pair.every(({ property }) => property.isKeyframable);
  return (
    <PropRow label={label} trailing={isKeyframable && <KeyframeControls {...{ label, keyframe }} />}>
      {/* One under the other where both would be cut. */}
      <div className="grid grow grid-cols-[repeat(auto-fit,minmax(min(3.5rem,100%),1fr))] gap-1">
        {pair.map(({ axis, param, property: { value, onPreview, onCommit } }) => (
          <NumberParamValue key={axis} {...{ axis, param, onPreview, onCommit }} value={Number(value)} />
        ))}
      </div>
    </PropRow>
  );
}

/** Gives all values that are not animated their defaults back, as one step. */
function useReset(element: TrackElement): (params: readonly ParamDefinition[]) => void {
  const { timeline } = useEditor();
  const animated = Object.keys(getGoverningKeys(element) ?? {});
  const isAnimated = (key: string) => animated.some((path) => path === key || path.startsWith(`${key}.`));
  return (params) => {
    const changed = params.filter(
      (param) => !isAnimated(param.key) && readParam(element, param) !== param.default,
    );
    if (changed.length === 0) return;
    const updates = updatesFor(
      element,
      changed.map((param) => [param, param.default]),
    );
    timeline.previewElements({ updates: [{ elementId: element.id, updates }] });
    timeline.commitPreview();
  };
}
