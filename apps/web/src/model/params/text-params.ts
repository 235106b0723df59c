/*
 * Builds the list of values that only text clips have, from content and font to background,
 * outline and shadow. Starting values are taken from the shared defaults, so a definition and the
 * template of a new text agree. Small helpers fill in the parts that repeat, and `section` ties
 * the members of a group to their switch. The order of the finished list is kept when it is placed
 * before the visual values in the list for text clips.
 */
import { DEFAULTS, TEXT_DECOR_DEFAULTS } from '../elements/defaults.ts';
import { CORNER_RADIUS_MAX, CORNER_RADIUS_MIN } from '../text/layout.ts';
import type { ParamDefinition } from './types.ts';
import { MIN_POSITION } from './visual-params.ts';

/**
 * The template's own `params` supply the defaults of the plain text values; background, outline
 * and shadow take theirs from separate nested objects.
 */
const { params } = DEFAULTS.text.element;
const { background } = DEFAULTS.text;
const { stroke, shadow } = TEXT_DECOR_DEFAULTS;

/**
 * The key is limited to these four names because the default is looked up as `params[key]`.
 * Options follow the order in which the labels are written: `{ normal, bold }` gives 'normal'
 * first. The property names are the stored values, so only the texts may be reworded freely.
 */
const choice = (
  key: 'textAlign' | 'fontWeight' | 'fontStyle' | 'textDecoration',
  label: string,
  labels: Readonly<Record<string, string>>,
): ParamDefinition => ({
  key,
  label,
  type: 'select',
  default: params[key],
  keyframable: false,
  options: Object.entries(labels).map(([value, text]) => ({ value, label: text })),
});

/** A switch and what is shown only while it is on. */
const section = (
  definition: Pick<ParamDefinition, 'key' | 'label'> & { readonly default: boolean },
  members: readonly ParamDefinition[],
): ParamDefinition[] => [
  { ...definition, type: 'boolean', keyframable: false },
  ...members.map((one) => ({ ...one, dependencies: [{ param: definition.key, equals: true }] })),
];

/**
 * What `range` leaves out stays unset: the font size has a minimum of 1 and no maximum, and can be
 * keyframed. The outline and shadow numbers pass `keyframable: false` through it.
 */
const number = (
  key: string,
  label: string,
  defaultValue: number,
  range: Pick<ParamDefinition, 'min' | 'max' | 'step' | 'keyframable'>,
): ParamDefinition => ({ key, label, type: 'number', default: defaultValue, ...range });

/**
 * Each `section` spreads into a switch followed by its members, so 'stroke.enabled' comes directly
 * before 'stroke.color' and 'stroke.width', and both depend on it being true. Members of the
 * background leave `keyframable` unset and can be animated, though their switch cannot; those of
 * the outline and the shadow hold for the whole clip. The bare key 'color' does not clash with the
 * grade's keys, which all start with "color." and a field name.
 */
export const TEXT_PARAMS: readonly ParamDefinition[] = [
  { key: 'content', label: '내용', type: 'text', default: params.content, keyframable: false },
  { key: 'fontFamily', label: '글꼴', type: 'font', default: params.fontFamily, keyframable: false },
  number('fontSize', '글자 크기', params.fontSize, { min: 1, step: 1 }),
  { key: 'color', label: '색상', type: 'color', default: params.color },
  choice('textAlign', '정렬', { left: '왼쪽', center: '가운데', right: '오른쪽' }),
  choice('fontWeight', '굵기', { normal: '보통', bold: '굵게' }),
  choice('fontStyle', '스타일', { normal: '보통', italic: '기울임' }),
  choice('textDecoration', '꾸밈', { none: '없음', underline: '밑줄', 'line-through': '취소선' }),
  number('letterSpacing', '자간', params.letterSpacing, { min: -100, step: 0.1 }),
  number('lineHeight', '줄 간격', params.lineHeight, { min: 0.1, step: 0.1 }),
  ...section({ key: 'background.enabled', label: '배경 사용', default: background.enabled }, [
    { key: 'background.color', label: '배경 색', type: 'color', default: background.color },
    number('background.cornerRadius', '배경 모서리', background.cornerRadius, {
      min: CORNER_RADIUS_MIN,
      max: CORNER_RADIUS_MAX,
      step: 1,
    }),
    number('background.paddingX', '배경 여백 X', background.paddingX, { min: 0, step: 1 }),
    number('background.paddingY', '배경 여백 Y', background.paddingY, { min: 0, step: 1 }),
    number('background.offsetX', '배경 이동 X', background.offsetX, { min: MIN_POSITION, step: 1 }),
    number('background.offsetY', '배경 이동 Y', background.offsetY, { min: MIN_POSITION, step: 1 }),
  ]),
  ...section({ key: 'stroke.enabled', label: '외곽선', default: stroke.enabled }, [
    { key: 'stroke.color', label: '외곽선 색', type: 'color', default: stroke.color, keyframable: false },
    number('stroke.width', '외곽선 두께', stroke.width, { min: 0, max: 40, step: 1, keyframable: false }),
  ]),
  ...section({ key: 'shadow.enabled', label: '그림자', default: shadow.enabled }, [
    { key: 'shadow.color', label: '그림자 색', type: 'color', default: shadow.color, keyframable: false },
    number('shadow.opacity', '그림자 불투명도', shadow.opacity, {
      min: 0,
      max: 100,
      step: 1,
      keyframable: false,
    }),
    number('shadow.angle', '그림자 방향', shadow.angle, { min: 0, max: 360, step: 5, keyframable: false }),
    number('shadow.distance', '그림자 거리', shadow.distance, {
      min: 0,
      max: 200,
      step: 1,
      keyframable: false,
    }),
    number('shadow.blur', '그림자 번짐', shadow.blur, { min: 0, max: 200, step: 1, keyframable: false }),
  ]),
];
