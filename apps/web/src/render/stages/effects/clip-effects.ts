import { editPixels, loops } from '../../../core/pixel-block.ts';
import { resolveEffectParamsAtTime } from '../../../model/animation/values.ts';
import { TAVO_CLIP_EFFECTS } from '../../../model/effects/clip-effects.ts';
import type { EffectInstance } from '../../../model/effects/types.ts';
import { buildDefaultParamValues } from '../../../model/params/element-params.ts';
import type { ElementParams } from '../../../model/params/types.ts';
import { TICKS_PER_SECOND } from '../../../model/time/media-time.ts';
import type { Picture } from '../../picture.ts';
import { createWorkSurface } from '../crop.ts';
import type { Band, PictureStage } from '../stage.ts';
import { colorPass } from './color-pass.ts';
import { type ClipEffect, copyOf, EffectValues } from './effect.ts';
import { glow } from './glow.ts';
import { grayscale } from './grayscale.ts';
import { invert } from './invert.ts';
import { magnify } from './magnify.ts';
import { mirror } from './mirror.ts';
import { posterize } from './posterize.ts';
import { rgbSplit } from './rgb-split.ts';
import { rounded } from './rounded.ts';
import { sepia } from './sepia.ts';
import { strobe } from './strobe.ts';
import { tint } from './tint.ts';

const EFFECTS = new Map<string, ClipEffect>([
  ['tavo-invert', invert],
  ['tavo-grayscale', grayscale],
  ['tavo-sepia', sepia],
  ['tavo-tint', tint],
  ['tavo-posterize', posterize],
  ['tavo-color-pass', colorPass],
  ['tavo-mirror', mirror],
  ['tavo-rounded', rounded],
  ['tavo-rgb-split', rgbSplit],
  ['tavo-strobe', strobe],
  ['tavo-magnify', magnify],
  ['tavo-glow', glow],
]);

const DEFAULTS = new Map(
  TAVO_CLIP_EFFECTS.map(({ type, params }) => [type, buildDefaultParamValues(params)]),
);

interface EffectStep {
  readonly effectType: string;
  readonly params: ElementParams;
}

const valuesOf = ({ effectType, params }: EffectStep) =>
  new EffectValues(params, DEFAULTS.get(effectType) ?? {});

function changesPicture(step: EffectStep, timeSeconds: number): boolean {
  const effect = EFFECTS.get(step.effectType);
  return effect !== undefined && !effect.isIdle?.(valuesOf(step), timeSeconds);
}

function recolor({ data }: Pick<Band, 'data'>, step: EffectStep): void {
  editPixels(data, (block) => EFFECTS.get(step.effectType)?.recolor?.(block, valuesOf(step)));
}

function uncover(context: OffscreenCanvasRenderingContext2D, picture: Picture): void {
  const { width, height } = picture;
  const image = context.getImageData(0, 0, width, height);
  const source = copyOf(picture).context.getImageData(0, 0, width, height);
  editPixels(image.data, (block) => loops.uncover(block.pixels, block.count, block.placeBytes(source.data)));
  context.putImageData(image, 0, 0);
}

function drawing(step: EffectStep) {
  const { draw, addsLight } = EFFECTS.get(step.effectType) ?? {};
  if (!draw) return undefined;
  return (picture: Picture, isOpaque: boolean) => {
    const { canvas, context } = createWorkSurface(picture);
    const isOnBlack = addsLight && !isOpaque;
    if (isOnBlack) context.fillRect(0, 0, picture.width, picture.height);
    draw(context, picture, valuesOf(step));
    if (isOnBlack) uncover(context, picture);
    return canvas;
  };
}

/** One effect on a small picture, at once. Gives the source itself when nothing changes. */
export function applyOneClipEffect(input: Picture & EffectStep & { timeSeconds: number }): Picture['source'] {
  if (!changesPicture(input, input.timeSeconds)) return input.source;
  const draw = drawing(input);
  if (draw) return draw(input, false);
  const { canvas, context } = copyOf(input);
  const image = context.getImageData(0, 0, input.width, input.height);
  recolor(image, input);
  context.putImageData(image, 0, 0);
  return canvas;
}

/** Other effects, such as the blur, are the compositor's. */
export const effectsStage: PictureStage<readonly EffectInstance[], EffectStep> = {
  read({ effects = [] }) {
    const own = effects.filter(({ enabled, type }) => enabled && EFFECTS.has(type));
    return own.length > 0 ? own : undefined;
  },
  steps: (effects, { animations, localTime }) =>
    effects
      .map(({ id: effectId, type: effectType, params }) => ({
        effectType,
        params: resolveEffectParamsAtTime({ effectId, params, animations, localTime }),
      }))
      .filter((step) => changesPicture(step, localTime / TICKS_PER_SECOND)),
  apply: recolor,
  drawing,
  makesTransparent: ({ effectType }) => EFFECTS.get(effectType)?.makesTransparent ?? false,
};
