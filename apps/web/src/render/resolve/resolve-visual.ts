import type { EffectPassGroup } from '../../core/frame.ts';
import { nearestRightAngle } from '../../lib/points.ts';
import type { ElementAnimations } from '../../model/animation/types.ts';
import {
  resolveEffectParamsAtTime,
  resolveOpacityAtTime,
  resolveTransformAtTime,
} from '../../model/animation/values.ts';
import { buildGaussianBlurPasses } from '../../model/effects/blur.ts';
import { effectsRegistry, resolveEffectPasses } from '../../model/effects/registry.ts';
import type { EffectInstance } from '../../model/effects/types.ts';
import type { CanvasSize } from '../../model/project/types.ts';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { evalOpacityRamp, evalTransitionGeometry } from '../../model/transitions/evaluate.ts';
import type { TransitionPart } from '../../model/transitions/types.ts';
import { getDrawnSize, type RenderPlace } from '../render-size.ts';
import type { ResolvedVisualState, VisualParams } from '../scene/nodes.ts';

/** One frame to be resolved. */
export interface ResolveContext extends RenderPlace {
  readonly time: MediaTime;
  /** The frame is seen only for a moment: pictures are worked on in no more pixels than it shows of them. */
  readonly isDraft?: boolean;
}

/** Share of the frame's height by which a full transition blur spreads. */
const TRANSITION_BLUR = 0.02;

/** Times within a node count from its start; null while it isn't drawn. */
export function getNodeTime(
  { timeOffset, duration }: { timeOffset: MediaTime; duration: MediaTime },
  { time }: ResolveContext,
): MediaTime | null {
  const localTime = time - timeOffset;
  return localTime >= 0 && localTime < duration ? localTime : null;
}

/** Pictures, decoders and fonts get ready this long before their clip begins. */
export const PREPARE_TICKS = 2 * TICKS_PER_SECOND;

/** Starts the work of a clip that begins soon; how it ends is learned when the clip is drawn. */
export function prepareNode(
  { timeOffset }: { timeOffset: MediaTime },
  { time }: ResolveContext,
  work: () => Promise<unknown>,
): void {
  if (time < timeOffset && time >= timeOffset - PREPARE_TICKS) work().catch(() => {});
}

/** The passes of a clip's enabled effects, sized for what it covers. */
export function resolveClipEffects(input: {
  effects: readonly EffectInstance[];
  animations?: ElementAnimations;
  localTime: MediaTime;
  size: CanvasSize;
}): EffectPassGroup[] {
  const { effects, animations, localTime, size } = input;
  return effects
    .filter((effect) => effect.enabled)
    .map(({ id: effectId, type, params }) =>
      resolveEffectPasses({
        definition: effectsRegistry.get(type),
        effectParams: resolveEffectParamsAtTime({ effectId, params, animations, localTime }),
        ...size,
      }),
    )
    .filter((passes) => passes.length > 0);
}

/**
 * How a clip that goes out stands in the end, and one that comes in when its entrance is over, thus in its middle. Wipes
 * and zooms go by the shape alone: whether one clip hides the other changes all of their picture, not just what is bare.
 * The corners that a slight turn leaves bare don't count.
 */
function settle(
  { transform, opacity, animations, duration, opacityRamp }: VisualParams,
  { role, definition }: TransitionPart,
): ResolvedVisualState['settled'] {
  if (definition.wipe || definition.scale) {
    return { transform: { ...transform, rotate: nearestRightAngle(transform.rotate) }, opacity };
  }
  const nodeTime = role === 'incoming' ? duration / 2 : duration;
  const at = { animations, localTime: nodeTime - (opacityRamp?.clipStart ?? 0) };
  return {
    transform: resolveTransformAtTime({ baseTransform: transform, ...at }),
    opacity: resolveOpacityAtTime({ baseOpacity: opacity, ...at }),
  };
}

/** Where and how a picture of this size stands at a time of its node. */
export function resolveVisualState(
  params: VisualParams,
  source: CanvasSize,
  nodeTime: MediaTime,
  context: ResolveContext,
): ResolvedVisualState {
  const { frame, scale } = context;
  const { animations, effects, opacityRamp: ramp } = params;
  const localTime = nodeTime - (ramp?.clipStart ?? 0);
  const base = resolveTransformAtTime({ baseTransform: params.transform, animations, localTime });
  const transition = evalTransitionGeometry({ geometry: params.transitionGeometry, localTime: nodeTime });
  const transform = {
    ...base,
    scaleX: base.scaleX * transition.scale,
    scaleY: base.scaleY * transition.scale,
    position: {
      x: base.position.x * scale.x + transition.offsetX * frame.width,
      y: base.position.y * scale.y + transition.offsetY * frame.height,
    },
  };
  const drawn = getDrawnSize(source, transform, context);
  const size = { width: Math.round(drawn.width), height: Math.round(drawn.height) };
  const sigma = transition.blur * frame.height * TRANSITION_BLUR;
  const transitionBlur = buildGaussianBlurPasses({ sigmaX: sigma, sigmaY: sigma });
  return {
    localTime,
    transform,
    opacity: resolveOpacityAtTime({ baseOpacity: params.opacity, animations, localTime }),
    transitionOpacity: evalOpacityRamp({ ramp, localTime: nodeTime }),
    transition,
    settled: transition.cover && settle(params, transition.cover),
    effectPasses: [
      ...resolveClipEffects({ effects, animations, localTime, size }),
      ...(transitionBlur.length > 0 ? [transitionBlur] : []),
    ],
  };
}
