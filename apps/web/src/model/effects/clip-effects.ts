/*
 * Turns a compact table into effect definitions. Helpers make number and colour parameters without
 * a key, and the builder takes each key from the property name in the record it is given, in the
 * order written. The finished list goes into the effects registry after the blur, while the folder
 * table and the target check work from the same ids.
 */
import type { ParamDefinition } from '../params/types.ts';
import type { EffectDefinition } from './types.ts';

type Param = Omit<ParamDefinition, 'key'>;

/**
 * The default comes before the bounds, and the step is 1 unless a fifth argument is given:
 * `number('방향', 0, 0, 360, 5)` starts at 0 and runs to 360 in fives.
 */
const number = (label: string, value: number, min: number, max: number, step = 1): Param => ({
  label,
  type: 'number',
  default: value,
  min,
  max,
  step,
});
const color = (label: string, value: string): Param => ({ label, type: 'color', default: value });

/** These effects are drawn picture by picture on a 2D canvas, so they bring no shader passes. */
const clipEffect = (
  type: string,
  name: string,
  keywords: readonly string[],
  params: Readonly<Record<string, Param>>,
): EffectDefinition => ({
  type,
  name,
  keywords,
  params: Object.entries(params).map(([key, param]) => ({ key, ...param })),
  renderer: { passes: [] },
});

/**
 * Shared by grayscale, sepia and, spread in after its two colours, tint. A new default or range
 * here changes all three.
 */
const strength = { amount: number('강도', 100, 0, 100) };

/**
 * This order is the order of registration, and the registry test expects exactly this sequence. A
 * new entry also needs a line in the folder table; without one its folder is `other`, which the
 * panel puts under the screen effects.
 */
export const TAVO_CLIP_EFFECTS: readonly EffectDefinition[] = [
  clipEffect('tavo-invert', '반전', ['invert', 'negative', '반전', '네거티브'], {
    blend: number('원본 섞기', 0, 0, 100),
  }),
  clipEffect('tavo-grayscale', '흑백', ['black', 'white', 'grayscale', 'mono', '흑백'], strength),
  clipEffect('tavo-sepia', '세피아', ['sepia', 'old', '세피아', '옛날'], strength),
  clipEffect('tavo-tint', '색조', ['tint', 'duotone', '색조', '투톤'], {
    black: color('어두운 쪽 색', '#1b1f5a'),
    white: color('밝은 쪽 색', '#ffd9a0'),
    ...strength,
  }),
  clipEffect('tavo-posterize', '포스터화', ['posterize', 'levels', '포스터'], {
    levels: number('단계', 7, 2, 32),
  }),
  clipEffect('tavo-color-pass', '색 남기기', ['color pass', 'selective', '색 남기기', '부분 컬러'], {
    color: color('남길 색', '#ff2a2a'),
    similarity: number('비슷한 정도', 20, 0, 100),
    reverse: { label: '반대로 (고른 색만 흑백)', type: 'boolean', default: false, keyframable: false },
  }),
  clipEffect('tavo-mirror', '거울', ['mirror', 'reflect', '거울', '대칭'], {
    side: {
      label: '복사할 쪽',
      type: 'select',
      default: 'left',
      keyframable: false,
      options: [
        { value: 'left', label: '왼쪽 → 오른쪽' },
        { value: 'right', label: '오른쪽 → 왼쪽' },
        { value: 'top', label: '위 → 아래' },
        { value: 'bottom', label: '아래 → 위' },
      ],
    },
    center: number('축 위치', 50, 0, 100),
  }),
  clipEffect('tavo-rounded', '둥근 모서리', ['rounded', 'corner', 'radius', '둥근', '모서리'], {
    radius: number('둥글기', 12, 0, 50),
    borderWidth: number('테두리 두께', 0, 0, 60),
    borderColor: color('테두리 색', '#ffffff'),
  }),
  clipEffect('tavo-rgb-split', 'RGB 분리', ['rgb', 'split', 'chromatic', 'glitch', '분리', '글리치'], {
    amount: number('거리', 12, 0, 100),
    angle: number('방향', 0, 0, 360, 5),
  }),
  clipEffect('tavo-strobe', '스트로브', ['strobe', 'flash', 'flicker', '스트로브', '깜빡'], {
    color: color('색', '#ffffff'),
    duration: number('켜진 시간(초)', 0.1, 0.03, 5, 0.01),
    period: number('주기(초)', 1, 0.1, 10, 0.1),
    blend: number('세기', 100, 0, 100),
  }),
  clipEffect('tavo-magnify', '돋보기', ['magnify', 'zoom', 'lens', '돋보기', '확대'], {
    centerX: number('가로 위치', 50, 0, 100),
    centerY: number('세로 위치', 50, 0, 100),
    size: number('크기', 40, 5, 100),
    zoom: number('배율', 200, 100, 400, 10),
  }),
  clipEffect('tavo-glow', '빛 번짐', ['glow', 'bloom', 'light', '글로우', '빛'], {
    threshold: number('밝기 문턱', 60, 0, 100),
    radius: number('번짐', 24, 0, 100),
    intensity: number('세기', 100, 0, 200),
  }),
];

/**
 * Looks at the prefix alone, so an unregistered id such as `tavo-x` passes too. Ids that pass are
 * offered for video and image clips only.
 */
export const isTavoClipEffect = ({ effectType }: { effectType: string }) => effectType.startsWith('tavo-');
