import { useEditor } from '../../editor/use-editor.ts';
import { getGoverningKeys } from '../../model/animation/own-values.ts';
import { buildGraphicParamPath, isAnimationPath } from '../../model/animation/paths.ts';
import { getKeyframeAtTime } from '../../model/animation/queries.ts';
import type { PropertyPath } from '../../model/animation/types.ts';
import { hasKeyframesForPath, resolveAnimationPathValueAtTime } from '../../model/animation/values.ts';
import type { ElementUpdates, TrackElement } from '../../model/elements/types.ts';
import type { ParamDefinition, ParamValue } from '../../model/params/types.ts';
import { type ElementPlayhead, getElementPlayhead, useElementPlayhead } from './use-element-playhead.ts';
import { withKey } from './write-param.ts';

interface KeyframedParam {
  element: TrackElement;
  trackId: string;
  param: ParamDefinition;
  /** Without one, the parameter is of the clip's graphic. */
  propertyPath?: PropertyPath;
  /** What the clip shows without keys. */
  baseValue: ParamValue;
  buildBaseUpdates: (input: { value: ParamValue }) => ElementUpdates;
}

/**
 * Connects a field to a value that can change over time: an edit sets the key at the playhead where the value has
 * keys beside those of presets and fades, else the clip's own value.
 */
export function useKeyframedParamProperty(input: KeyframedParam) {
  const { element, trackId, param, baseValue, buildBaseUpdates } = input;
  const { propertyPath = buildGraphicParamPath({ paramKey: param.key }) } = input;
  const { playback, timeline } = useEditor();
  // A picture never follows keys of other values: they would promise a movement that nobody sees.
  const isKeyframable = param.keyframable !== false && isAnimationPath(propertyPath);
  const animations = isKeyframable ? element.animations : undefined;
  const hasAnimatedKeyframes =
    isKeyframable && hasKeyframesForPath({ animations: getGoverningKeys(element), propertyPath });

  const read = ({ localTime, isPlayheadWithinElementRange }: ElementPlayhead) => {
    const key = isPlayheadWithinElementRange
      ? getKeyframeAtTime({ animations, propertyPath, time: localTime })
      : null;
    const fallbackValue: ParamValue = baseValue;
    const value = resolveAnimationPathValueAtTime({ animations, propertyPath, localTime, fallbackValue });
    return [value, key?.id ?? null, isPlayheadWithinElementRange] as const;
  };
  const [value, keyframeIdAtTime, isPlayheadWithinElementRange] = useElementPlayhead(element, read);
  const getPlayhead = () => getElementPlayhead(element, playback.getCurrentTime());

  return {
    value: hasAnimatedKeyframes ? value : baseValue,
    isKeyframable,
    isKeyframedAtTime: keyframeIdAtTime !== null,
    isPlayheadWithinElementRange,

    onPreview: (value: ParamValue) => {
      const { localTime, isPlayheadWithinElementRange } = getPlayhead();
      // Not the keys of the preview: a drag during playback would leave one at every frame.
      const committed = timeline.getElementByRef({ trackId, elementId: element.id })?.animations;
      const updates =
        hasAnimatedKeyframes && isPlayheadWithinElementRange
          ? {
              animations: withKey(committed, { param, propertyPath, time: localTime, value }),
            }
          : buildBaseUpdates({ value });
      timeline.previewElements({ updates: [{ elementId: element.id, updates }] });
    },
    onCommit: () => timeline.commitPreview(),

    toggleKeyframe: () => {
      const playhead = getPlayhead();
      if (!playhead.isPlayheadWithinElementRange) return;
      const ref = { trackId, elementId: element.id, propertyPath };
      const [value, keyframeId] = read(playhead);
      if (keyframeId) timeline.removeKeyframes({ keyframes: [{ ...ref, keyframeId }] });
      else timeline.upsertKeyframes({ keyframes: [{ ...ref, time: playhead.localTime, value }] });
    },
  };
}
