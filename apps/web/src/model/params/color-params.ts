/** The colour grade of a visual element. Its sections can be switched off one by one. */
import type { ParamDefinition } from './types.ts';

/**
 * Array order is the order of the choices offered for `look`, since its options are mapped from
 * this list. `as const` keeps the literal strings, from which `LookId` is derived; without it that
 * type would widen to `string`.
 */
export const LOOK_IDS = [
  'none',
  'teal-orange',
  'warm-film',
  'cool-blue',
  'bleach-bypass',
  'faded-matte',
  'monochrome',
  'golden-hour',
  'night',
] as const;
export type LookId = (typeof LOOK_IDS)[number];

/**
 * Keyed by `LookId`, so an id added to the list above without a label here fails type checking, as
 * does a label for an id that is gone.
 */
export const LOOK_LABELS: Readonly<Record<LookId, string>> = {
  none: '없음',
  'teal-orange': '틸 & 오렌지',
  'warm-film': '따뜻한 필름',
  'cool-blue': '차가운 블루',
  'bleach-bypass': '블리치 바이패스',
  'faded-matte': '바랜 매트',
  monochrome: '모노크롬',
  'golden-hour': '골든 아워',
  night: '밤',
};

/**
 * `hslShowMask` takes these as its options and starts at 'off'. The helper that builds it accepts
 * any string as default, so the compiler does not notice if 'off' disappears from this list.
 */
export const HSL_MASK_MODES = [
  { value: 'off', label: '끔' },
  { value: 'color-gray', label: '컬러/회색' },
  { value: 'color-black', label: '컬러/검정' },
  { value: 'white-black', label: '흰색/검정' },
] as const;

/** Curves are JSON lists of [x, y] points. */
const STRAIGHT_CURVE = '[[0,0],[1,1]]';
/**
 * A list without points, kept as a string because a `ParamValue` cannot be an array. The five
 * "versus" curves start from it, while the luma, red, green and blue curves start from two end
 * points.
 */
const NO_CURVE = '[]';

/**
 * The key is left out because it is derived from the property name in `FIELDS`, so the two cannot
 * drift apart.
 */
type Fields = Omit<ParamDefinition, 'key'>;

/**
 * Leaves `keyframable` unset, so these values can be animated, unlike those from `fixed`. The step
 * is 1 unless given: exposure and the vignette amount pass 0.1, the X and Y of the wheels 0.01.
 */
const number = (label: string, defaultValue: number, min: number, max: number, step = 1): Fields => ({
  label,
  type: 'number',
  default: defaultValue,
  min,
  max,
  step,
});
/** Switches, texts, tints and choices hold for the whole clip. */
const fixed = (type: ParamDefinition['type'], label: string, defaultValue: string | boolean): Fields => ({
  label,
  type,
  default: defaultValue,
  keyframable: false,
});

/**
 * Property order matters, because it becomes the order of the definitions and so of the panel.
 * Property names matter too, because they end up in stored keys: renaming one leaves values saved
 * under the old key unread. `satisfies` checks each entry yet keeps the exact names for
 * `CorvelaField`; a plain `Record<string, Fields>` annotation would reduce them to `string`.
 */
const FIELDS = {
  enabled: fixed('boolean', 'Corvela 색상', false),
  basicOn: fixed('boolean', '기본 보정', true),
  inputLut: fixed('text', '입력 LUT', ''),
  temperature: number('색온도', 0, -100, 100),
  tint: number('틴트', 0, -100, 100),
  exposure: number('노출', 0, -5, 5, 0.1),
  contrast: number('대비', 0, -100, 100),
  highlights: number('하이라이트', 0, -100, 100),
  shadows: number('섀도', 0, -100, 100),
  whites: number('화이트', 0, -100, 100),
  blacks: number('블랙', 0, -100, 100),
  saturation: number('채도', 100, 0, 200),

  creativeOn: fixed('boolean', '크리에이티브', true),
  look: {
    ...fixed('select', '룩', 'none'),
    options: LOOK_IDS.map((value) => ({ value, label: LOOK_LABELS[value] })),
  },
  lookLut: fixed('text', '룩 LUT', ''),
  lookIntensity: number('강도', 100, 0, 200),
  fadedFilm: number('빛바랜 필름', 0, 0, 100),
  sharpen: number('선명하게', 0, -100, 100),
  vibrance: number('생동감', 0, -100, 100),
  creativeSat: number('채도', 100, 0, 200),
  shadowTint: fixed('color', '섀도 틴트', '#808080'),
  highlightTint: fixed('color', '하이라이트 틴트', '#808080'),

  curvesOn: fixed('boolean', '커브', true),
  curveLuma: fixed('text', '루마 커브', STRAIGHT_CURVE),
  curveRed: fixed('text', '빨강 커브', STRAIGHT_CURVE),
  curveGreen: fixed('text', '초록 커브', STRAIGHT_CURVE),
  curveBlue: fixed('text', '파랑 커브', STRAIGHT_CURVE),
  hueVsSat: fixed('text', '색상 vs 채도', NO_CURVE),
  hueVsHue: fixed('text', '색상 vs 색상', NO_CURVE),
  hueVsLuma: fixed('text', '색상 vs 루마', NO_CURVE),
  lumaVsSat: fixed('text', '루마 vs 채도', NO_CURVE),
  satVsSat: fixed('text', '채도 vs 채도', NO_CURVE),

  wheelsOn: fixed('boolean', '색상 휠 & 매치', true),
  wheelShadowsX: number('섀도 휠 X', 0, -1, 1, 0.01),
  wheelShadowsY: number('섀도 휠 Y', 0, -1, 1, 0.01),
  wheelShadowsL: number('섀도 밝기', 0, -100, 100),
  wheelMidtonesX: number('미드톤 휠 X', 0, -1, 1, 0.01),
  wheelMidtonesY: number('미드톤 휠 Y', 0, -1, 1, 0.01),
  wheelMidtonesL: number('미드톤 밝기', 0, -100, 100),
  wheelHighlightsX: number('하이라이트 휠 X', 0, -1, 1, 0.01),
  wheelHighlightsY: number('하이라이트 휠 Y', 0, -1, 1, 0.01),
  wheelHighlightsL: number('하이라이트 밝기', 0, -100, 100),

  hslOn: fixed('boolean', 'HSL 보조', false),
  hslHue: number('색상 중심', 0, 0, 360),
  hslHueRange: number('색상 범위', 30, 1, 180),
  hslSatMin: number('채도 최소', 10, 0, 100),
  hslLumaMin: number('루마 최소', 5, 0, 100),
  hslLumaMax: number('루마 최대', 95, 0, 100),
  hslSoft: number('부드럽게', 20, 0, 100),
  hslShowMask: { ...fixed('select', '마스크 보기', 'off'), options: HSL_MASK_MODES },
  hslDenoise: number('노이즈 제거', 0, 0, 100),
  hslBlur: number('흐리게', 0, 0, 100),
  hslTemp: number('색온도', 0, -100, 100),
  hslTint: number('틴트', 0, -100, 100),
  hslSat: number('채도', 100, 0, 200),
  hslHueShift: number('색상 이동', 0, -180, 180),

  vignetteOn: fixed('boolean', '비네트', true),
  vignetteAmount: number('양', 0, -5, 5, 0.1),
  vignetteMidpoint: number('중간점', 50, 0, 100),
  vignetteRoundness: number('둥글기', 0, -100, 100),
  vignetteFeather: number('페더', 50, 0, 100),
} satisfies Record<string, Fields>;

export type CorvelaField = keyof typeof FIELDS;

/**
 * `Object.keys` is typed as `string[]`, hence the cast. It holds because `FIELDS` is a literal
 * that gets no further keys.
 */
const fields = Object.keys(FIELDS) as CorvelaField[];

/** The parameter key of each field: `temperature` is stored as "color.temperature". */
export const CORVELA_KEY = Object.fromEntries(fields.map((field) => [field, `color.${field}`])) as {
  /**
   * `Object.fromEntries` loses the link between a field and its key, and this type restores it:
   * `CORVELA_KEY.exposure` has the type "color.exposure", not just `string`.
   */
  readonly [Field in CorvelaField]: `color.${Field}`;
};

/**
 * Joins each key with its field: `temperature` becomes key "color.temperature" with default 0,
 * range -100 to 100 and step 1.
 */
export const CORVELA_PARAM_DEFS: readonly ParamDefinition[] = fields.map((field) => ({
  key: CORVELA_KEY[field],
  ...FIELDS[field],
}));
