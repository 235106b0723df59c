import { getChannelEntriesFromData, isScalarChannel } from '../../model/animation/channels.ts';
import { getKeyframeById } from '../../model/animation/queries.ts';
import type { ElementAnimations } from '../../model/animation/types.ts';
import { roundMediaTime } from '../../model/time/media-time.ts';
import type { KeyframeRef } from '../../model/timeline/types.ts';
import { PasteKeyframesCommand } from '../commands/paste-keyframes.ts';
import type { ClipboardHandler, CopiedKeyframe, EntryOf } from './types.ts';

/** Copies keyframes of one clip, and pastes them onto any clip that has the same values. */
export const KeyframesClipboardHandler: ClipboardHandler<EntryOf<'keyframes'>> = {
  type: 'keyframes',

  canCopy: ({ selectedKeyframes }) => selectedKeyframes.length > 0,

  copy({ editor, selectedKeyframes }) {
    const [first] = selectedKeyframes;
    const isFromOneClip = selectedKeyframes.every(({ elementId }) => elementId === first?.elementId);
    const animations = first && editor.timeline.getElementByRef(first)?.animations;
    if (!animations || !isFromOneClip) return null;
    const { trackId, elementId } = first;
    const keys = selectedKeyframes.flatMap((ref) => {
      const key = getKeyframeById({ animations, ...ref });
      return key ? [{ ...key, curvePatches: copyCurves(animations, ref) }] : [];
    });
    if (keys.length === 0) return null;
    const start = roundMediaTime({ time: Math.min(...keys.map(({ time }) => time)) });
    const items = keys
      .map(({ id: _, time, ...key }): CopiedKeyframe => ({ ...key, timeOffset: time - start }))
      .sort((a, b) => a.timeOffset - b.timeOffset || a.propertyPath.localeCompare(b.propertyPath));
    return { type: 'keyframes', sourceElement: { trackId, elementId }, items };
  },

  paste({ entry, context }) {
    const [target] = context.selectedElements;
    if (!target || entry.items.length === 0) return null;
    return new PasteKeyframesCommand({ ...target, time: context.time, clipboardItems: entry.items });
  },
};

function copyCurves(
  animations: ElementAnimations,
  { propertyPath, keyframeId }: KeyframeRef,
): CopiedKeyframe['curvePatches'] {
  return getChannelEntriesFromData({ data: animations[propertyPath] }).flatMap(([componentKey, channel]) => {
    const key = isScalarChannel(channel) && channel.keys.find(({ id }) => id === keyframeId);
    if (!key) return [];
    const { leftHandle = null, rightHandle = null, segmentToNext, tangentMode } = key;
    return [{ componentKey, patch: { leftHandle, rightHandle, segmentToNext, tangentMode } }];
  });
}
