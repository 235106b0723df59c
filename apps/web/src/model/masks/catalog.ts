/** The shapes as users know them, and what choosing one does to a clip's masks. */
import { getDefaultBaseMaskParams } from './params.ts';
import type { MaskInstance, MaskType } from './types.ts';

export const MASK_SHAPES: readonly {
  readonly type: MaskType;
  readonly name: string;
  readonly keywords: readonly string[];
}[] = [
  { type: 'rectangle', name: '사각형', keywords: ['rectangle', 'rect', '네모', '박스'] },
  { type: 'ellipse', name: '원', keywords: ['ellipse', 'circle', '동그라미', '타원'] },
  { type: 'split', name: '반 가르기', keywords: ['split', 'linear', '선형', '절반', '직선'] },
  { type: 'cinematic-bars', name: '영화 띠', keywords: ['cinematic', 'bars', 'letterbox', '레터박스'] },
  { type: 'heart', name: '하트', keywords: ['heart', 'love'] },
  { type: 'diamond', name: '마름모', keywords: ['diamond', '다이아몬드'] },
  { type: 'star', name: '별', keywords: ['star'] },
  { type: 'text', name: '글자 모양', keywords: ['text', '글씨', '문자'] },
  { type: 'freeform', name: '펜으로 그리기', keywords: ['pen', 'freeform', 'path', '자유', '직접'] },
];

export const maskShapeName = ({ maskType }: { maskType: string }): string =>
  MASK_SHAPES.find(({ type }) => type === maskType)?.name ?? maskType;

/** The id under which a shape stands in the effects catalogue. */
export const maskEffectType = ({ maskType }: { maskType: MaskType }): string => `mask:${maskType}`;

export const maskTypeFromEffectType = ({ effectType }: { effectType: string }): MaskType | null =>
  MASK_SHAPES.find(({ type }) => maskEffectType({ maskType: type }) === effectType)?.type ?? null;

export const isMaskEffectType = (input: { effectType: string }): boolean =>
  maskTypeFromEffectType(input) !== null;

/** The new shape in the old mask's place: it keeps the id, the soft edge, the inversion and the outline. */
export function withMaskShape({ mask, built }: { mask: MaskInstance; built: MaskInstance }): MaskInstance {
  const base = getDefaultBaseMaskParams();
  const kept = Object.entries({ ...mask.params }).filter(([key]) => Object.hasOwn(base, key));
  return { ...built, id: mask.id, params: { ...built.params, ...Object.fromEntries(kept) } };
}

export type MaskShapeChange = 'add' | 'same' | 'replace';

/** Only a clip's first mask is drawn, so that is the one that takes the shape. */
export function resolveMaskShapeChange(input: {
  masks: readonly MaskInstance[];
  maskType: MaskType;
  buildDefault: (input: { maskType: MaskType }) => MaskInstance;
}): { kind: MaskShapeChange; masks: MaskInstance[] } {
  const { masks, maskType, buildDefault } = input;
  const [mask, ...others] = masks;
  if (mask?.type === maskType) return { kind: 'same', masks: [...masks] };
  const built = buildDefault({ maskType });
  if (!mask) return { kind: 'add', masks: [built] };
  return { kind: 'replace', masks: [withMaskShape({ mask, built }), ...others] };
}
