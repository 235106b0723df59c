/*
 * Holds the built-in grades and turns a chosen one into clip params. A preset lists only the
 * fields it changes. presetToParamValues lays these over the defaults of all colour params and
 * switches the grade on, so nothing of an earlier grade shows through. The order of the spreads
 * matters: the preset's values come last and win over the defaults.
 */
import { CORVELA_KEY, CORVELA_PARAM_DEFS, type CorvelaField } from '../params/color-params.ts';
import { buildDefaultParamValues } from '../params/element-params.ts';
import type { ElementParams, ParamValue } from '../params/types.ts';

/**
 * Checks the field names but not which value suits which field. readCorvelaValues replaces an
 * unknown look with the default and clamps a number that is out of range.
 */
type CorvelaUpdates = Readonly<Partial<Record<CorvelaField, ParamValue>>>;

/**
 * The folder type comes from this list, so a preset in a misspelt folder does not compile.
 */
export const CORVELA_PRESET_FOLDERS = ['시네마틱', '필름 에뮬레이션', '모노크롬', '테크니컬'] as const;

interface CorvelaPreset {
  readonly folder: (typeof CORVELA_PRESET_FOLDERS)[number];
  readonly name: string;
  readonly description: string;
  /**
   * Keyed by the bare field name; the stored param key is looked up in CORVELA_KEY when the preset
   * is applied.
   */
  readonly values: CorvelaUpdates;
}

const inFolder = (
  folder: CorvelaPreset['folder'],
  presets: readonly (readonly [name: string, description: string, values: CorvelaUpdates])[],
): CorvelaPreset[] => presets.map(([name, description, values]) => ({ folder, name, description, values }));

/** Counter-clockwise from red. */
const wheel = (
  name: 'wheelMidtones' | 'wheelHighlights',
  degrees: number,
  length: number,
): CorvelaUpdates => ({
  [`${name}X`]: length * Math.cos((degrees * Math.PI) / 180),
  [`${name}Y`]: length * Math.sin((degrees * Math.PI) / 180),
});

/**
 * Curves are written as JSON text, the form in which they are stored, because parseCurve refuses
 * anything but a string. Wheel positions come from an angle and a length: 30 degrees at 0.35 gives
 * x 0.303 and y 0.175, and 210 degrees at 0.3 points the opposite way, to -0.26 and -0.15. In the
 * last curve 0.0627 is 16 / 255 and 0.9216 is 235 / 255.
 */
export const CORVELA_PRESETS: readonly CorvelaPreset[] = [
  ...inFolder('시네마틱', [
    [
      '틸 섀도, 따뜻한 피부',
      '청록 섀도와 따뜻한 하이라이트, 대비 조금 더',
      { shadowTint: '#5c8599', highlightTint: '#a3876b', contrast: 20, creativeSat: 110 },
    ],
    [
      '밤 야외',
      '낮을 밤으로: 더 어둡고 차갑고 덜 진하게',
      { temperature: -45, exposure: -0.9, contrast: 15, creativeSat: 70, shadowTint: '#66739e' },
    ],
    [
      '골든 더스크',
      '따뜻하고 부드러운 늦은 오후 빛',
      { temperature: 35, tint: 8, highlights: -15, vibrance: 20, highlightTint: '#a88c66' },
    ],
    ['스틸 블루', '차갑고 바랜, 또렷한', { temperature: -25, saturation: 80, contrast: 25 }],
    [
      '강한 햇빛',
      '하이라이트는 잡고 섀도는 깊게, 높은 대비',
      { contrast: 45, shadows: -20, highlights: -25, vibrance: 15 },
    ],
  ]),
  ...inFolder('필름 에뮬레이션', [
    ['바랜 인화', '들어올린 검정, 부드러운 대비, 죽인 색', { fadedFilm: 45, contrast: -10, creativeSat: 85 }],
    ['실버 리텐션', '블리치 바이패스 식: 바랜 색에 센 대비', { look: 'bleach-bypass', lookIntensity: 80 }],
    [
      '크로스 프로세스',
      '채널 커브를 엇갈려 노란-초록 하이라이트와 파랗게 뜬 섀도',
      {
        curveRed: '[[0,0],[0.5,0.56],[1,1]]',
        curveGreen: '[[0,0.02],[0.5,0.54],[1,0.98]]',
        curveBlue: '[[0,0.12],[1,0.82]]',
      },
    ],
    ['따뜻한 네거티브', '따뜻한 인화지에 부드러운 롤오프', { look: 'warm-film', temperature: 10 }],
  ]),
  ...inFolder('모노크롬', [
    ['뉴트럴 모노', '흑백', { saturation: 0 }],
    ['하드 모노', '검정을 눌러 센 대비의 흑백', { saturation: 0, contrast: 60, blacks: -25 }],
    [
      '세피아 톤',
      '따뜻한 갈색으로 물들인 흑백',
      { look: 'monochrome', ...wheel('wheelMidtones', 30, 0.35), ...wheel('wheelHighlights', 45, 0.2) },
    ],
    ['콜드 모노', '청록-파랑으로 물들인 흑백', { look: 'monochrome', ...wheel('wheelMidtones', 210, 0.3) }],
  ]),
  ...inFolder('테크니컬', [
    ['섀도 열기', '어두운 곳을 열어 준다', { shadows: 40, blacks: 10 }],
    ['하이라이트 보호', '하이라이트와 화이트를 끌어내린다', { highlights: -40, whites: -15 }],
    ['채도 절반', '채도 50 %', { saturation: 50 }],
    ['생동감 올리기', '덜 진한 곳에 색을 더', { vibrance: 40 }],
    [
      '리걸 레인지',
      '루마 커브로 풀 레인지를 16–235(비디오 레인지)로',
      { curveLuma: '[[0,0.0627],[1,0.9216]]' },
    ],
  ]),
];

/** A preset replaces the whole grade. */
export const presetToParamValues = ({ preset }: { preset: CorvelaPreset }): ElementParams => ({
  ...buildDefaultParamValues(CORVELA_PARAM_DEFS),
  [CORVELA_KEY.enabled]: true,
  ...Object.fromEntries(
    Object.entries(preset.values).map(([field, value]) => [CORVELA_KEY[field as CorvelaField], value]),
  ),
});
