import {
  resolveColorAtTime,
  resolveOpacityAtTime,
  resolveTransformAtTime,
} from '../../model/animation/values.ts';
import { isTextFontReady, loadTextFont } from '../../model/text/fonts.ts';
import { buildTextLayoutParamsFromElement } from '../../model/text/layout.ts';
import { getTextMeasurementContext, measureTextElement } from '../../model/text/measure.ts';
import type { TextNode } from '../scene/nodes.ts';
import { getNodeTime, prepareNode, type ResolveContext, resolveClipEffects } from './resolve-visual.ts';

export async function resolveText(
  { params }: TextNode,
  context: ResolveContext,
): Promise<TextNode['resolved']> {
  const { animations, effects, canvasHeight } = params;
  const span = { timeOffset: params.startTime, duration: params.duration };
  const localTime = getNodeTime(span, context);
  const text = buildTextLayoutParamsFromElement({ element: params });
  if (localTime === null) {
    prepareNode(span, context, () => loadTextFont({ text }));
    return null;
  }
  await loadTextFont({ text });
  const ctx = getTextMeasurementContext();
  const measuredText = measureTextElement({ element: params, canvasHeight, localTime, ctx });
  const colorAt = (propertyPath: string, baseColor: string) =>
    resolveColorAtTime({ baseColor, animations, propertyPath, localTime });
  const { color } = params.params;
  return {
    transform: resolveTransformAtTime({ baseTransform: params.transform, animations, localTime }),
    opacity: resolveOpacityAtTime({ baseOpacity: params.opacity, animations, localTime }),
    textColor: colorAt('color', typeof color === 'string' ? color : '#ffffff'),
    backgroundColor: colorAt('background.color', measuredText.resolvedBackground.color),
    effectPasses: resolveClipEffects({ effects, animations, localTime, size: context.frame }),
    measuredText,
    isFontReady: isTextFontReady({ text }),
  };
}
