import { generateUUID } from '../../lib/uuid.ts';
import { updateScalarKeyframeCurve, upsertPathKeyframe } from '../../model/animation/keyframes.ts';
import { getKeyframeAtTime } from '../../model/animation/queries.ts';
import { resolveAnimationTarget } from '../../model/animation/targets.ts';
import { getElementLocalTime } from '../../model/animation/values.ts';
import type { ElementRef, TrackElement } from '../../model/elements/types.ts';
import type { MediaTime } from '../../model/time/types.ts';
import type { CopiedKeyframe } from '../clipboard/types.ts';
import { ElementCommand } from '../command.ts';

export interface PasteKeyframesInput extends ElementRef {
  /** On the timeline. */
  readonly time: MediaTime;
  readonly clipboardItems: readonly CopiedKeyframe[];
}

/** Sets the copied keys from the time on, curves included. Values that the clip doesn't have are left out. */
export class PasteKeyframesCommand extends ElementCommand<PasteKeyframesInput> {
  protected update(element: TrackElement): TrackElement {
    const start = getElementLocalTime({
      timelineTime: this.input.time,
      elementStartTime: element.startTime,
      elementDuration: element.duration,
    });
    const items = this.input.clipboardItems.map((item) => ({
      ...item,
      time: Math.min(start + item.timeOffset, element.duration),
    }));
    // Curves come last: a key keeps its handles only beside the keys they lead to.
    return items.reduce(shapeCurves, items.reduce(setKey, element));
  }
}

type PastedKeyframe = CopiedKeyframe & { readonly time: MediaTime };

function setKey(element: TrackElement, item: PastedKeyframe): TrackElement {
  const target = resolveAnimationTarget({ element, path: item.propertyPath });
  if (!target) return element;
  const { animations } = element;
  const keyframeId = generateUUID();
  return { ...element, animations: upsertPathKeyframe({ ...item, ...target, animations, keyframeId }) };
}

function shapeCurves(element: TrackElement, item: PastedKeyframe): TrackElement {
  const key = getKeyframeAtTime({ ...item, animations: element.animations });
  if (!key) return element;
  const animations = item.curvePatches.reduce(
    (current, curve) =>
      updateScalarKeyframeCurve({ ...item, ...curve, animations: current, keyframeId: key.id }),
    element.animations,
  );
  return { ...element, animations };
}
