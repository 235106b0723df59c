/*
 * Pairs blend modes with their Korean labels in a fixed order that starts with `normal`. The type
 * comes from the core frame module and is passed on here, so a value outside it does not compile,
 * whereas a mode left out of the list raises no error.
 */
import type { BlendMode } from '../../core/frame.ts';

export type { BlendMode };

/** In the order the properties panel offers them. */
export const BLEND_MODE_OPTIONS: readonly { value: BlendMode; label: string }[] = [
  { value: 'normal', label: '보통' },
  { value: 'darken', label: '어둡게' },
  { value: 'multiply', label: '곱하기' },
  { value: 'color-burn', label: '색상 번' },
  { value: 'lighten', label: '밝게' },
  { value: 'screen', label: '스크린' },
  { value: 'plus-lighter', label: '선형 닷지' },
  { value: 'color-dodge', label: '색상 닷지' },
  { value: 'overlay', label: '오버레이' },
  { value: 'soft-light', label: '소프트 라이트' },
  { value: 'hard-light', label: '하드 라이트' },
  { value: 'difference', label: '차이' },
  { value: 'exclusion', label: '제외' },
  { value: 'hue', label: '색조' },
  { value: 'saturation', label: '채도' },
  { value: 'color', label: '색상' },
  { value: 'luminosity', label: '광도' },
];
