import { useEditor } from '../../editor/use-editor.ts';
import { getGoverningKeys } from '../../model/animation/own-values.ts';
import { hasKeyframesForPath, resolveNumberAtTime } from '../../model/animation/values.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import { getElementParam } from '../../model/params/element-params.ts';
import type { ParamDefinition } from '../../model/params/types.ts';
import { PropRow } from './fields/prop-row.tsx';
import { ScrubValue } from './fields/scrub-value.tsx';
import { parsePercent, percentOf, type Scales, scaleTo } from './uniform-scale.ts';
import { getElementPlayhead, useElementPlayhead } from './use-element-playhead.ts';
import { readParam, updatesFor, withKey } from './write-param.ts';

/** The size of a clip as one number. Clips without a size have no such row. */
export function UniformScaleRow({ element }: { element: TrackElement }) {
  const x = getElementParam({ element, key: 'transform.scaleX' });
  const y = getElementParam({ element, key: 'transform.scaleY' });
  return x && y && <UniformScaleField {...{ element, x, y }} />;
}

interface UniformScaleFieldProps {
  element: TrackElement;
  x: ParamDefinition;
  y: ParamDefinition;
}

function UniformScaleField({ element, x, y }: UniformScaleFieldProps) {
  const { playback, timeline } = useEditor();
  const animations = getGoverningKeys(element);
  const hasKeys = [x, y].some(({ key }) => hasKeyframesForPath({ animations, propertyPath: key }));

  const scaleOf = (param: ParamDefinition, localTime: number) => {
    const baseValue = Number(readParam(element, param));
    return resolveNumberAtTime({ animations, localTime, propertyPath: param.key, baseValue });
  };
  const percent = useElementPlayhead(element, ({ localTime }) =>
    percentOf({ x: scaleOf(x, localTime), y: scaleOf(y, localTime) }),
  );

  const preview = (wanted: number) => {
    const { localTime, isPlayheadWithinElementRange } = getElementPlayhead(
      element,
      playback.getCurrentTime(),
    );
    const next: Scales = scaleTo({ x: scaleOf(x, localTime), y: scaleOf(y, localTime) }, wanted);
    const values = [
      [x, next.x],
      [y, next.y],
    ] as const;
    const updates =
      hasKeys && isPlayheadWithinElementRange
        ? {
            animations: values.reduce(
              (keyed, [param, value]) =>
                withKey(keyed, { param, propertyPath: param.key, time: localTime, value }),
              element.animations,
            ),
          }
        : updatesFor(element, values);
    timeline.previewElements({ updates: [{ elementId: element.id, updates }] });
  };

  return (
    <PropRow label="비율">
      <ScrubValue
        value={percent}
        format={(value) => String(Math.round(value))}
        suffix="%"
        stepPerPixel={1}
        parse={parsePercent}
        onPreview={preview}
        onCommit={() => timeline.commitPreview()}
        title="전체 크기 — 가로·세로를 비율대로. 끌어서 조절, 누르면 직접 입력"
      />
    </PropRow>
  );
}
